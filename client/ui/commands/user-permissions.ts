import { Store } from "../features/store-adaptor.ts";
import { selCurrentUserIdentity, selCurrentUserName } from "../reducers/current-user.ts";

/** What a practice may one day forbid some of its users; at present everybody may. */
export const userPermissions = {
  canDeleteHr: (): boolean => true,
  canCancelClosedSession: (): boolean => true,
  canEditClosedSession: (): boolean => true,
  canDeletePatient: (): boolean => true,
};

const roles = (): readonly string[] => selCurrentUserIdentity(Store.instance.getState())?.roles ?? [];

export const hasRoleAdmin = (): boolean => roles().includes("admin");
export const onlyForAdmin = (): boolean => selCurrentUserName(Store.instance.getState()) === "admin";

interface Restricted {
  perm?: { userName?: readonly string[]; roles?: readonly string[] };
}

/** The entries that the current user may choose. */
export const filterOptionsList = <T extends Restricted>(list: Iterable<T>): T[] =>
  [...list].filter(({ perm }) => {
    if (!perm) return true;
    const userName = selCurrentUserName(Store.instance.getState()) ?? "";
    return Boolean(
      (perm.userName ?? [userName]).includes(userName) &&
        (!perm.roles || perm.roles.some((role) => roles().includes(role))),
    );
  });
