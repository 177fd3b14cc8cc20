import { onlyForAdmin } from "../commands/user-permissions.ts";
import type { PrintDefinition } from "./definition.ts";

export const maintenance: PrintDefinition = {
  id: "maintenance",
  title: "Maintenance",
  isDisabled: () => !onlyForAdmin(),
  payloadSlim: { src: "maintenance" },
};
