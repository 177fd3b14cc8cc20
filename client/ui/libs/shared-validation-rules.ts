import { analyzePatientCode } from "../../../shared/clever-utils.ts";

/** What a failed rule says when its form has no words of its own. */
export const errorMessages = {
  required: "Údaj musí byť vyplnený",
  email: "Email nemá požadovaný formát",
  isInt: "Údaj musí byť číslo.",
  isDate: "Údaj musí byť dátum.",
  isReal: "Údaj musí byť reálne číslo.",
  normalTextLimited: "Údaj musí byť krátky text.",
  isPatientCode: "Nesprávny formát.",
  limitedLength: "Nesprávna dĺžka.",
} as const;

type Test = (value: unknown) => boolean;

const isMissing = (value: unknown): boolean => value === null || value === undefined;
const lengthOf = (value: unknown): number => String(value).length;
const matches =
  (pattern: RegExp): Test =>
  (value) =>
    isMissing(value) || pattern.test(String(value));

/** The rules by name, each made with its arguments. Apart from `required` and `isDate` they accept a missing value. */
export const validationRules = {
  required: (): Test => (value) => !isMissing(value) && String(value).trim() !== "",
  email: (): Test => matches(/^$|^[^\s@]+@[^\s@]+\.[^\s@]+$/),
  isInt: (): Test => matches(/^\d*$/),
  isReal: (): Test => matches(/^-?\d*(,\d{1,3})?$/),
  isDate: (): Test => (value) => value instanceof Date && !Number.isNaN(value.getTime()),
  normalTextLimited:
    (max: number): Test =>
    (value) =>
      isMissing(value) || lengthOf(value) <= max,
  limitedLength:
    (min?: number | null, max?: number | null): Test =>
    (value) =>
      isMissing(value) ||
      (lengthOf(value) >= (min ?? 0) && lengthOf(value) <= (max ?? Number.POSITIVE_INFINITY)),
  isPatientCode: (): Test => (value) => isMissing(value) || !analyzePatientCode(String(value)).error,
  onlyLetters:
    (max: number): Test =>
    (value) =>
      isMissing(value) || !String(value).trim() || (/^\w+$/.test(String(value)) && lengthOf(value) <= max),
  isAlphanumericOrMinus: (): Test => matches(/^[A-Z\d-]*$/),
};

export interface Rule {
  test: Test;
  message: string;
}

/** A later rule of a field is asked only when the earlier ones hold. */
export type FormRules<F> = { readonly [field in keyof F]?: readonly Rule[] };

export function rule<N extends keyof typeof validationRules>(
  name: N,
  message?: string,
  ...args: Parameters<(typeof validationRules)[N]>
): Rule {
  const make = validationRules[name] as (...args: unknown[]) => Test;
  const messages: { readonly [name: string]: string } = errorMessages;
  return { test: make(...args), message: message ?? messages[name] ?? "" };
}

/** The message of each field that fails. */
export function validate<F extends object>(values: F, rules: FormRules<F>): { [field in keyof F]?: string } {
  const errors: { [field in keyof F]?: string } = {};
  for (const field of Object.keys(rules) as (keyof F)[]) {
    const failed = rules[field]?.find(({ test }) => !test(values[field]));
    if (failed) errors[field] = failed.message;
  }
  return errors;
}
