/*
 * Defines the section of basic body measurements, with the body mass index computed from height
 * and weight. Two field classes adapt numeric input to blood pressure: one refuses what looks like
 * arithmetic, the other splits a typed pair, keeps the upper value and writes the lower one into
 * the field "diast". Height and head circumference start from an earlier measurement in the
 * patient's summary, except for one specialization.
 */
import { specializationCodes } from "../../../../shared/cs.ts";
import { specializationsOf } from "../../../../shared/odbornost.ts";
import { splitUnit } from "../../arithmetic.ts";
import type { SectionData } from "../../data/index.ts";
import { type DomElement, findFieldElement } from "../../dom.ts";
import {
  CENTIMETRES,
  type Field,
  type FieldInput,
  FieldN,
  FieldR,
  KILOGRAMS,
  type Units,
} from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { identityInfo } from "../app-data.ts";
import { hasText, shownNumber } from "../rules.ts";

const PRESSURE: Units = { mmhg: 1 };
const RATE: Units = { "/min": 1 };

/** The last measurement that the patient's summary knows. Children grow: their doctors measure anew. */
function measuredBefore(field: Field) {
  if (specializationsOf(identityInfo(field)).includes(specializationCodes.detsky)) return undefined;
  const measurements: { data?: { [name: string]: unknown } }[] | undefined =
    field.getAppData("currentPatientSummary")()?.zfp;
  // Skips measurements that lack this field or hold an empty text or 0 in it; the first one left
  // in the order of the list is taken.
  return measurements?.map(({ data }) => data?.[field.name]).find(Boolean) as string | number | undefined;
}

/**
 * With 180 cm and 81 kg the result is 81 / 1.8², which is 25. A height that reads as 0 gives ""
 * instead of a division by zero.
 */
function bodyMassIndex(data: SectionData): number | "" | undefined {
  if (!hasText("height")(data) || !hasText("weight")(data)) return undefined;
  const metres = shownNumber(data, "height") / 100;
  return metres ? shownNumber(data, "weight") / metres ** 2 : "";
}

class FieldPressure extends FieldN {
  /**
   * Nobody divides or subtracts pressures, nor has one of thousands: "130/85/72", "130-85", "160 100", and "130/85" typed
   * into the one that stands there.
   */
  override _canRead(typed: string): boolean {
    // The first alternative finds numbers joined by "-", "*" or "/", the second two digits with
    // only whitespace between them. So "130/85" and "1 300" are refused here, while "130" is left
    // to the parent class.
    const isOther = /^[\d\s.,]+(?:[-*/][\d\s.,]+)+$|\d\s+\d/.test(splitUnit(typed).expression);
    return !isOther && super._canRead(typed);
  }
}

/**
 * Takes two numbers of two or three digits and one closing dot or comma. "130/85" gives 130 and
 * 85; "130/85/72" does not match, because the pattern covers the whole text.
 */
const PRESSURES = /^(\d{2,3})(?:\s*\/\s*|\s+(?:na\s+)?)(\d{2,3})[.,]?$/i;

/** "130/85" or "130 85" is how a pressure is written, "130 na 85" how it is said; the lower value goes to its own field. */
class FieldUpperPressure extends FieldPressure {
  override _canRead(typed: string): boolean {
    const { expression, unit } = splitUnit(typed);
    const [, upper] = PRESSURES.exec(expression) ?? [];
    // The parent class refuses every pair, so only the upper number and the unit are passed on:
    // "130/85" is checked as "130".
    return super._canRead(upper ? `${upper} ${unit}` : typed);
  }

  /**
   * Gives nothing unless the text is a pair and the section around this field also holds the
   * element of "diast". Both callers then behave as for a single number.
   */
  #bothIn(text: string): { upper: number; lower: number; lowerNode: DomElement } | undefined {
    const [, upper, lower] = PRESSURES.exec(splitUnit(this._committedText(text)).expression) ?? [];
    const { node, editor } = this;
    const section = node && editor?.getParentSection(node);
    const lowerNode = section && findFieldElement(section, "diast");
    return upper && lower && lowerNode
      ? { upper: Number(upper), lower: Number(lower), lowerNode }
      : undefined;
  }

  override evalExpr(text: string): FieldInput {
    const both = this.#bothIn(text);
    if (!both) return super.evalExpr(text);
    // Kept and set again below, so that this field is bound to its own element whatever the write
    // to the other field did.
    const { node } = this;
    const field: Field = this.parent!.byName("diast");
    // byName() may have looked in the editor's current section; the element found from this
    // field's own section takes precedence.
    field.node = both.lowerNode;
    field.setValue(both.lower);
    this.node = node;
    return both.upper;
  }

  /** The pulse is written next. In the lower pressure it would replace what was just written there. */
  override handleHotkey(key: string, action: string | undefined, event: Event): boolean {
    // The pair has to be read before the parent class handles the key, as evaluation leaves only
    // the upper value of it.
    const { node, editor } = this;
    const lowerNode = node && this.#bothIn(node.innerHTML)?.lowerNode;
    const kbd = editor?.getKbd() ?? {};
    if (super.handleHotkey(key, action, event)) return true;
    if (!lowerNode || ![kbd["next"], kbd["newLine"]].includes(key)) return false;
    event.preventDefault();
    editor!.moveToNextEditable(lowerNode);
    return true;
  }
}

export const zfp = () =>
  new Section("zfp", "Základné fyzikálne parametre", "", [
    new FieldUpperPressure("sys", "tlak sys. (mmHg)").measuredIn(PRESSURE),
    new FieldPressure("diast", "tlak diast. (mmHg)").measuredIn(PRESSURE),
    new FieldN("pulse", "pulz").measuredIn(RATE),
    new FieldN("sf", "SF (/min)", "srdcová frekvencia").measuredIn(RATE).minor(),
    new FieldN("df", "DF (/min)", "dychová frekvencia").measuredIn(RATE).minor(),
    // Babies are dosed by their weight, and their growth is judged by half centimetres.
    new FieldN("weight", "hmotnosť (kg)").decimals(3).measuredIn(KILOGRAMS).onNextLine(),
    new FieldN("height", "výška (cm)").decimals(1).measuredIn(CENTIMETRES).setDefault(measuredBefore),
    new FieldR("bmi", "BMI").setLock().setCalc(["height", "weight"], bodyMassIndex),
    new FieldN("oh", "Obvod pásu (cm)").measuredIn(CENTIMETRES).minor(),
    new FieldN("op", "Obvod hlavy (cm)")
      .decimals(1)
      .measuredIn(CENTIMETRES)
      .setDefault(measuredBefore)
      .minor(),
    new FieldN("o2", "sat. O2 (%)").measuredIn({ "%": 1 }).minor(),
    new FieldR("temp", "teplota (°C)").measuredIn({ "°c": 1, c: 1, "°": 1 }).minor(),
  ])
    .once()
    .useLastValue();
