import {
  findRc,
  mineCreatePatientString,
  normalizePhoneNumber,
  type RcFields,
  rcToFields,
  reRcSureSequence,
  rxPossibleRC,
  verifyRC,
} from "./clever-utils.ts";
import { type AppoType, appoDefaults, appoTypes, hrReportingFilter, hrStates, hrTypes } from "./cs.ts";
import { removeAccents } from "./remove-accents.ts";
import { asText, sameText } from "./scalar.ts";
import type { DekurzJSON, Hr, HrReporting, Patient, SectionEntry } from "./types/record.ts";

export interface SearchHint {
  val: string | null;
  op: "+" | "?" | null;
}

export interface ParsedSearchQuery {
  words: string[];
  /** Names written after "@", as typed. */
  tags: string[];
  text: string;
  hints: { [name: string]: SearchHint };
  /** The hints that steer the search itself: `hore`, `dole`, `spoj`. */
  special: { [name: string]: SearchHint };
}

const TAG = /(?<![\p{L}\p{N}_])@([\p{L}\p{N}_?]+)/gu;
// "@?" stays in the text: the search of the knowledge base looks for it there.
const TAG_IN_TEXT = /(?:^|[^\p{L}\p{N}_])@[\p{L}\p{N}_.-]+/gu;
// A name begins at the start of its word: tried at each letter, a long word without "=" would take minutes.
const HINT = /([+?])?(?<![\p{L}\p{N}/])([\p{L}\p{N}/]+)=("[^"]*"|[\p{L}\p{N}\-.,*@+/]+)?/gu;

/** People write telephone numbers in groups: "tel=0900 002 005". */
const TELEPHONE = /(?<![\p{L}\p{N}])tel=(?:\+\d{3}|0)(?:[\s/-]*\d){9}(?!\d)/giu;

/** Reads the search line: `novak @pacient rc=760216/1237 +mesto="Nové Zámky"`. False for a blank line. */
export function parseSearchQuery(
  line: string | null | undefined,
  defaultTags: string[] = [],
  allowedTags: readonly string[] | null = null,
  removeDiac = true,
): ParsedSearchQuery | false {
  const typed = removeDiac ? removeAccents(line ?? "") : (line ?? "");
  if (!typed.trim()) return false;
  const query = typed.replace(TELEPHONE, (number) => number.replace(/[\s/-]/g, ""));

  const typedTags = [...query.matchAll(TAG)].map(([, tag]) => tag);
  const tags = typedTags.filter((tag) => !allowedTags || allowedTags.includes(tag.toLowerCase()));

  const hints: ParsedSearchQuery["hints"] = {};
  const special: ParsedSearchQuery["special"] = {};
  const rest = query.replace(HINT, (_match, op: SearchHint["op"], hint: string, value?: string) => {
    const name = hint.toLowerCase();
    const target = ["hore", "dole", "spoj"].includes(name) ? special : hints;
    target[name] = { val: value?.replaceAll('"', "") ?? null, op: op ?? null };
    return "";
  });

  const text = rest.replace(TAG_IN_TEXT, "").trim().replace(/\s+/g, " ");
  return {
    words: text ? text.split(" ") : [],
    tags: tags.length > 0 ? tags : defaultTags,
    text,
    hints,
    special,
  };
}

export interface NewPatient extends Partial<Omit<RcFields, "code" | "rc">> {
  rc: string | null;
  code: string | null;
  billTo: string;
  firstName: string;
  lastName: string;
  telephone?: string;
  email?: string;
}

const isMobile = (word: string) => /^09\d{8}$/.test(word);
/** Mobile numbers begin like birth numbers of the year 2009, of which all have a check digit. */
const isTelephone = (word: string) => /^\+\d/.test(word) || (isMobile(word) && !verifyRC(word).isChecked);
const isEmail = (word: string) => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(word);
/**
 * The groups of a Slovak or Czech number would pass for a birth number: "+421 905 111 222", "0905/111222". One of 2009
 * has six digits before its slash or blank.
 */
const joinTelephone = (line: string) =>
  line
    .replace(/\+42[01][\s/-]*0?(?:[\s/-]*\d){9}(?!\d)/g, normalizePhoneNumber)
    .replace(/(?<![\d+/-])09(?:[\s/-]*\d){8}(?!\d)/g, (number) =>
      /^\d{6}[\s/]*\d{4}$/.test(number) ? number : normalizePhoneNumber(number),
    );
const rcIn = (words: string[]) => findRc(words.join(" ")) || reRcSureSequence.exec(words.join(" "))?.[1];
const looksLikeRc = (word: string) => rxPossibleRC.test(word.replace(/^p/i, ""));
/** Also "Kováčová-Horská", "Anna-Mária" and "O'Neil"; in "Mar'jana" and "Мар'яна", the sign only parts two sounds. */
export const capitaliseName = (word: string): string =>
  word
    .toLowerCase()
    .replace(/(?:^|-|['’](?=[^jy\p{Script=Cyrillic}]))./gu, (initial) => initial.toUpperCase());

/** A new patient from what was typed into the search line: `novák ján 760216/1237 25 +421905123456`. */
export function prepareNewPatient(typed: string | null = ""): NewPatient {
  const line = joinTelephone(typed ?? "");
  const { words, hints }: Pick<ParsedSearchQuery, "words" | "hints"> = parseSearchQuery(
    line,
    [],
    null,
    false,
  ) || { words: [], hints: {} };
  const patient: NewPatient = {
    rc: null,
    code: null,
    billTo: mineCreatePatientString(line).billto ?? "0",
    firstName: "",
    lastName: "",
  };

  const email = words.find(isEmail);
  const others = words.filter((word) => !isTelephone(word) && !isEmail(word));
  // Six digits in a row also stand in telephone numbers and addresses, so those are out of the search.
  const certain = rcIn(others.filter((word) => !isMobile(word)));
  const rc = hints.rc?.val || (verifyRC(certain).isValid ? certain : rcIn(others));
  const telephone = words.find(isTelephone) ?? others.find((word) => isMobile(word) && word !== rc);
  if (rc) Object.assign(patient, rcToFields(rc));
  if (telephone) patient.telephone = normalizePhoneNumber(telephone);
  if (email) patient.email = email;

  const [lastName = "", firstName = ""] = others.filter((word) => !looksLikeRc(word)).map(capitaliseName);
  return { ...patient, lastName, firstName };
}

let lastStamp = 0;

/** The time in milliseconds; two asked for within one millisecond still differ, or one record would replace the other. */
function uniqueTime(): number {
  lastStamp = Math.max(Date.now(), lastStamp + 1);
  return lastStamp;
}

export function prepareDummyPatient(lastName?: string | null): NewPatient {
  return { ...prepareNewPatient(), code: `TMP${uniqueTime()}`, lastName: lastName || "dočasný" };
}

/** Ids of documents that are not stored yet. */
export const getTempSessionId = (): string => `hr-${uniqueTime()}`;
export const getTempPatientId = (): string => `p-${uniqueTime()}`;
export const isTempSessionId = (id: unknown): boolean => asText(id).startsWith("hr-");
export const isTempPatientId = (id: unknown): boolean => asText(id).startsWith("p-");

export interface NewHr extends Hr {
  time: string;
  data: DekurzJSON;
}

export function prepareNewHr(
  { ci }: { ci: string },
  identityName: string,
  patientKey: string,
  patientData: Pick<Patient, "id" | "billTo" | "code">,
  defaultTitle?: string | null,
  userName?: string,
): NewHr {
  return {
    state: hrStates.open,
    time: new Date().toISOString(),
    timeReportProper: null,
    timeReportAmended: null,
    billTo: patientData.billTo,
    ownerId: ci,
    owner: `${identityName} [${ci.slice(-3)}]`,
    summary: defaultTitle || "",
    type: hrTypes.examination,
    force: false,
    data: {},
    patientId: patientData.id || patientKey,
    code: patientData.code,
    u: userName,
  };
}

/** As whom, and by whom, a patient is claimed. A new visit has both from his card. */
export interface Insured {
  code?: string | null;
  billTo?: string | number;
}

/**
 * Whether a visit goes on with the patient's card when that changes: it is of today and still open, and nobody has chosen
 * another identifier or payer for it. Windows hear of the two one after the other, so each may be any that is known.
 */
export const followsCard = (
  { state, time, code, billTo, hasOwnCode, hasOwnPayer }: Hr,
  known: readonly Insured[],
): boolean =>
  state === hrStates.open &&
  !hasOwnCode &&
  !hasOwnPayer &&
  new Date(time ?? "").toDateString() === new Date().toDateString() &&
  known.some((card) => sameText(billTo, card.billTo)) &&
  (!code || known.some((card) => sameText(code, card.code)));

/** Records are JSON documents, also when the page hands over its reactive form of one. */
const deepCopy = <T>(document: T): T => JSON.parse(JSON.stringify(document));

/** A reporting copy: the part of a closed record that goes to the insurer and may be corrected apart from it. */
export function prepareNewHrReporting(origin: Hr, mode: string): HrReporting {
  const kept = hrReportingFilter[mode];
  const sections = Object.entries(origin.data ?? {}).filter(
    ([code]) => code === "_" || kept === true || kept?.includes(code),
  );
  return {
    summary: origin.summary,
    code: origin.code,
    billTo: origin.billTo,
    ownerId: origin.ownerId,
    patientId: origin.patientId,
    originHrId: origin.id,
    type: hrTypes.reporting,
    mode,
    data: deepCopy(Object.fromEntries(sections)) as DekurzJSON,
  };
}

/**
 * The record as it was reported: the sections that the mode carries come from the reporting copy and
 * stand after all others. Raises the orders inside `reporting`: give a fresh copy at each call.
 *
 * @param maxOrder `getMaxOrder` of the origin
 */
export function mergeHrReporting(mode: string, origin: Hr, reporting: HrReporting, maxOrder: number): Hr {
  const reported = hrReportingFilter[mode];
  if (!reported) return origin;
  const merged = deepCopy(origin);
  const copy = reporting.data;
  if (!copy) return merged;

  for (const [code, sections] of Object.entries(copy)) {
    if (code === "_") continue;
    for (const section of sections as SectionEntry[]) section.order += maxOrder + 1;
  }
  if (reported === true) return merged;
  merged.data ??= {};
  for (const code of reported) {
    if (copy[code]) merged.data[code] = copy[code];
    else delete merged.data[code];
  }
  return merged;
}

/** An entry of the day's stack. */
export interface StackPerson {
  code?: string;
  title?: string;
  firstName?: string;
  lastName?: string;
  birthDate?: string;
  reason: string;
}

export interface PatientSearchItem {
  displayName?: string;
  payloadSlim?: { ids?: { code?: string }; props?: Omit<StackPerson, "code" | "reason"> };
}

export function buildPersonFromStore(patient: Omit<StackPerson, "reason">): StackPerson {
  const { code, title, firstName, lastName, birthDate } = patient;
  return { code, title, firstName, lastName, birthDate, reason: "" };
}

export function buildPersonFromSearch(item: PatientSearchItem): StackPerson {
  return buildPersonFromStore({ ...item.payloadSlim?.props, code: item.payloadSlim?.ids?.code });
}

/** The key of a person in the day's stack, which finds the patient again when it is searched for. */
export function getQueryIdForPerson(person: PatientSearchItem & Partial<StackPerson>): string {
  const code = person.payloadSlim?.ids?.code || person.code;
  if (code) return `@pacient kod=${code}`;
  return `@pacient ${person.displayName || `${person.firstName ?? ""} ${person.lastName ?? ""}`}`;
}

export function buildCsLekarId(lekarId: string, pzsId?: string | null): string {
  return pzsId ? `lekar/${lekarId}/${pzsId}` : `lekar/${lekarId}`;
}

/**
 * The latest record that holds a section of one of the codes which passes the test. The records
 * stand in the order of their time.
 */
export function findLatestSessionWithSection<T extends Pick<Hr, "data">>(
  records: { [id: string]: T } | T[] | null | undefined,
  codes: string | string[],
  test: (section: SectionEntry, record: T) => boolean = () => true,
): T | undefined {
  return Object.values(records ?? {}).findLast((record) =>
    [codes].flat().some((code) => record.data?.[code]?.some((section) => test(section, record))),
  );
}

export type CleanAppoType = AppoType & Required<Pick<AppoType, "id" | "duration" | "style" | "display">>;

type AppoTypes = { [key: string]: AppoType } | readonly AppoType[] | null | undefined;

/** The appointment types of an identity, or the usual ones when it has none, complete with defaults. */
export function cleanAppointmentTypes(types?: AppoTypes): CleanAppoType[] {
  const own = Object.values(types ?? {});
  return (own.length > 0 ? own : appoTypes).map((type, index) => ({
    ...appoDefaults,
    ...type,
    id: type.id ?? String(index),
  }));
}

export interface AppoTypeRef {
  type?: string | number | null;
  typeText?: string | null;
}

/** The label that an appointment shows for its type. */
export function getAppoType(types: AppoTypes, appointment: AppoTypeRef): string | undefined {
  const { type, typeText } = appointment;
  if (typeText) return typeText;
  const list: readonly AppoType[] = Array.isArray(types) ? types : cleanAppointmentTypes(types);
  if (!asText(type)) return list[0]?.label;
  return list.find(({ id }) => sameText(id, type))?.label ?? asText(type);
}
