/**
 * What the expressions of price lists and templates see of a visit. All variables are lazy: a price list asks for a
 * few of them, and the whole history of a patient stands behind each.
 */
import { analyzePatientCode, billto2ZP } from "./clever-utils.ts";
import { charakterPat } from "./cs.ts";
import { daysBetween, formatDay, readDay } from "./date-math.ts";
import type { ExpressionLanguage } from "./expression.ts";
import { HrHelper, SectionHelper } from "./hr-helper.ts";
import { extended, lazily } from "./lazily.ts";
import { monthIdToObdobie } from "./month.ts";
import { fieldNumber, insurerNumber } from "./rule-helper.ts";
import { asNumber, asText, sameText } from "./scalar.ts";
import { type DateValue, getAge, toDate } from "./time-helper.ts";
import type { Hr, Patient, SectionEntry } from "./types/record.ts";

/**
 * Either form is read through Object.values, so an array and an object keyed by record id give the
 * same history. Neither has to be sorted, since newestFirst orders the records by time itself.
 */
type Records = readonly Hr[] | { readonly [hrId: string]: Hr } | null | undefined;

/** The parameters of a price list by name. */
export interface ContextDefaults {
  /** The day for which ages are worked out, "31.12.2024", whatever the period. */
  kuDnu?: unknown;
  [name: string]: unknown;
}

interface Identity {
  info?: { name?: string } | null;
}

export interface PatientContext {
  hrs: Records;
  hr: Hr | null | undefined;
  kapitacia: unknown;
  typ: "SK" | "EU" | "CU";
  celeMeno: string;
  meno: unknown;
  priezvisko: unknown;
  rc: string | undefined;
  rc0: string;
  zp: unknown;
  pohlavie: unknown;
  adresa: unknown;
  mesto: unknown;
  psc: unknown;
  stat: unknown;
  tel: unknown;
  email: unknown;
  datumNarodenia: string | null;
  /** Not a number without a birth date, so that no comparison holds. */
  vek: number;
  vekDni: number;
  zaSpad: unknown;
}

export interface SectionContext {
  sekciaKod: string;
  sekciaDatum: string | null;
  [name: string]: unknown;
}

export interface DekurzContext {
  datum: string | null;
  [code: string]: SectionContext[] | string | null;
}

export interface RuleContext {
  identita?: { nazov: string | undefined };
  pacient?: PatientContext;
  p?: PatientContext;
  dekurz?: DekurzContext;
  d?: DekurzContext;
  sekcia?: SectionContext;
  s?: SectionContext;
  vykon?: SectionContext;
  vv?: SectionContext;
  [param: string]: unknown;
}

/**
 * An empty value stays null instead of becoming some day, so an expression can tell that there is
 * no date.
 */
const dayOrNull = (value: unknown): string | null => (value ? formatDay(value as string) : null);

/**
 * A missing day means now, which lets `'11.6.2024'|rozdiel` count up to the current day. Text goes
 * through readDay because expressions write days as "1.3.2024" or "01.04.24"; other values are
 * left to toDate.
 */
const dayFrom = (value: unknown): Date => {
  if (!value) return new Date();
  return typeof value === "string" ? readDay(value) : toDate(value as Date);
};

/**
 * The day for which ages are worked out. With a period it is that of the visit, for capitation the period's last one:
 * the month may be computed after a birthday that changes the price.
 */
function dayOfAges(period: unknown, hr: Hr | null | undefined, { kuDnu }: ContextDefaults): Date {
  // A price list's own day wins over both the visit and the period.
  if (kuDnu) return dayFrom(kuDnu);
  const span = typeof period === "string" ? monthIdToObdobie(period) : period;
  const { to } = (span || {}) as { to?: DateValue };
  // The visit's time counts only when a period is given too. With a visit but no period `to` is
  // undefined, the date is invalid, and the next line falls back to today. A period with an empty
  // `to` ends the same way.
  const day = toDate(period && hr ? hr.time : to);
  return Number.isNaN(day.getTime()) ? new Date() : day;
}

export interface HistorySection {
  s: SectionEntry;
  hr: Hr;
}

interface DatedSection extends HistorySection {
  time: number;
}

/**
 * Records without any of the codes drop out before sorting. One with an unreadable time sorts as
 * the oldest but keeps NaN as its time. Within a record the sections follow the order of `codes`
 * first and then their stored order, so for "td", "xtd" a "td" comes before an "xtd" of the same
 * record.
 */
function newestFirst(hrs: Records, codes: readonly string[]): DatedSection[] {
  return Object.values(hrs ?? {})
    .filter((hr) => codes.some((code) => hr.data?.[code]))
    .map((hr) => ({ hr, time: toDate(hr.time).getTime() }))
    .sort((a, b) => (b.time || 0) - (a.time || 0))
    .flatMap(({ hr, time }) =>
      codes.flatMap((code) => (hr.data?.[code] ?? []).map((s) => ({ s, hr, time }))),
    );
}

/** A frozen list stays as it is: its sections are sorted once for all of the thousands that may ask for them. */
const known = new WeakMap<object, Map<string, DatedSection[]>>();

function sortedSections(hrs: Records, codes: readonly string[]): DatedSection[] {
  // Only a frozen list may be remembered: records could still be added to another one, and the
  // remembered sections would then be out of date. The weak map lets the sections go together with
  // their list.
  if (!hrs || !Object.isFrozen(hrs)) return newestFirst(hrs, codes);
  const byCodes = known.get(hrs) ?? new Map<string, DatedSection[]>();
  known.set(hrs, byCodes);
  // The order of the codes is part of the key, as it also decides the order of sections within a
  // record.
  const key = codes.join();
  const sections = byCodes.get(key) ?? newestFirst(hrs, codes);
  byCodes.set(key, sections);
  // For a frozen list this is the remembered array itself, and getHistorySections hands it on when
  // there is no `before`. Callers must not sort or change it in place.
  return sections;
}

/** The sections of the codes, newest record first; with `before` only those of records older than that one. */
export function getHistorySections(
  hrs: Records,
  before: Hr | null | undefined,
  codes: string | readonly string[],
): HistorySection[] {
  const sections = sortedSections(hrs, [codes].flat() as string[]);
  if (!before) return sections;
  // The comparison is strict, so the record itself and others of the same moment are left out. A
  // time that is NaN on either side compares as false and leaves the section out as well.
  const limit = toDate(before.time).getTime();
  return sections.filter(({ time }) => time < limit);
}

const itemId = (section: SectionEntry) => section.value?.["id"]?.props?.["id"];

/**
 * Each variable is a function that is run only when an expression asks for it, so building a
 * context costs next to nothing.
 */
type SectionVariables = (hrs: Records, hr: Hr, section: SectionEntry) => { [name: string]: () => unknown };

const vykonVariables: SectionVariables = (hrs, hr, section) => {
  const props = section.value?.["id"]?.props ?? {};
  // Some price lists give a service other points for each insurer.
  const body = () =>
    asText(props["propBody"])
      ? asNumber(props["propBody"])
      : insurerNumber(props, billto2ZP(hr.billTo), "body");
  const pocet = () => fieldNumber(section, "count");
  return {
    kod: () => props["id"],
    ezId: () => props["idEzid"],
    body,
    pocet,
    // With 300 points and a count of 2 this gives 600.
    bodyCelkom: () => body() * pocet(),
    diagnoza: () => {
      const vd = new HrHelper(hr).findBefore("vd", new SectionHelper("vv", section));
      return vd ? vd.getIdFromField("id", "id") : false;
    },
    typ: () => props["propType"],
    // The result is again a full context, so a price list may go on to
    // `s.predchadzajuci.predchadzajuci`. This relies on laziness: worked out at once, each section
    // would pull in the whole chain of earlier ones.
    predchadzajuci: () => {
      const previous = getHistorySections(hrs, hr, "vv").find(({ s }) => sameText(itemId(s), props["id"]));
      return previous ? contextSection(hrs, previous.hr, previous.s) : false;
    },
  };
};

const trvalaDgVariables: SectionVariables = (hrs, _hr, section) => {
  // No `before` is passed, so records later than the section's own count too. A diagnosis written
  // in 2019 can thus learn that it was ended in 2023.
  const history = (...codes: string[]) =>
    getHistorySections(hrs, null, codes).filter(({ s }) => sameText(itemId(s), itemId(section)));
  // A day entered in the section goes before the day of its record: written on 10.03.2019 with
  // "from" at 31.12.2018, the diagnosis began on 31.12.2018.
  const since = ({ s, hr }: HistorySection) => dayOrNull(s.value?.["from"]?.props?.["propValue"] || hr.time);
  return {
    zacaty: () => {
      const first = history("td").at(-1);
      return first ? since(first) : false;
    },
    zruseny: () => {
      // The newest section of both codes decides. If it is a "td", the diagnosis was written again
      // after its end and counts as lasting.
      const last = history("td", "xtd")[0];
      return last?.s.props?.type === "xtd" ? since(last) : false;
    },
  };
};

const variablesByType: { [sectionType: string]: SectionVariables | undefined } = {
  vv: vykonVariables,
  od: (_hrs, _hr, section) => ({
    jeNeodkladna: () => section.value?.["reason"]?.props?.["propValue"] === "A",
  }),
  oc: (_hrs, _hr, section) => ({
    typ: () => itemId(section),
    datum: () => dayOrNull(section.value?.["datum"]?.props?.["propValue"]),
  }),
  td: trvalaDgVariables,
};

/**
 * Types without an entry in variablesByType get just the code and the date. These two come last,
 * so no variable of a type can replace them.
 */
export function contextSection(hrs: Records, hr: Hr, section: SectionEntry): SectionContext {
  const type = asText(section.props?.type);
  return lazily<SectionContext>({
    ...variablesByType[type]?.(hrs, hr, section),
    sekciaKod: () => type,
    sekciaDatum: () => dayOrNull(hr.time),
  });
}

/**
 * The sections of a code become contexts only when that code is asked for. `datum` is set last and
 * would win over a section code of the same name.
 */
export function contextDekurz(hrs: Records, hr: Hr): DekurzContext {
  const codes = Object.keys(hr.data ?? {}).filter((code) => code !== "_");
  const sections = codes.map((code) => [
    code,
    () => (hr.data?.[code] ?? []).map((section) => contextSection(hrs, hr, section)),
  ]);
  return lazily<DekurzContext>({ ...Object.fromEntries(sections), datum: () => dayOrNull(hr.time) });
}

function patientType(code: string | undefined): PatientContext["typ"] {
  const { typ } = analyzePatientCode(code);
  if (typ === charakterPat.eu) return "EU";
  const others: string[] = [charakterPat.bezdomovec, charakterPat.cudzinec, charakterPat.special];
  return others.includes(typ) ? "CU" : "SK";
}

export function contextPatient(
  period: unknown,
  patient: Patient,
  kapitacia: unknown,
  hrs?: Records,
  hr?: Hr | null,
  defaults: ContextDefaults = {},
): PatientContext {
  const { birthDate, firstName, lastName, rc } = patient;
  // Worked out when an age is asked for, from this context's own defaults, so contexts with
  // different days don't affect each other.
  const day = () => dayOfAges(period, hr, defaults);
  return lazily<PatientContext>({
    hrs: () => hrs,
    hr: () => hr,
    kapitacia: () => kapitacia,
    typ: () => patientType(patient.code),
    celeMeno: () =>
      [lastName, firstName]
        .map((name) => asText(name).trim())
        .filter(Boolean)
        .join(" "),
    meno: () => firstName,
    priezvisko: () => lastName,
    rc: () => rc,
    rc0: () => asText(rc).replace("/", ""),
    zp: () => patient.billTo,
    pohlavie: () => patient["gender"],
    adresa: () => patient["address"],
    mesto: () => patient["city"],
    psc: () => patient["postcode"],
    stat: () => patient["country"],
    tel: () => patient["telephone"],
    email: () => patient["email"],
    datumNarodenia: () => dayOrNull(birthDate),
    vek: () => (birthDate ? getAge(birthDate, day()) : Number.NaN),
    // Whole days: born on 30.03.2024, a child is 74 days old on 12.06.2024.
    vekDni: () => (birthDate ? daysBetween(birthDate, day()) : Number.NaN),
    zaSpad: () => patient["zaSpad"],
  });
}

export const contextIdentity = (identity: Identity): { nazov: string | undefined } => ({
  nazov: identity.info?.name,
});

/** The context of an expression. What is not given has no variable. */
export function getContext(
  period: unknown,
  identity: Identity | null | undefined | false,
  patient: Patient | null | undefined | false,
  kapitacia?: unknown,
  hrs?: Records,
  hr?: Hr | null | false,
  section?: SectionEntry | null | false,
  defaults: ContextDefaults = {},
): RuleContext {
  const variables: RuleContext = {};
  if (identity) variables.identita = contextIdentity(identity);
  if (patient) {
    variables.pacient = contextPatient(period, patient, kapitacia, hrs, hr || null, defaults);
    // The short name is the same object as the long one, not a second context.
    variables.p = variables.pacient;
  }
  if (hr) {
    variables.dekurz = contextDekurz(hrs, hr);
    variables.d = variables.dekurz;
  }
  // A section is ignored without its record, which gives it its date and its insurer. The one
  // context then serves under all four names, whatever the type of the section.
  if (hr && section) {
    const sekcia = contextSection(hrs, hr, section);
    Object.assign(variables, { sekcia, s: sekcia, vykon: sekcia, vv: sekcia });
  }
  return extended(defaults, variables);
}

const ageBetween = (pacient: PatientContext, from?: unknown, to?: unknown): boolean => {
  const [min, max] = [asNumber(from), asNumber(to)];
  // The lower bound belongs to the range and the upper one does not: an age of 62 is in (62, 0)
  // but not in (18, 62). A bound of 0 or none sets no limit. Without a birth date the age is NaN,
  // which fails every bound that is set.
  return (!min || pacient.vek >= min) && (!max || pacient.vek < max);
};

/** Adds what every user of the language may ask about a patient's age and about spans of days. */
export function sharedRuleTransforms(language: ExpressionLanguage): void {
  language.addTransforms({
    vekMedzi: async (pacient: PatientContext, from, to) => ageBetween(pacient, from, to),
    vekDni: async ({ datumNarodenia, vekDni }: PatientContext, day) => {
      if (!datumNarodenia) return false;
      return day ? daysBetween(readDay(datumNarodenia), dayFrom(day)) : vekDni;
    },
    // These three round down by fixed lengths and not by the calendar: 730 days are 2 years, 65
    // days are 2 months and 40 days are 5 weeks.
    vRokoch: async (days: number) => Math.floor(days / 365),
    vMesiacoch: async (days: number) => Math.floor(days / 30),
    vTyzdnoch: async (days: number) => Math.floor(days / 7),
    // The order of the two days doesn't matter, and a missing one is today.
    rozdiel: async (from, to) => Math.abs(daysBetween(dayFrom(from), dayFrom(to))),
  });
}
