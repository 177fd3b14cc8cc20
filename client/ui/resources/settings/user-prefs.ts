/*
 * Builds the section of general preferences: start screens, closing of records, notifications,
 * search, synchronisation and the status bar. Most values come from the user's prefs, while the
 * start page and the staying logged in come from local storage. Absent values get a default here,
 * so a switch that was never set differs from one that is off.
 */
import { FieldLabel, FieldN } from "../../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { MODES } from "../../commands/patient-modes.ts";
import type { UserPrefs } from "../../reducers/current-user.ts";
import { choice, yesNo } from "./fields.ts";

/**
 * Special modes are not offered; if one is stored, choice() still adds it under its bare id.
 */
const patientModes = MODES.filter(({ special }) => !special).map(({ name, label }) => ({ id: name, label }));
const startPages = [
  { id: "help", label: "Nápoveda" },
  { id: "calendar", label: "Kalendár" },
  { id: "stack", label: "Čakáreň" },
];
const afterClosing = [
  { id: "history", label: "História" },
  { id: "stack", label: "Do čakárne" },
];
const synchronisation = [
  { id: "auto", label: "automatická" },
  { id: "onStart", label: "pri štarte" },
  { id: "manual", label: "manuálna" },
];

/** Two of them belong to this workstation and stand in its local storage. */
export function userPrefs(prefs: UserPrefs): Section {
  // Stored the other way round than asked: "1" here makes logout_on_close "nie", and an absent key
  // makes it "áno". The field always gets 0 or 1, so its own default is never used.
  const isLoginKept = Number(localStorage.getItem("keep_login") ?? 0);
  const startPage = localStorage.getItem("startPage");
  const { patientMode, historyPreopenLatest, searchGlobalLimit } = prefs;
  // For switches that stand on a line of their own. Those of the status bar call yesNo() directly
  // and follow their label.
  const toggle = (name: string, label: string, ifAbsent: 0 | 1) =>
    yesNo(name, label, prefs[name], ifAbsent).onNextLine();
  // Zero must stay zero, so no "||" here: "20" gives 20 and 0 gives 0, while null, undefined and
  // text without a leading number give NaN, which empties the field.
  const latest = Number.parseInt(String(historyPreopenLatest), 10);

  return new Section("a_prefs", "", "", [
    new FieldLabel("default_screens", "Predvolenený pohľad"),
    choice("patientMode", "pri otvorení pacienta", patientModes, patientMode, "session"),
    choice("startPage", "aplikácie", startPages, startPage, "help"),
    // Empty: all records.
    new FieldN("historyPreopenLatest", "Koľko historických záznamov rozbaliť")
      .setDefault(Number.isNaN(latest) ? null : latest)
      .onNextLine(),
    yesNo(
      "logout_on_close",
      "Odhlásiť užívateľa pri zatvorení aplikácie",
      isLoginKept ? 0 : 1,
      1,
    ).onNextLine(),
    toggle("hr_close_confirm", "Vždy vyžaduj potvrdenie uzatvorenia dekurzu", 1),
    toggle("hr_show_recept_warning", "Zobrazuj upozornenie o potrebe tlačiť recept", 0),
    choice(
      "hr_close_after",
      "Kam ísť po uzatvorení dekurzu",
      afterClosing,
      prefs["hr_close_after"],
      "history",
    ).onNextLine(),
    toggle("disableModalNotifications", "Zakázať modálne upozornenia", 0),
    new FieldN("searchGlobalLimit", "Obmedzenie počtu výsledkov vyhľadávania")
      .setDefault(Number(searchGlobalLimit) || 40)
      .onNextLine(),
    choice("dataSync", "Synchronizácia dát", synchronisation, prefs["dataSync"], "auto").onNextLine(),
    toggle("lvModifyEnabled", "Používať transformácie lab. výsledkov", 1),
    new FieldLabel("statusbar_label", "Zobrazovať v spodnom panely:").onNextLine(),
    yesNo("statusText", "nápovedu", prefs["statusText"], 1),
    yesNo("statusKeys", "klávesové skratky", prefs["statusKeys"], 1),
  ]);
}
