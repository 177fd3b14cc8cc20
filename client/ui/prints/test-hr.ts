import { hasRoleAdmin } from "../commands/user-permissions.ts";
import type { PrintDefinition } from "./definition.ts";

/** Mends the records of some days by one of the server's procedures. */
export const testHr: PrintDefinition = {
  title: "Hromadné úpravy dekurzov",
  isDisabled: () => !hasRoleAdmin(),
  payloadSlim: { src: "test-hr" },
};
