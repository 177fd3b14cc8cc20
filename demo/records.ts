import type { DekurzJSON, SectionEntry, StoredField } from "../shared/types/record.ts";
import { slovakDay } from "./calendar.ts";

/** Sections of visit records as the record editor stores them, with what the demo practice writes into them. */
export interface DemoSection {
  code: string;
  value: { [field: string]: StoredField };
}

const text = (value: string): StoredField => ({ value, props: {} });
const date = (day: Date): StoredField => ({ value: slovakDay(day), props: { propValue: day.toISOString() } });
const item = (code: string, name: string): StoredField => ({
  value: `[${code}] ${name}`,
  props: { id: code },
});
const number = (value: number): StoredField => ({ value: String(value), props: { propValue: value } });

/** Free text under the section's own code ("s", "o", "th", "z", "odp"). */
export const note = (code: "s" | "o" | "th" | "z" | "odp", value: string): DemoSection => ({
  code,
  value: { [code]: text(value) },
});
export const history = (code: "oa" | "aa" | "ra" | "la" | "sa", value: string): DemoSection => ({
  code,
  value: { text: text(value) },
});
export const diagnosis = (code: string, name: string): DemoSection => ({
  code: "vd",
  value: { id: item(code, name) },
});

/** A permanent diagnosis; `months` between controls when it is followed up here. */
export const permanent = (code: string, name: string, from: Date, months?: number): DemoSection => ({
  code: "td",
  value: {
    id: item(code, name),
    from: date(from),
    ...(months && {
      dispenzarizacia: { value: "áno", props: { id: 1 } },
      ok: { value: "Mesiac", props: { id: "M" } },
      frekvencia: number(months),
      dlzka: number(0),
    }),
  },
});
export const procedure = (code: string, name: string, count = 1): DemoSection => ({
  code: "vv",
  value: { id: item(code, name), count: number(count) },
});
export const drug = (code: string, name: string, schedule: string, packages = 1): DemoSection => ({
  code: "r",
  value: { id: item(code, name), schedule: text(schedule), qty: number(packages) },
});
export const lab = (code: string, name: string, value: string, taken: Date): DemoSection => ({
  code: "lv",
  value: { id: item(code, name), value: text(value), date: date(taken) },
});
export const vaccination = (name: string, day: Date): DemoSection => ({
  code: "oc",
  value: { id: text(name), datum: date(day) },
});
export const capitation = (from: Date): DemoSection => ({ code: "kp", value: { date: date(from) } });
export const capitationEnd = (until: Date): DemoSection => ({
  code: "xkp",
  value: { date: date(until), dovod: { value: "zmena lekára", props: { id: "4" } } },
});
export const sickLeave = (numberOfForm: string, from: Date, employer: string): DemoSection => ({
  code: "pn",
  value: { id: text(numberOfForm), date: date(from), date_vystavene: date(from), for: text(employer) },
});
export const reminder = (value: string, from: Date): DemoSection => ({
  code: "p",
  value: { text: text(value), at: date(from), priority: { value: "stredne", props: { id: 10 } } },
});

export function content(sections: DemoSection[]): DekurzJSON {
  const data: { [code: string]: SectionEntry[] } = {};
  sections.forEach(({ code, value }, order) => {
    data[code] ??= [];
    data[code].push({ id: order + 1, order, props: { type: code }, value });
  });
  return data as DekurzJSON;
}
