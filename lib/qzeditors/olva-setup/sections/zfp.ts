import { specializationCodes } from "../../../../shared/cs.ts";
import { specializationsOf } from "../../../../shared/odbornost.ts";
import { splitUnit } from "../../arithmetic.ts";
import type { SectionData } from "../../data/index.ts";
import { findFieldElement } from "../../dom.ts";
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
  return measurements?.map(({ data }) => data?.[field.name]).find(Boolean) as string | number | undefined;
}

function bodyMassIndex(data: SectionData): number | "" | undefined {
  if (!hasText("height")(data) || !hasText("weight")(data)) return undefined;
  const metres = shownNumber(data, "height") / 100;
  return metres ? shownNumber(data, "weight") / metres ** 2 : "";
}

const PRESSURES = /^(\d{2,3})\s*\/\s*(\d{2,3})$/;

/** "130/85" is how a pressure is written; the lower value goes to its own field. */
class FieldUpperPressure extends FieldN {
  /** Typed into the pressure that stands there, "130/85" becomes "1130/8530": a calculation would make it 0. */
  override _canRead(typed: string): boolean {
    const { expression } = splitUnit(typed);
    const isCalculation = !/^\d+\s*\/\s*\d+$/.test(expression);
    return (isCalculation || PRESSURES.test(expression)) && super._canRead(typed);
  }

  override evalExpr(text: string): FieldInput {
    const [, upper, lower] = PRESSURES.exec(splitUnit(this._committedText(text)).expression) ?? [];
    const { node, editor } = this;
    const section = node && editor?.getParentSection(node);
    const other = section && findFieldElement(section, "diast");
    if (!upper || !lower || !other) return super.evalExpr(text);
    const field: Field = this.parent!.byName("diast");
    field.node = other;
    field.setValue(Number(lower));
    this.node = node;
    return Number(upper);
  }

  /** Whoever has written both goes on with the pulse: it must not take the place of the lower one. */
  override handleHotkey(key: string, action: string | undefined, event: Event): boolean {
    const { node, editor } = this;
    const section = node && editor?.getParentSection(node);
    const other = section && findFieldElement(section, "diast");
    const before = other?.textContent;
    const isHandled = super.handleHotkey(key, action, event);
    const pulse = section && findFieldElement(section, "pulse");
    const isBack = key === editor?.getKbd()["previous"];
    if (isHandled || isBack || !pulse || other?.textContent === before) return isHandled;
    event.preventDefault();
    editor!.focusEditable(pulse);
    return true;
  }
}

export const zfp = () =>
  new Section("zfp", "Základné fyzikálne parametre", "", [
    new FieldUpperPressure("sys", "tlak sys. (mmHg)").measuredIn(PRESSURE),
    new FieldN("diast", "tlak diast. (mmHg)").measuredIn(PRESSURE),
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
