/*
 * Answers a lookup of one patient with a text: either his comment alone, plain or as HTML, or a
 * table with personal data and a few findings. `viewPatient` finds the patient and chooses the
 * form, and `tableOf` adds the stored information for the asking identity. Failures are thrown as
 * errors made by `makeHxError`.
 */
import { escapeHtml } from "../../shared/html-text.ts";
import { toDate } from "../../shared/time-helper.ts";
import type { Patient } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { formatDateTime } from "../qzeditors/date-time.ts";
import type { Instance } from "../rest/index.ts";
import { makeHxError } from "../utils.ts";
import { actualizeInfo } from "./actualize.ts";

export interface PatientView {
  id?: string;
  code?: string;
  /** "comment" or "full" */
  kind: string;
  /** "html" for a comment that goes into a page. */
  format?: string;
}

/** A short view of one patient for those who only look him up. */
export async function viewPatient(
  app: ServerApp,
  { id, code, kind, format }: PatientView,
  identity: string | undefined,
): Promise<string> {
  const { patient: model } = app.models;
  // The id is tried first, and the code also serves when an id was given but found nobody. With
  // neither, no query is made and the error below follows.
  const patient =
    (id && (await model.findById(id))) || (code && (await model.findOne({ where: { code } }))) || undefined;
  if (!patient) throw makeHxError(`nepodarilo sa nájsť pacienta. ["${id ?? ""}"]`);
  if (kind === "comment") {
    const comment = String(patient["comment"] ?? "");
    // Escaping comes before the line breaks are replaced; the other way round the inserted `<br/>`
    // would itself be escaped and shown as text.
    return format === "html" ? escapeHtml(comment).replace(/\r?\n/g, "<br/>") : comment;
  }
  if (kind === "full") return tableOf(app, patient, identity);
  // An unknown kind is noticed only after the patient was found, so for an unknown patient the
  // other error comes first.
  throw makeHxError(`neznámy dotaz na info ("${kind}")`);
}

function dayOf(value: unknown): string {
  const date = toDate(value as string);
  // A value that gives no valid date leaves the cell empty instead of reaching the formatter.
  return Number.isNaN(date.getTime()) ? "" : formatDateTime(date, "DD.MM.YYYY");
}

async function tableOf(
  app: ServerApp,
  patient: Instance<Patient & { code: string }>,
  identity: string | undefined,
): Promise<string> {
  const info = actualizeInfo(await app.models.patientInfo.getMergedInfo(identity, patient.code));
  const rows: [label: string, value: unknown][] = [
    ["Meno", patient.firstName],
    ["Priezvisko", patient.lastName],
    ["Dátum narodenia", dayOf(patient.birthDate)],
    ["Kapitovaný", info["kapitovany"] ? "áno" : "nie"],
    ["Telefón", patient["telephone"]],
    ["Email", patient["email"]],
    ["Poznámka", patient["comment"]],
    ["Posledné vyšetrenie", dayOf(info["lastHr"])],
    ["Objednaný na", dayOf(info["nextAppo"])],
  ];
  // The labels are fixed texts from above and go in as they are; the values come from stored data
  // and are escaped.
  const cells = rows.map(([label, value]) => `<tr><td>${label}</td><td>${escapeHtml(value)}</td></tr>`);
  return `<table>${cells.join("\n")}</table>`;
}
