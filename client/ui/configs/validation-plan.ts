/** Which rules a record is checked by, for each specialisation and kind of record. */
import { hrTypes, specializationCodes } from "../../../shared/cs.ts";
import * as hrval from "../../../shared/hrval/index.ts";
import type { Validator } from "../../../shared/hrval/validator.ts";

// biome-ignore lint/suspicious/noExplicitAny: each rule knows its own options
export type AnyValidator = Validator<any>;

/**
 * A rule together with its options for one plan, so the same rule can appear in different plans
 * with different options.
 */
export interface PlanEntry {
  f: AnyValidator;
  opts?: { [name: string]: unknown };
}

/** By the names that an identity's own settings use. */
export const allValidations: { readonly [name: string]: AnyValidator } = {
  validateBillTo: hrval.validateBillTo,
  validateCisloPN: hrval.validateCisloPN,
  validateCorrectVdVdRelation: hrval.validateCorrectVdVdRelation,
  validateEZdravieLength: hrval.validateEZdravieLength,
  validateHScore: hrval.validateHScore,
  validateHrTime: hrval.validateHrTime,
  validateIsClosed: hrval.validateIsClosed,
  validateIsNotClosed: hrval.validateIsNotClosed,
  validateKapitacia: hrval.validateKapitacia,
  validateLSPPVykon: hrval.validateLSPPVykon,
  validatePomockaRecommendation: hrval.validatePomockaRecommendation,
  validatePD: hrval.validatePD,
  validatePL: hrval.validatePL,
  validatePP: hrval.validatePP,
  validateR: hrval.validateR,
  validateRc: hrval.validateRc,
  validateReceptRecommendation: hrval.validateReceptRecommendation,
  validateOpakovanyRecept: hrval.validateOpakovanyRecept,
  validateVdEmpty: hrval.validateVdEmpty,
  validateVdExtra: hrval.validateVdExtra,
  validateVvBodovanie: hrval.validateVvBodovanie,
  validateVvEmpty: hrval.validateVvEmpty,
  validateVvSoc: hrval.validateVvSoc,
  validateVvVdExists: hrval.validateVvVdExists,
  validateVysetrenieMissingOD: hrval.validateOdMissing,
  validateVysetrenieTdDisperzacia: hrval.validateTDDisperzacia,
  validateVysetrenieXTdDisperzacia: hrval.validateXTDDisperzacia,
  validateKupelnaStarostlivost: hrval.validateKupelnaStarostlivost,
};

/**
 * Leaves `opts` out entirely when none are given, so an entry without options has no such key.
 */
const rule = (f: AnyValidator, opts?: PlanEntry["opts"]): PlanEntry => (opts ? { f, opts } : { f });

/**
 * This entry and those below are single objects shared by several plans. Changing one in place
 * would change each plan that contains it.
 */
const rc = rule(hrval.validateRc);
const time = rule(hrval.validateHrTime);
const kapitacia = rule(hrval.validateKapitacia);
const billTo = rule(hrval.validateBillTo);
const cisloPN = rule(hrval.validateCisloPN);
const hScore = rule(hrval.validateHScore);
const kupele = rule(hrval.validateKupelnaStarostlivost);
/**
 * The plan for `urgent` does not use this entry but makes one without options, so a new `maxSize`
 * here does not reach it.
 */
const length = rule(hrval.validateEZdravieLength, { maxSize: 85_554 });

const pl = rule(hrval.validatePL);
/** This drug is paid only when it is given with one of these procedures. */
const plWithProcedure = rule(hrval.validatePL, { validVV: { "00502": ["410", "421", "407"] } });

/**
 * The ten rules common to the plans below, with the sixth place left to the caller: general plans
 * pass `pl`, specialists pass `plWithProcedure`. A parameter keeps that rule in its position,
 * which matters because failures are told in plan order.
 */
const treatment = (drugsGiven: PlanEntry): PlanEntry[] => [
  rule(hrval.validateIsClosed),
  rule(hrval.validateVvEmpty),
  rule(hrval.validateVvSoc),
  rule(hrval.validateR),
  rule(hrval.validatePP),
  drugsGiven,
  rule(hrval.validateReceptRecommendation),
  rule(hrval.validatePomockaRecommendation),
  rule(hrval.validateOpakovanyRecept),
  rule(hrval.validateCorrectVdVdRelation),
];
const diagnoses = [rule(hrval.validateVdEmpty), rule(hrval.validateVdExtra)];

/**
 * Already part of `specialist`. `getValidationPlan` adds them to `usual` only for specialists
 * whose field has no plan, so they do not run twice.
 */
const ofSpecialists = [
  rule(hrval.validateOdMissing),
  rule(hrval.validateTDDisperzacia),
  rule(hrval.validateXTDDisperzacia),
];
/**
 * Eighteen entries: three at the start, ten of treatment, two for diagnoses and three of the
 * specialists. Surgery adds `length` and `kupele` and comes to twenty.
 */
const specialist = [rc, time, billTo, ...treatment(plWithProcedure), ...diagnoses, ...ofSpecialists];

/**
 * The fallback for fields without a plan. Unlike the plan for `vseobecny` it has neither
 * `kapitacia` nor `hScore`, and unlike `specialist` it uses `pl` without the procedure list.
 */
const usual = [rc, time, billTo, ...treatment(pl), ...diagnoses, length, cisloPN, kupele];

/** Of a visit; the failures are told in this order. */
const examinations: { readonly [specialisation: string]: readonly PlanEntry[] } = {
  [specializationCodes.vseobecny]: [
    rc,
    time,
    kapitacia,
    billTo,
    ...treatment(pl),
    ...diagnoses,
    length,
    cisloPN,
    hScore,
    kupele,
  ],
  [specializationCodes.detsky]: [rc, time, kapitacia, billTo, ...treatment(pl), ...diagnoses, length, kupele],
  [specializationCodes.chirurgia]: [...specialist, length, kupele],
  [specializationCodes.dermatoVenerologia]: specialist,
  [specializationCodes.gastroenterologia]: specialist,
  [specializationCodes.vnutorneLekarstvo]: specialist,
  [specializationCodes.klinickapsychologia]: specialist,
  [specializationCodes.urgent]: [
    rc,
    time,
    kapitacia,
    ...treatment(pl),
    rule(hrval.validatePD),
    rule(hrval.validateEZdravieLength),
  ],
};

/** Most fields have no plan of their own: their specialists go by the usual one, and by what holds for all of them. */
export function getValidationPlan(
  specialisation: string | undefined,
  hrType: string | undefined,
  isSpecialist = false,
): readonly PlanEntry[] {
  // Other kinds of record, and a missing kind, get an empty plan, so no rule is run for them.
  if (hrType !== hrTypes.examination) return [];
  // `isSpecialist` counts only when the field has no plan. Such a specialist gets the eighteen
  // usual entries followed by the three of the specialists, twenty-one in all; for `urgent` the
  // flag changes nothing. Plans other than the joined one are the shared arrays themselves, so
  // callers must not alter them.
  return examinations[specialisation ?? ""] ?? (isSpecialist ? [...usual, ...ofSpecialists] : usual);
}
