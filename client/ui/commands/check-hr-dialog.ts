/** Runs the rules over a record and shows what they found. */
import { cleanHtml } from "../../../shared/clean-html.ts";
import { jeSpecialista } from "../../../shared/clever-utils.ts";
import { hrTypes } from "../../../shared/cs.ts";
import { HrHelper } from "../../../shared/hr-helper.ts";
import { type SummaryForValidators, setUpValidatorStore } from "../../../shared/hrval/index.ts";
import { escapeHtml, htmlToText } from "../../../shared/html-text.ts";
import {
  barcodeOf,
  isUnanswered,
  nameOf,
  registeredCodes,
} from "../../../shared/registered-prescriptions.ts";
import { asNumber } from "../../../shared/scalar.ts";
import type { Hr, Patient, SectionEntry } from "../../../shared/types/record.ts";
import { allValidations, getValidationPlan, type PlanEntry } from "../configs/validation-plan.ts";
import { Store } from "../features/store-adaptor.ts";
import { prompt } from "../libs/prompt.ts";
import { promisesSettle } from "../libs/texts.ts";
import { addLiveCurrentSession } from "../models/index.ts";
import {
  selCurrentIdentityValidators,
  selCurrentUser,
  selCurrentUserIdentity,
  selCurrentUserSpecialization,
} from "../reducers/current-user.ts";
import {
  type PatientSummary,
  type StorePatient,
  selCurrentPatientValidSessions,
} from "../reducers/patient.ts";
import { qzDispatchUiMessage } from "./ui-helpers.ts";
import "./check-hr-dialog.css";

const state = () => Store.instance.getState();

setUpValidatorStore({
  // Also a check on request, which saves nothing, must see what is written at this moment.
  currentPatientSessions: () => addLiveCurrentSession(selCurrentPatientValidSessions(state())),
  currentUserIdentity: () => (selCurrentUserIdentity(state()) ?? null) as never,
});

export interface HrCheck {
  /** False when the user wants to go back to the record. */
  confirmed: boolean;
  /** Markup. */
  errors: { text: string }[];
}

function isBySpecialist({ ownerId }: Hr): boolean {
  const user = selCurrentUser(state());
  const owner = ownerId ?? user?.ci ?? "";
  return jeSpecialista(owner, user?.identities[owner]?.info["care"]);
}

function validatorsFor({ type }: Hr, isSpecialist: boolean): readonly PlanEntry[] {
  const own = selCurrentIdentityValidators(state(), type ?? "");
  if (!own) return getValidationPlan(selCurrentUserSpecialization(state()), type, isSpecialist);
  return Object.entries(own).flatMap(([name, { enabled }]) => {
    const f = Object.hasOwn(allValidations, name) ? allValidations[name] : undefined;
    return f && enabled !== false ? [{ f }] : [];
  });
}

const textsOf = (error: { message?: string; data?: unknown }): string[] =>
  Array.isArray(error.data)
    ? error.data.map(({ message }: Error) => message)
    : [error.message ?? String(error)];

/**
 * Prescriptions that a close of the record takes back without sending another one. Who was told that the insurer has an
 * older form of one may have written its cancellation beside it.
 */
function findLost({ data = {} }: Hr): string[] {
  const prescriptions = registeredCodes.flatMap((code) => data[code] ?? []);
  const cancelled = (data["xr"] ?? []).map(barcodeOf);
  const sentNow = prescriptions.filter((one) => !barcodeOf(one) && !isUnanswered(one)).map(nameOf);
  return prescriptions
    .filter((one) => barcodeOf(one) && cancelled.includes(barcodeOf(one)) && !sentNow.includes(nameOf(one)))
    .map(
      (one) =>
        `Tento dekurz stornuje predpis ${escapeHtml(nameOf(one))} a nový neodošle. ` +
        "Ak ho pacient potrebuje, odstráňte ho a napíšte ho nanovo.",
    );
}

/** A prescription that still waits for its insurer has no barcode, and will be registered after all. */
function findIdleCancellation({ data = {} }: Hr): string[] {
  if ((data["xr"] ?? []).every(barcodeOf)) return [];
  return [
    "Storno bez čiarového kódu nič nestornuje. " +
      "Ak predpis ešte čaká na poisťovňu, odstráňte ho z dekurzu, v ktorom je napísaný.",
  ];
}

/** The pharmacy would give nothing. Where no number stands, it is 1. */
function findEmpty({ data = {} }: Hr): string[] {
  return registeredCodes
    .flatMap((code) => data[code] ?? [])
    .filter((one) => !barcodeOf(one) && !isUnanswered(one))
    .flatMap((one) => {
      const count = htmlToText(one.value?.["qty"]?.value).trim();
      if (count === "" || asNumber(count) > 0) return [];
      return [`Predpis ${escapeHtml(nameOf(one))} má počet ${escapeHtml(count)}. Opravte ho.`];
    });
}

/** The insurer would be asked for nothing: unlike a prescription, a given drug without a number counts as 0. */
function findUnclaimed({ data = {} }: Hr): string[] {
  return (data["pl"] ?? []).filter(nameOf).flatMap((drug) => {
    const count = htmlToText(drug.value?.["qty"]?.value).trim();
    if (asNumber(count) > 0) return [];
    const lack = count ? `má množstvo ${escapeHtml(count)}. Opravte ho.` : "nemá množstvo. Doplňte ho.";
    return [`Podaný liek ${escapeHtml(nameOf(drug))} ${lack}`];
  });
}

/** Its invoice would be printed without a variable symbol, and nobody could tell what was paid. */
function findUnnumbered({ type, data = {} }: Hr): string[] {
  const hasNumber = ({ value }: SectionEntry): boolean => htmlToText(value?.["cs"]?.value).trim() !== "";
  if (type !== hrTypes.accountingDocument || data["doklad"]?.some(hasNumber)) return [];
  return ['Doklad nemá číslo. Dostane ho v poli "číslo" klávesom F2.'];
}

/** Its invoice would name nobody who is to pay it. */
function findForNobody({ type, data = {} }: Hr): string[] {
  const name = htmlToText(data["subjekt"]?.[0]?.value?.["nazov"]?.value).trim();
  if (type !== hrTypes.accountingDocument || name) return [];
  return ['Doklad nemá odberateľa. Doplňte ho v sekcii Subjekt do poľa "názov".'];
}

const closingChecks = [
  findLost,
  findIdleCancellation,
  findEmpty,
  findUnclaimed,
  findUnnumbered,
  findForNobody,
];

/** With `isClosing`, the user can go back to the record instead of closing it as it is. */
export async function checkHrDialog(
  patient: StorePatient,
  record: Hr,
  patientInfo: PatientSummary["@my"] | null = null,
  isClosing = false,
): Promise<HrCheck> {
  const reader = new HrHelper(record as never);
  const isSpecialist = isBySpecialist(record);
  const results = await promisesSettle(
    validatorsFor(record, isSpecialist).map(async ({ f, opts }) => {
      const options = { ...opts, isSpecialist };
      return f(
        patient as unknown as Patient,
        record,
        reader,
        options,
        patientInfo as SummaryForValidators | null,
      );
    }),
  );
  const texts = results.filter(({ resolved }) => !resolved).flatMap(({ err }) => textsOf(err as Error));
  if (isClosing) texts.push(...closingChecks.flatMap((find) => find(record)));
  const errors = texts.map((text) => ({ text: cleanHtml(text) }));
  if (errors.length === 0) {
    qzDispatchUiMessage({ text: "Záznam o vyšetrení je valídny.", severity: 1, autoremove: 4000 });
    return { confirmed: true, errors };
  }
  const { wasCancelled } = await prompt({
    header: "Kontrola dekurzu",
    cssClass: "check-hr-dialog",
    body: errors.map(({ text }) => `<div class="message severity-10">${text}</div>`).join(""),
    hasCancel: isClosing,
    cancelText: "Zrušiť",
    okText: isClosing ? "Pokračovať" : "Potvrdiť",
  });
  return { confirmed: !wasCancelled, errors };
}
