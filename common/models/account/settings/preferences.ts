/*
 * Turns the user's own sections of a settings form into attributes to write to the account. Each
 * section finds its reader by its code, and a reader returns just the attributes that it touches.
 * Preferences are one nested object that gets replaced whole, so every reader of them starts from
 * the object that the sections before it left and hands back a full copy with its changes laid
 * over.
 */
import type { Account } from "../model.ts";
import { given, type SettingsSection } from "./content.ts";

type Prefs = { [name: string]: unknown };

const chosen = (section: SettingsSection, names: string[]): Prefs =>
  given(Object.fromEntries(names.map((name) => [name, section.chosen(name)])));

const general = [
  "hr_close_confirm",
  "hr_close_after",
  "hr_show_recept_warning",
  "patientMode",
  "disableModalNotifications",
  "dataSync",
  "lvModifyEnabled",
  "statusText",
  "statusKeys",
];

/** What each section changes of the account. Start page and logout belong to the workstation. */
const sections: { [code: string]: (section: SettingsSection, prefs: Prefs) => Partial<Account> } = {
  a_details: (section) =>
    given({
      display: section.text("display"),
      emailSupport: section.text("emailSupport"),
      code: section.text("code"),
      telephone: section.text("telephone"),
      password: section.secret("_password"),
    }),

  a_prefs: (section, prefs) => {
    // Zero and an emptied field are both stored as null. A field that was not sent stays
    // undefined, so `given` drops it and the old limit remains.
    const limit = section.number("searchGlobalLimit");
    return {
      prefs: {
        ...prefs,
        ...chosen(section, general),
        ...given({
          searchGlobalLimit: limit === undefined ? undefined : limit || null,
          historyPreopenLatest: section.number("historyPreopenLatest"),
        }),
      },
    };
  },

  a_editor_prefs: (section, prefs) =>
    group(prefs, "editor_prefs", chosen(section, ["autoSearch", "fontSize"])),

  a_calendar_prefs: (section, prefs) =>
    group(prefs, "calendar_prefs", {
      ...chosen(section, ["weekends", "slotDuration", "showCalendarOnStack", "gotoOnPatientOpen"]),
      ...given({ minTime: section.text("minTime"), maxTime: section.text("maxTime") }),
    }),

  a_section_hotkeys: (section, prefs) =>
    group(prefs, "section_hotkeys", chosen(section, ["1", "2", "3", "4", "5", "6", "7", "8", "9"])),
};

/**
 * Copies both levels, so the stored object is not altered. A group that is not there yet spreads
 * as nothing and begins with the changes alone.
 */
const group = (prefs: Prefs, name: string, changes: Prefs): Partial<Account> => ({
  prefs: { ...prefs, [name]: { ...(prefs[name] as Prefs | undefined), ...changes } },
});

/** What the user's own sections change of his account as it is stored. */
export function accountChanges(account: Pick<Account, "prefs">, own: SettingsSection[]): Partial<Account> {
  let changes: Partial<Account> = {};
  for (const section of own) {
    const read = Object.hasOwn(sections, section.code) ? sections[section.code] : undefined;
    // Spreading replaces `prefs` whole: reading from `account.prefs` each time would lose what an
    // earlier section changed.
    if (read) changes = { ...changes, ...read(section, changes.prefs ?? account.prefs ?? {}) };
  }
  return changes;
}
