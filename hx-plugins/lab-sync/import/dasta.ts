/** Reads the messages in which laboratories send results: XML of the DASTA 3 standard, in windows-1250. */
import { readFileSync } from "node:fs";
import { DOMParser, type Element, onErrorStopParsing } from "@xmldom/xmldom";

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
  /** Some of the values were delivered before. */
  labResubmit?: true;
  sourceLink?: unknown;
  mark?: unknown;
}

type Log = (level: "info" | "warn" | "error", ...parts: unknown[]) => void;

export class ProcessorDasta {
  readonly log: Log;

  constructor(log: Log = (level, ...parts) => console[level](...parts)) {
    this.log = log;
  }

  /** One result for each patient of the file; nothing when any part of it can't be understood. */
  processXmlFile(path: string): LabData[] | undefined {
    try {
      return this.processXmlString(new TextDecoder("windows-1250").decode(readFileSync(path)));
    } catch (error) {
      this.log("error", path, error);
      return undefined;
    }
  }

  processXmlString(xml: string, sourceLink?: unknown, mark?: unknown): LabData[] {
    // Laboratories leave these signs as they are.
    const mended = xml.replace("< Request - Clinical info >", "| Request - Clinical info |");
    const { documentElement } = new DOMParser({ onError: onErrorStopParsing }).parseFromString(
      mended,
      "text/xml",
    );
    if (documentElement?.nodeName !== "dasta") throw new Error("no DASTA message");
    const sender = required(documentElement, "is");
    const common = {
      ...addresseeOf(sender, find(documentElement, "pm")),
      ...(sourceLink !== undefined && { sourceLink }),
      ...(mark !== undefined && { mark }),
    };
    required(sender, "ip");
    return all(sender, "ip").map((patient) => ({ ...common, ...this.#patientOf(patient) }));
  }

  #patientOf(patient: Element) {
    const birthNumber = textOf(required(patient, "rodcis"));
    const patientCode = birthNumber || textOf(find(patient, "p", "cispoj"));
    if (!patientCode) throw new Error("chyba RC pacienta");
    const lastName = textOf(required(patient, "prijmeni"));
    const dLab = toDate(attribute(required(patient, "v"), "dat_vb"));
    const results = all(patient, "v").flatMap((report) => all(report, "vr"));
    const requests = new Set(results.map((result) => attribute(result, "id_lo_is")).filter(Boolean));
    return {
      patientCode,
      ...(lastName && { lastName }),
      dLab,
      idRequest: [...requests].join(","),
      rs: results.map((result) => this.#valueOf(result, dLab)),
    };
  }

  #valueOf(result: Element, dLab: Date): LabValue {
    const prec = attribute(result, "typpol_fh");
    const taken = textOf(find(result, "dat_du"));
    const measured = find(result, "vrn");
    return given({
      labTest: attribute(result, "klic_nclp"),
      typLab: attribute(result, "id_lis").split("|")[0],
      name: textOf(find(result, "nazev_lclp")),
      prec,
      dOdberu: taken ? toDate(taken) : dLab,
      ...(measured ? numericOf(measured, /^\d+$/.test(prec)) : { value: this.#textValueOf(result, prec) }),
    });
  }

  #textValueOf(result: Element, prec: string): string {
    if (prec === "X") return textOf(find(result, "vrx", "hodnota_nt"));
    const holder = { R: "vrr", B: "vrb", Z: "vrz" }[prec];
    if (!holder) this.log("error", "not supported DASTA3 data type", prec);
    const text = holder && textOf(find(result, holder, "text", "ptext"));
    if (!text) throw new Error("chyba hodnota");
    return text;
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
  if (!text) throw new Error("chyba hodnota");

  const read = (one: string) => (isNumber ? toNumber(one) : one);
  const limit = (name: string) => {
    const found = textOf(find(scale, name));
    return found ? read(found) : undefined;
  };
  const [value, refMin, refMax] = [read(text), limit("s4"), limit("s5")];
  return {
    value,
    unit: local
      ? attribute(converted, "jednotka_lclp")
      : attribute(names, "jednotka") || textOf(find(measured, "jednotka")),
    comment: textOf(find(measured, "pozn")),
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
  value === undefined ? Number.NaN : Number(toNumber(String(value)));

/** Messages name no time zone; their times are read as UTC. */
export function readTime(text: string): Date | undefined {
  const date = new Date(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d$/.test(text) ? `${text}Z` : Number.NaN);
  // There is no 30th of February, but it would be taken for the 1st of March.
  return Number.isNaN(date.getTime()) || date.toISOString().slice(0, 19) !== text ? undefined : date;
}

function toDate(text: string): Date {
  const date = readTime(text);
  if (!date) throw new Error(`"${text}" is no date and time`);
  return date;
}

const given = <T extends object>(value: T): T =>
  Object.fromEntries(Object.entries(value).filter(([, one]) => one !== undefined)) as T;

/** The children of this name. */
const all = (parent: Element, name: string): Element[] =>
  [...parent.childNodes].filter((child): child is Element => child.nodeName === name);

/** The first of each name on the way down. */
function find(from: Element | undefined, ...path: string[]): Element | undefined {
  return path.reduce<Element | undefined>((found, name) => found && all(found, name)[0], from);
}

function required(parent: Element, name: string): Element {
  const found = find(parent, name);
  if (!found) throw new Error(`<${parent.nodeName}> has no <${name}>`);
  return found;
}

const attribute = (element: Element | undefined, name: string): string =>
  element?.getAttribute(name)?.trim() ?? "";
const textOf = (element: Element | undefined): string => element?.textContent?.trim() ?? "";
