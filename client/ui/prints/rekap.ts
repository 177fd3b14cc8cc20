import { hasRoleAdmin } from "../commands/user-permissions.ts";
import type { PrintDefinition } from "./definition.ts";

/** Another doctor takes over the capitated patients of one who leaves. */
export const rekap: PrintDefinition = {
  title: "Presunúť kapitovaných pacientov",
  isDisabled: () => !hasRoleAdmin(),
  payloadSlim: { src: "rekap" },
};
