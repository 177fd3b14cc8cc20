import { join } from "node:path";
import { payloadToProps } from "../lib/qzeditors/data/index.ts";
import { formatDateTime } from "../lib/qzeditors/date-time.ts";
import { itemOf, readTables } from "../scripts/make-bundles.ts";
import { textToValue } from "../shared/html-text.ts";
import type { DekurzJSON, SectionEntry, StoredField } from "../shared/types/record.ts";
import { slovakDay } from "./calendar.ts";

/** Sections of visit records as the record editor stores them, with what the demo practice writes into them. */
export interface DemoSection {
  code: string;
  value: { [field: string]: StoredField };
  props?: { [name: string]: unknown };
}

const codeLists = readTables(join(import.meta.dirname, "ciselniky"));

/** A field's parts, for sections that only one visit has. */
export const text = (value: string): StoredField => ({ value, props: {} });
export const date = (day: Date): StoredField => ({
  value: slovakDay(day),
  props: { propValue: day.toISOString() },
});
export const moment = (time: Date): StoredField => ({
  value: formatDateTime(time, "DD.MM.YYYY HH:mm"),
  props: { propValue: time.toISOString() },
});
/** An item of a code list brings its points, prices and payment along. */
export const item = (list: string, code: string, given?: string): StoredField => {
  const row = codeLists[list]?.find(({ id }) => id === code) ?? { id: code };
  const name = given ?? row["displayName"];
  const { ids, props } = itemOf(list, row).payloadSlim;
  return { value: `[${code}] ${name}`, props: payloadToProps({ ids: { ...ids, classid: list }, props }) };
};
const number = (value: number): StoredField => text(String(value));
export const choice = (id: string | number, label: string): StoredField => ({
  value: label,
  props: { propValue: id },
});

/** A box that is crossed or not. */
export const cross = (isSet = true): StoredField => ({
  value: isSet ? "x" : "",
  props: { propValue: isSet ? 1 : null },
});

/** Free text under the section's own code ("s", "o", "th", "z", "odp"), or as plain text under none. */
export const note = (code: "s" | "o" | "th" | "z" | "odp" | "t", value: string): DemoSection => ({
  code,
  value: { [code]: text(textToValue(value)) },
});
export const history = (code: "oa" | "aa" | "ra" | "la" | "sa", value: string): DemoSection => ({
  code,
  value: { text: text(value) },
});
export const diagnosis = (code: string, name: string): DemoSection => ({
  code: "vd",
  value: { id: item("diagnoza", code, name) },
});

/** A permanent diagnosis; `months` between controls when it is followed up here. */
export const permanent = (code: string, name: string, from: Date, months?: number): DemoSection => ({
  code: "td",
  value: {
    id: item("diagnoza", code, name),
    from: date(from),
    ...(months && {
      dispenzarizacia: choice(1, "áno"),
      ok: choice("M", "Mesiac"),
      frekvencia: number(months),
      dlzka: number(0),
    }),
  },
});
export const procedure = (code: string, name: string, count = 1): DemoSection => ({
  code: "vv",
  value: { id: item("vykon", code, name), count: number(count) },
});
export const drug = (code: string, name: string, schedule: string, packages = 1): DemoSection => ({
  code: "r",
  value: { id: item("liek", code, name), schedule: text(schedule), qty: number(packages) },
});
export const aid = (code: string, pieces: number, reason: string): DemoSection => ({
  code: "pp",
  value: {
    id: item("pomocka", code),
    qty: number(pieces),
    need: choice("0", "dočasná"),
    reason: text(reason),
  },
});
/** `rank` as laboratories write it: "H" too high, "L" too low. */
export const lab = (code: string, name: string, value: string, taken: Date, rank = ""): DemoSection => ({
  code: "lv",
  value: {
    id: item("labvys", code, name),
    value: text(value),
    date: date(taken),
    ...(rank && { rank: text(rank) }),
  },
});
/** The heading of the laboratory results behind it, which nobody has read yet. */
export const unreadResults = (taken: Date): DemoSection => ({
  code: "b-lv",
  value: { date: date(taken) },
  props: { group: true, priority: 20 },
});
export const vaccination = (code: string, name: string, day?: Date, comment?: string): DemoSection => ({
  code: "oc",
  value: {
    id: item("ockovanie", code, name),
    ...(day && { datum: date(day) }),
    ...(comment && { poznamka: text(comment) }),
  },
});
export const capitation = (from: Date): DemoSection => ({ code: "kp", value: { date: date(from) } });
export const capitationEnd = (until: Date): DemoSection => ({
  code: "xkp",
  value: { date: date(until), dovod: choice("4", "zmena lekára") },
});
export const sickLeave = (numberOfForm: string, from: Date, employer: string): DemoSection => ({
  code: "pn",
  value: { id: text(numberOfForm), date: date(from), date_vystavene: date(from), for: text(employer) },
});
export const reminder = (value: string, from: Date): DemoSection => ({
  code: "p",
  value: { text: text(value), at: date(from), priority: choice(10, "stredne") },
});
/** As they are typed: with a decimal comma. */
export const measurements = (values: { [measure: string]: string }): DemoSection => ({
  code: "zfp",
  value: Object.fromEntries(Object.entries(values).map(([measure, value]) => [measure, text(value)])),
});
/** Cigarettes a day since that day; a former smoker names when he stopped. */
export const smoker = (cigarettes: number, since: Date, stopped?: Date): DemoSection => ({
  code: "ab",
  value: {
    fajciar: stopped ? choice("2", "Ex-fajčiar") : choice("1", "Áno"),
    cigariet: number(cigarettes),
    fajciardlzka: date(since),
    ...(stopped && { fajciarexdate: date(stopped) }),
    alkohol: choice("3", "Príležitostne"),
    kava: choice("1", "Áno"),
  },
});
export const contact = (kind: string, name: string, telephone: string): DemoSection => ({
  code: "ko",
  value: { typ: choice(kind, kind), meno: text(name), tel: text(telephone) },
});
export const weaponsCertificate = (day: Date): DemoSection => ({
  code: "t-drzanie-zbrane",
  value: { sposobily: choice(1, "spôsobilý"), datum: date(day) },
});
export const driversCertificate = (day: Date, groups: string, restrictions: string): DemoSection => ({
  code: "t-sposobilost-vodica",
  value: {
    sposobily: text(groups),
    nesposobily: text(""),
    obmedzene_sposobily: text(restrictions),
    datum: date(day),
  },
});
export const colonoscopy = (finding: string): DemoSection => ({
  code: "pv",
  value: { typ: choice("KOLONO", "Kolonoskopia"), popis: text(finding) },
});

/** What only templates hold: a variable, and another template with "name=value" for its variables. */
export const variable = (name: string, type: "number" | "fn-score", value = ""): DemoSection => ({
  code: "premenna",
  value: {
    name: text(name),
    type: choice(type, type === "number" ? "číslo" : "výpočet SCORE"),
    value: text(value),
  },
});
export const inserted = (title: string, vars: string): DemoSection => ({
  code: "vlozit",
  value: { title: text(title), vars: text(vars) },
});

export function content(sections: DemoSection[]): DekurzJSON {
  const data: { [code: string]: SectionEntry[] } = {};
  let parent: number | undefined;
  sections.forEach(({ code, value, props }, order) => {
    const id = order + 1;
    if (code === "b-lv") parent = id;
    data[code] ??= [];
    const own = { type: code, ...props, ...(code === "lv" && parent !== undefined && { parent }) };
    data[code].push({ id, order, props: own, value });
  });
  return data as DekurzJSON;
}
