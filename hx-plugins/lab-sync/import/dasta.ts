/** Reads the messages in which laboratories send results: XML of the DASTA 3 standard, mostly in windows-1250. */
import { readFileSync } from "node:fs";
import { DOMParser, type Document, type Element, onErrorStopParsing } from "@xmldom/xmldom";
import { decodeText } from "../../../shared/decode-text.ts";
import { htmlToText } from "../../../shared/html-text.ts";

export interface LabValue {
  /** The code and name of what was measured. */
  labTest?: string;
  name?: string;
  /** When the sample was taken. */
  dOdberu: Date;
  /** How the value is written: a number of decimals, or a letter for a kind of text. */
  prec?: string;
  value?: number | string;
  unit?: string;
  comment?: string;
  /** Below, within or above the limits. */
  refSign?: -1 | 0 | 1;
  refMin?: number | string;
  refMax?: number | string;
  typLab?: string;
  priznak?: string;
  material?: string;
  /** How many times the value has been delivered, when this is not the first. */
  labResubmit?: number;
}

/** The results of one patient in one message. */
export interface LabData {
  /** Whom they were sent to: "<doctor code>@<provider code>". */
  identity: string;
  labName: string;
  patientCode: string;
  lastName?: string;
  /** When the laboratory made the report. */
  dLab: Date;
  /** The requests that are answered, joined by commas. */
  idRequest: string;
  rs: LabValue[];
  /** Why nobody can record what the message says of the patient; it gives no values then. */
  obstacle?: string;
  /** Some of the values were delivered before. */
  labResubmit?: true;
  sourceLink?: unknown;
  mark?: unknown;
}

/** Nothing of it can be recorded, but it may still say whose results have to be asked for again. */
export class DamagedMessage extends Error {
  readonly patients: Pick<LabData, "patientCode" | "lastName">[];

  constructor(xml: string, cause: unknown) {
    super(`poškodená správa (${cause instanceof Error ? cause.message : cause})`, { cause });
    const textIn = (patient: string, name: string) =>
      htmlToText(new RegExp(`<${name}\\b[^>]*>([^<]*)</${name}>`).exec(patient)?.[1]).trim();
    this.patients = xml
      .split(/<ip[\s>]/)
      .slice(1)
      .map((patient) => ({ patientCode: textIn(patient, "rodcis"), lastName: textIn(patient, "prijmeni") }))
      .filter(({ patientCode, lastName }) => patientCode || lastName);
  }
}

/** In place of what a doctor must not miss, and can't read here. */
const ONLY_IN_REPORT = "výsledok je len v správe laboratória";

type Log = (level: "info" | "warn" | "error", ...parts: unknown[]) => void;

export class ProcessorDasta {
  readonly log: Log;

  constructor(log: Log = (level, ...parts) => console[level](...parts)) {
    this.log = log;
  }

  /** One result for each patient of the file; nothing when it can't be read at all. */
  processXmlFile(path: string): LabData[] | undefined {
    try {
      return this.readXmlFile(path);
    } catch (error) {
      this.log("error", path, error);
      return undefined;
    }
  }

  /** The same, but fails for such a file. */
  readXmlFile(path: string): LabData[] {
    return this.processXmlString(decodeText(readFileSync(path)));
  }

  processXmlString(xml: string, sourceLink?: unknown, mark?: unknown): LabData[] {
    // Laboratories leave these signs as they are.
    const mended = xml.replace("< Request - Clinical info >", "| Request - Clinical info |");
    const { documentElement } = parse(mended);
    if (documentElement?.nodeName !== "dasta") throw new Error("no DASTA message");
    const addressee = find(documentElement, "pm");
    const common = { ...(sourceLink !== undefined && { sourceLink }), ...(mark !== undefined && { mark }) };
    const found = all(documentElement, "is").flatMap((sender) =>
      all(sender, "ip").map((patient) => ({
        ...addresseeOf(sender, addressee),
        ...common,
        ...this.#patientOf(patient),
      })),
    );
    if (found.length === 0) throw new Error("the message names no patient");
    return found;
  }

  #patientOf(patient: Element) {
    const patientCode = textOf(find(patient, "rodcis")) || textOf(find(patient, "p", "cispoj"));
    const lastName = textOf(find(patient, "prijmeni"));
    const reports = all(patient, "v");
    const results = reports.flatMap((report) => all(report, "vr"));
    const requests = new Set(results.map((result) => attribute(result, "id_lo_is")).filter(Boolean));
    const reported = reports.flatMap((report) => readTime(attribute(report, "dat_vb")) ?? []);
    // No report is older than its samples.
    const taken = results.flatMap((result) => takenAt(result)?.getTime() ?? []);
    const dLab = reported[0] ?? new Date(Math.max(0, ...taken));
    const hasTime = reported.length + taken.length > 0;
    const obstacle = (!patientCode && "chyba RC pacienta") || (!hasTime && "chyba datum");
    return {
      patientCode,
      ...(lastName && { lastName }),
      dLab,
      idRequest: [...requests].join(","),
      rs: obstacle ? [] : results.map((result) => this.#valueOf(result, dLab)),
      ...(obstacle && results.length > 0 && { obstacle }),
    };
  }

  #valueOf(result: Element, dLab: Date): LabValue {
    const prec = attribute(result, "typpol_fh");
    const measured = find(result, "vrn");
    return given({
      labTest: attribute(result, "klic_nclp"),
      typLab: attribute(result, "id_lis").split("|")[0],
      name: textOf(find(result, "nazev_lclp")),
      prec,
      dOdberu: takenAt(result) ?? dLab,
      ...(measured ? numericOf(measured, /^\d+$/.test(prec)) : { value: this.#textValueOf(result, prec) }),
    });
  }

  #textValueOf(result: Element, prec: string): string {
    if (prec === "X") return linesOf(find(result, "vrx", "hodnota_nt"));
    const kind = { R: "vrr", B: "vrb", Z: "vrz" }[prec];
    const text =
      kind && (linesOf(find(result, kind, "text", "ptext")) || linesOf(find(result, kind, "pozn")));
    const hasContent = [...result.childNodes].some(
      ({ nodeName, textContent }) => /^vr/.test(nodeName) && textContent?.trim(),
    );
    if (text || (kind && !hasContent)) return text ?? "";
    this.log("error", "not supported DASTA3 data type", prec);
    return ONLY_IN_REPORT;
  }
}

function parse(xml: string): Document {
  try {
    return new DOMParser({ onError: onErrorStopParsing }).parseFromString(xml, "text/xml");
  } catch (error) {
    throw new DamagedMessage(xml, error);
  }
}

/** The doctor may stand only with the sender, and a laboratory of the practice itself with the addressee. */
function addresseeOf(sender: Element, addressee: Element | undefined): { identity: string; labName: string } {
  const known = attribute(addressee, "sr_lekar");
  const doctor = known || textOf(find(sender, "a", "adr"));
  if (!doctor) throw new Error("chyba kod lekara");
  const provider = attribute(known ? addressee : sender, "sr_kod");
  if (!provider) throw new Error("chyba kod poskytovatela");

  const own = attribute(sender, "sr_typ") === "O" ? "" : textOf(find(sender, "as", "vnitrni"));
  const labName = own || textOf(find(addressee, "a", "jmeno"));
  if (!labName) throw new Error("chyba lab name");
  return { identity: `${doctor}@${provider}`, labName };
}

/** What is measured, in the units of the place where the message converts it to them. */
function numericOf(measured: Element, isNumber: boolean): Partial<LabValue> {
  const names = find(measured, "nazvy");
  const converted = find(measured, "prepocet");
  const local = attribute(converted, "hodnota_lok");
  const scale = local ? find(converted, "skala_lok") : find(measured, "skala");
  const text = local || textOf(find(measured, "hodnota"));
  const note = linesOf(find(measured, "pozn"));

  const read = (one: string) => (isNumber ? toNumber(one) : one);
  const limit = (name: string) => {
    const found = textOf(find(scale, name));
    return found ? read(found) : undefined;
  };
  const [refMin, refMax] = [limit("s4"), limit("s5")];
  // Without a value, the note says why there is none.
  const value = text ? read(text) : note;
  return {
    value,
    unit: local
      ? attribute(converted, "jednotka_lclp")
      : attribute(names, "jednotka") || textOf(find(measured, "jednotka")),
    comment: text ? note : "",
    priznak: attribute(measured, "priznak_kvant"),
    material: attribute(names, "material"),
    refMin,
    refMax,
    refSign: refMax === undefined ? undefined : signOf(measure(value), measure(refMin), measure(refMax)),
  };
}

/** Nothing lies below or above a limit that is no number. */
function signOf(value: number, min: number, max: number): -1 | 0 | 1 {
  if (value < min) return -1;
  return value > max ? 1 : 0;
}

/** With a decimal comma or point. What is no number, as "<0,1", stays what it is. */
function toNumber(text: string): number | string {
  const number = Number(text.replace(",", "."));
  return Number.isNaN(number) ? text : number;
}

/** To compare values and limits, also where a laboratory sends them as texts; NaN for what is no number. */
export const measure = (value: number | string | undefined): number =>
  value === undefined || value === "" ? Number.NaN : Number(toNumber(String(value)));

const TIME = /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)(Z|[+-]\d\d:?\d\d)?)?$/;

/** Few messages name a time zone; without one, times are read as UTC. */
export function readTime(text: string): Date | undefined {
  const [, day, time = "00:00", zone = "Z"] = TIME.exec(text) ?? [];
  const date = new Date(`${day}T${time}${zone}`);
  // There is no 30th of February, but it would be taken for the 1st of March.
  const isDay = day && new Date(`${day}T00:00Z`).getUTCDate() === Number(day.slice(-2));
  return isDay && !Number.isNaN(date.getTime()) ? date : undefined;
}

const takenAt = (result: Element): Date | undefined => readTime(textOf(find(result, "dat_du")));

const given = <T extends object>(value: T): T =>
  Object.fromEntries(Object.entries(value).filter(([, one]) => one !== undefined)) as T;

/** The children of this name. */
const all = (parent: Element, name: string): Element[] =>
  [...parent.childNodes].filter((child): child is Element => child.nodeName === name);

/** The first of each name on the way down. */
function find(from: Element | undefined, ...path: string[]): Element | undefined {
  return path.reduce<Element | undefined>((found, name) => found && all(found, name)[0], from);
}

const attribute = (element: Element | undefined, name: string): string =>
  element?.getAttribute(name)?.trim() ?? "";
const textOf = (element: Element | undefined): string => element?.textContent?.trim() ?? "";

/** A text of several lines may be a table that is set with blanks: these stay, also before the first line. */
function linesOf(element: Element | undefined): string {
  const text = textOf(element);
  return text.includes("\n") ? (element?.textContent ?? "").replace(/^(?:[^\S\n]*\n)+/, "").trimEnd() : text;
}
