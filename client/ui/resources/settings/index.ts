/** The form of all settings: the user's own, then those of his identities and of the practices that he manages. */
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import type { CurrentUser } from "../../reducers/current-user.ts";
import { calendarPrefs } from "./calendar-prefs.ts";
import { editorPrefs } from "./editor-prefs.ts";
import { identitySections } from "./identity.ts";
import { type PracticeSettings, practiceSections } from "./practice.ts";
import { sectionHotkeys } from "./section-hotkeys.ts";
import { userDetails } from "./user-details.ts";
import { userPrefs } from "./user-prefs.ts";

/**
 * The order here is the order of the form, and each heading made by makeGroupable() stands right
 * before the sections that it names. Identities and practices are maps by code, and each entry
 * brings its own heading and sections; an empty map adds nothing. The practices come from the
 * caller, the rest from the user.
 */
export const settingsSections = (
  user: CurrentUser,
  practices: { [code: string]: PracticeSettings },
): Section[] => [
  userDetails(user),
  new Section("a_prefs_label", "Užívateľské prostredie").makeGroupable(),
  userPrefs(user.prefs),
  editorPrefs(user.prefs),
  calendarPrefs(user.prefs),
  sectionHotkeys(user.prefs),
  ...Object.entries(user.identities).flatMap(([code, identity]) => identitySections(code, identity)),
  ...Object.entries(practices).flatMap(([code, stored]) => practiceSections(code, stored)),
];
