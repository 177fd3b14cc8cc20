/** Who has logged in, for the modules. */
import { setInstallation } from "../../shared/installation.ts";
import type { UserInfo } from "../../shared/types/desktop.ts";
import { changeSettings } from "../shell/settings.ts";

let current: UserInfo | undefined;
export const userInfo = (): UserInfo | undefined => current;

export function takeUser(info: UserInfo): void {
  current = info;
  setInstallation(info.installation);
  // A login without help-desk details leaves the earlier setting in place.
  if (info.helpDesk) changeSettings({ helpDesk: info.helpDesk });
}

/**
 * Only the user is cleared; the installation and the help-desk setting stay as the last login left
 * them.
 */
export function forgetUser(): void {
  current = undefined;
}
