import type { Permission } from "../shared/bulk-procedures.ts";
import { type Call, RestError } from "./rest/index.ts";

/** Refuses a caller who lacks the permission in the identity in which he works. */
export async function demand({ app, options }: Call, permission: Permission = {}): Promise<void> {
  const { identity, accessToken } = options;
  // The access control is off: a call of the server's own tools.
  if (!accessToken) return;
  const { account } = app.models;
  const user = await account.getById(accessToken.userId);
  const { userName, roles } = permission;
  const isNamed = !userName || userName.includes(user.username);
  if (isNamed && (!roles || (identity && account.hasAnyRole(user, identity, [...roles])))) return;
  throw new RestError(403, "Access Denied", "AccessDenied");
}
