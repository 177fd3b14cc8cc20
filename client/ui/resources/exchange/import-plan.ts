/** Who gets the records of an exchange bundle, and what has to be asked before. */
import { escapeHtml } from "../../../../shared/html-text.ts";
import { isSamePerson, type Person } from "../../../../shared/same-person.ts";
import type { ExchangeBundle } from "../../sagas/apis/exchange-bundle.ts";

export interface PatientExport {
  code?: string;
  firstName?: string;
  lastName?: string;
  __?: { hrs?: { data?: unknown[] } };
}
export type PatientBundle = ExchangeBundle & { type: "pacient"; data: PatientExport };
export type TemplateBundle = ExchangeBundle & { type: "vzor"; data: object[] };
export type KnownBundle = PatientBundle | TemplateBundle;

/** What comes from outside may be anything. */
export function isKnown({ type, data }: ExchangeBundle): boolean {
  if (type === "vzor")
    return Array.isArray(data) && data.every((one) => typeof one === "object" && one !== null);
  return type === "pacient" && typeof data === "object" && data !== null && !Array.isArray(data);
}

export function overviewOf({ type, data }: KnownBundle): [label: string, value: string | number][] {
  if (type === "vzor")
    return [
      ["typ", type],
      ["počet", data.length],
    ];
  return [
    ["typ", type],
    ["obsahuje pacienta", data.code ? `áno (${data.lastName ?? ""})` : "nie"],
    ["počet HR záznamov", data.__?.hrs?.data?.length ?? 0],
  ];
}

/** The open patient, a temporary one, or the one in the bundle. */
export type Target = "current" | "dummy" | "included";

/** What can be chosen, and what is chosen unless the user had chosen one of these already. */
export function targetsFor(
  data: PatientExport,
  active: (Person & { code?: string | null }) | undefined,
): { enabled: readonly Target[]; chosen: Target } {
  if (data.code && data.code !== active?.code) return { enabled: [], chosen: "included" };
  // A child under its mother's number, or she herself, with a first name that was mended since.
  if (data.code && active && !isSamePerson(data, active))
    return { enabled: ["included", "current"], chosen: "included" };
  if (active?.code) return { enabled: ["current", "dummy"], chosen: "current" };
  return { enabled: ["dummy"], chosen: "dummy" };
}

const goOn = '<p style="text-align: center">Pokračovať?</p>';

/** Markup; nothing when nobody has to be asked. */
export function questionFor(
  target: Target,
  data: PatientExport,
  { dummyName, isStored }: { dummyName: string; isStored: boolean },
): string | undefined {
  if (target === "dummy") {
    const name = dummyName && ` menom '${escapeHtml(dummyName)}'`;
    return `Import vytvorí dočasného pacienta${name}. Pokračovať?`;
  }
  if (target === "current" && data.code) {
    return (
      "Import zmení pacienta, ktorého máte práve aktívneho. " +
      `Ak ste robili nejaké zmeny, budú prepísané.${goOn}`
    );
  }
  if (target === "current") {
    return (
      "Import vytvorí len <b>samotné HR záznamy</b>. " + `Tieto budú pridané k aktívnemu pacientovi.${goOn}`
    );
  }
  if (!isStored) return undefined;
  const name = escapeHtml([data.firstName, data.lastName].filter(Boolean).join(" "));
  return (
    `Pacienta <b>${name}</b> už máte v evidencii. Jeho karta ostane bez zmeny, ale záznamy z importu ` +
    `nahradia tie jeho záznamy, ktoré majú rovnaký čas.${goOn}`
  );
}
