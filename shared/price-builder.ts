import { expressions } from "./expression.ts";
import {
  type ContextDefaults,
  contextSection,
  getContext,
  getHistorySections,
  type PatientContext,
  sharedRuleTransforms,
} from "./patient-context.ts";
import { asNumber, asText } from "./scalar.ts";
import type { Hr, Patient, SectionEntry } from "./types/record.ts";

export interface PriceRule {
  label: string;
  if: string;
  value: number | string;
  calc: string;
}

export interface CheckRule {
  label: string;
  if: string;
  check: string;
}

/** An insurer's price list, as it is published. */
export interface PriceRules {
  params?: { [name: string]: { value: unknown } };
  /** Capitation. */
  pacient?: PriceRule[];
  vykon?: PriceRule[];
  /** Recommendations that a record should satisfy. */
  kontrola?: CheckRule[];
  liekByCode?: { [code: string]: { price?: number | string; [key: string]: unknown } };
}

export interface PriceResult {
  label: string | null;
  if: string | null;
  /** What the rule's formula gives; false when the formula is wrong. */
  value: unknown;
  /** False when no rule holds. */
  _valid?: false;
}

/**
 * The price lists ask "is nothing wrong", so here an empty result is true and a filled list false. Numbers count as
 * empty.
 */
async function holds(expression: string, context: object): Promise<boolean> {
  const result = await expressions.evaluateOrFalse(expression, context);
  if (typeof result === "boolean") return result;
  if (typeof result === "string") return result === "";
  return typeof result !== "object" || result === null || Object.keys(result).length === 0;
}

async function some(list: unknown[] | null | undefined, expression: string): Promise<boolean | undefined> {
  if (!list) return undefined;
  for (const item of list) if (await holds(expression, item as object)) return true;
  return false;
}

async function filter(
  list: unknown[] | null | undefined,
  expression: string,
): Promise<unknown[] | undefined> {
  if (!list) return undefined;
  const passed: unknown[] = [];
  for (const item of list)
    if (await expressions.evaluateOrFalse(expression, item as object)) passed.push(item);
  return passed;
}

/** A formula has no result when a parameter is missing in the list, or was set to what is no number. */
const hasResult = (value: unknown, { calc }: PriceRule): boolean =>
  !Number.isNaN(value) && (value !== undefined || !asText(calc).trim());

function registerTransforms(): void {
  sharedRuleTransforms(expressions);
  expressions.addTransforms({
    historia: async ({ hrs, hr }: PatientContext, codes: string | string[]) =>
      getHistorySections(hrs, hr, codes).map((found) => contextSection(hrs, found.hr, found.s)),
    posledne: async (list?: unknown[]) => list?.[0],
    ma: some,
    filter,
  });
}

/**
 * Evaluates the price list of one insurer for one doctor. It changes the list's parameters and rules in place, so
 * every builder needs data of its own.
 */
export class PriceBuilder {
  readonly data: PriceRules;
  readonly pzsConfig: unknown;
  #defaults: ContextDefaults = {};

  constructor(data: PriceRules, pzsConfig?: unknown) {
    this.data = data;
    this.pzsConfig = pzsConfig;
    registerTransforms();
    this.init();
  }

  init(): void {
    const params = Object.entries(this.data.params ?? {});
    this.#defaults = Object.fromEntries(params.map(([name, { value }]) => [name, value]));
  }

  /** Sets the values that a practice has agreed with its insurer over those of the price list. */
  replaceParams(params?: { [name: string]: unknown } | null): void {
    if (!params) return;
    this.data.params ??= {};
    for (const [name, value] of Object.entries(params)) {
      this.data.params[name] = { ...this.data.params[name], value };
    }
    this.init();
  }

  liekByCode(code: string | number | null | undefined): { price?: number | string } | undefined {
    const drugs = this.data.liekByCode ?? {};
    const key = asText(code).toLowerCase();
    return key && Object.hasOwn(drugs, key) ? drugs[key] : undefined;
  }

  cenaZaPacienta(period: unknown, patient: Patient, kapitacia?: unknown): Promise<PriceResult> {
    return this.#price(this.data.pacient, () =>
      getContext(period, null, patient, kapitacia, null, null, null, this.#defaults),
    );
  }

  cenaZaVykon(
    period: unknown,
    patient: Patient,
    kapitacia: unknown,
    hrs: readonly Hr[],
    hr: Hr,
    section: SectionEntry,
  ): Promise<PriceResult> {
    // A service rule without a condition holds for every service; a capitation rule without one for nobody.
    for (const rule of this.data.vykon ?? []) rule.if ||= "1";
    return this.#price(this.data.vykon, () =>
      getContext(period, null, patient, kapitacia, hrs, hr, section, this.#defaults),
    );
  }

  /** The labels of the recommendations that the record does not satisfy yet. */
  async odporucaniaPreDekurz(
    period: unknown,
    patient: Patient,
    kapitacia: unknown,
    hrs: readonly Hr[],
    hr: Hr,
  ): Promise<string[]> {
    const context = getContext(period, null, patient, kapitacia, hrs, hr, null, this.#defaults);
    const unmet: string[] = [];
    for (const rule of this.data.kontrola ?? []) {
      if ((await expressions.evaluateOrFalse(rule.if, context)) && !(await holds(rule.check, context)))
        unmet.push(rule.label);
    }
    return unmet;
  }

  async #price(rules: PriceRule[] = [], buildContext: () => object): Promise<PriceResult> {
    try {
      const context = buildContext();
      for (const rule of rules) {
        if (!(await expressions.evaluateOrFalse(rule.if, context))) continue;
        Object.assign(context, { cena: asNumber(rule.value) });
        const value = await expressions.evaluateOrFalse(rule.calc, context);
        return { label: rule.label, if: rule.if, value: hasResult(value, rule) && value };
      }
    } catch (error) {
      console.error("price could not be worked out", error);
    }
    return { label: null, if: null, value: 0, _valid: false };
  }
}
