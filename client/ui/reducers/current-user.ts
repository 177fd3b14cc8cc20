import { Map as ImmutableMap, type MapOf } from "immutable";
import { defaultSectionShortcutMap } from "../../../shared/cs.ts";
import { specializationsOf } from "../../../shared/odbornost.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import type { ClassOptionsById } from "../../../shared/types/search.ts";
import { derived } from "../libs/derived.ts";
import { createAction } from "./create-action.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";

/** A practice identity as the server hands it out: without accounts and passwords. */
export interface IdentityInfo {
  code?: string;
  name?: string;
  display?: string;
  specialization?: string;
  stamp?: string;
  pzs?: {
    code?: string;
    name?: string;
    sectionShortcutMap?: { [code: string]: string };
    sequences?: { [id: string]: PzsSequence };
    [key: string]: unknown;
  };
  config?: { [name: string]: unknown };
  [key: string]: unknown;
}

export interface PzsSequence {
  label?: string;
  pattern: string;
  accountingDoc?: boolean;
}

export interface UserIdentity {
  roles: readonly string[];
  info: IdentityInfo;
}

export interface UserPrefs {
  patientMode?: string;
  calendar_prefs?: { [name: string]: unknown };
  [name: string]: unknown;
}

/** The user part of the `hello` answer, with the server's version beside it. */
export interface CurrentUser {
  id: string;
  userName: string;
  display?: string;
  code?: string;
  email?: string;
  emailSupport?: string;
  telephone?: string;
  customerInst?: string;
  identities: { [code: string]: UserIdentity };
  prefs: UserPrefs;
  ci: string;
  serverVersion?: string;
  ispzsInstallId?: string;
}

type CurrentUserShape = {
  user: CurrentUser | null;
  /** How the search results of each class are drawn, from `hello`. */
  classOptions: ClassOptionsById;
  /** The identity that he chose himself; with a capitated patient comes that of the patient's doctor. */
  chosen: string | null;
};
export type CurrentUserState = MapOf<CurrentUserShape>;

export const cuLoaded = createAction<{
  user: CurrentUser;
  classOptions?: ClassOptionsById;
}>("CU_LOADED");
/** Takes over a user fetched again, after his settings changed. */
export const cuUpdated = createAction<{ user: CurrentUser }>("CU_UPDATED");
/** Asks for the switch to another identity; `cuIdentityChanged` follows when it is done. */
export const cuChangeIdentity = createAction<string>("CU_CHANGE_IDENTITY");
/** The same as the user's own wish: it comes back after patients who bring another one. */
export const cuChooseIdentity = createAction<string>("CU_CHOOSE_IDENTITY");
export const cuIdentityChanged = createAction<string>("CU_IDENTITY_CHANGED");
/** Puts the identity into the store; only the switching workflow sends it. */
export const redCuSetIdentity = createAction<string>("RED_CU_SET_IDENTITY");

export interface SettingsUpdate {
  /** Sections of settings; the server changes what is in them, and nothing else. */
  data: DekurzJSON;
  /** Files that were removed in this editor are deleted once the settings no longer name them. */
  editorHtml?: string;
  navigateBack?: boolean;
  onSaved?: () => void;
  /** A switch that is turned while somebody works: no key waits for it. */
  isInPassing?: boolean;
}
export const sagaCuUpdate = createAction<SettingsUpdate>("SAGA_CU_UPDATE");
export const sagaCuLogout = createAction("SAGA_CU_LOGOUT");
export const sagaQuit = createAction("SAGA_QUIT");

const initial: CurrentUserState = ImmutableMap<CurrentUserShape>({
  user: null,
  classOptions: {},
  chosen: null,
});

export const currentUser = createReducer<CurrentUserState>(initial, (on) => {
  on(cuLoaded, (state, { user, classOptions }) =>
    state
      .set("user", user)
      .set("chosen", user.ci)
      .set("classOptions", classOptions ?? state.get("classOptions")),
  );
  on(cuChooseIdentity, (state, code) => state.set("chosen", code));
  // The identity may have changed since he was asked for; one that he no longer has is replaced.
  on(cuUpdated, (state, { user }) =>
    state.update("user", (old) => ({ ...user, ci: old && old.ci in user.identities ? old.ci : user.ci })),
  );
  on(redCuSetIdentity, (state, ci) => state.update("user", (user) => (user ? { ...user, ci } : user)));
});

export const selCurrentUser = (state: RootState): CurrentUser | null => state.get("currentUser").get("user");
export const selClassOptions = (state: RootState) => state.get("currentUser").get("classOptions");
export const selCurrentUserName = (state: RootState) => selCurrentUser(state)?.userName;
export const selCurrentIdentity = (state: RootState) => selCurrentUser(state)?.ci;
export const selChosenIdentity = (state: RootState) => state.get("currentUser").get("chosen");

export const selCurrentUserSeed = (state: RootState): string => {
  const user = selCurrentUser(state);
  return user ? `${user.userName}@${user.ci ?? ""}` : "";
};

/** The record {`roles`, `info`} of the current identity. */
export const selCurrentUserIdentity = (state: RootState): UserIdentity | undefined => {
  const user = selCurrentUser(state);
  return user?.identities[user.ci];
};

const config = (state: RootState, name: string): unknown =>
  selCurrentUserIdentity(state)?.info.config?.[name] ?? undefined;

const noShortcuts = {};
export const selCurrentUserSectionShortcutMap = (state: RootState): { readonly [code: string]: string } => {
  const identity = selCurrentUserIdentity(state);
  if (!identity) return noShortcuts;
  return identity.info.pzs?.sectionShortcutMap ?? defaultSectionShortcutMap;
};

/** The identity's own validators for records of that type, or null when the usual plan holds. */
export const selCurrentIdentityValidators = (
  state: RootState,
  hrType: string,
): { [name: string]: { enabled?: boolean } } | null => {
  const all = config(state, "_validators") as { [type: string]: { [name: string]: object } } | undefined;
  return all?.[hrType] ?? null;
};

export const selPreferredPatientMode = (state: RootState): string =>
  selCurrentUser(state)?.prefs.patientMode || "session";

export const selShowsCalendarOnStack = (state: RootState): boolean =>
  Number(selCurrentUser(state)?.prefs.calendar_prefs?.["showCalendarOnStack"] ?? 1) !== 0;

export const selCurrentUserSpecialization = (state: RootState): string | undefined => {
  const info = selCurrentUserIdentity(state)?.info;
  const code = info?.code ?? selCurrentIdentity(state);
  return specializationsOf({ specialization: info?.specialization, code })[0];
};
export const checkCurrentUserSpecialization = (
  state: RootState,
  codes: string | readonly string[],
): boolean => {
  const own = selCurrentUserSpecialization(state);
  return own !== undefined && (typeof codes === "string" ? codes === own : codes.includes(own));
};

export interface ConfigSumar {
  explicit: readonly { code: string; title?: string; chips: readonly { code: string }[] }[];
  excludedKeys?: readonly string[];
}
const defaultSumar: ConfigSumar = { explicit: [] };
export const selConfigSumar = (state: RootState): ConfigSumar | undefined =>
  selCurrentUserIdentity(state) && ((config(state, "cfgSumar") as ConfigSumar | undefined) ?? defaultSumar);
export const selConfigLabDef = (state: RootState) => config(state, "cfgLabDef") ?? false;

export const selConfigSectionIfEnabled = (
  state: RootState,
  name: string,
): { [key: string]: unknown } | false => {
  const section = config(state, name) as { enable?: unknown } | undefined;
  return section?.enable ? (section as { [key: string]: unknown }) : false;
};

export interface PrinterProfile {
  printerId?: string | null;
  x?: number | null;
  y?: number | null;
}
export const selPrinterProfiles = (state: RootState) =>
  config(state, "printProfiles") as
    | { [printId: string]: { [profileId: string]: PrinterProfile } }
    | undefined;

const sequencesOf = derived((map: { [id: string]: PzsSequence } | undefined) =>
  Object.entries(map ?? {}).map(([id, sequence]) => ({ ...sequence, id })),
);
export const selCurrentPzsSequences = (state: RootState): readonly (PzsSequence & { id: string })[] =>
  sequencesOf(selCurrentUserIdentity(state)?.info.pzs?.sequences);

const lekariOf = derived((identities: CurrentUser["identities"] | undefined) =>
  Object.entries(identities ?? {})
    .filter(([, identity]) => identity.roles.includes("lekar"))
    .map(([id, identity]) => ({ id, label: `${id} ${identity.info.name ?? ""}` })),
);
export const selListLekari = (state: RootState): readonly { id: string; label: string }[] =>
  lekariOf(selCurrentUser(state)?.identities);
