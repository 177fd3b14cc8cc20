import { textToValue } from "../../../shared/html-text.ts";
import { parseValue } from "../data/read.ts";
import { type DrugDefaults, liekToERecept } from "../erecept-ciselniky.ts";
import { parse } from "../gen/parse-schedule.ts";
import {
  forDaysToString,
  type MedicationScheduleData,
  readVariableDosage,
  scheduleToText,
  typeToString,
} from "../gen/schedule-to-text.ts";
import type { Title } from "../title.ts";
import { OPEN_ON_HOTKEY } from "./constants.ts";
import type { Field, FieldInput, FormattedValue } from "./field.ts";
import { FieldModalDialog } from "./field-modal-dialog.ts";
import { typedText } from "./typed-text.ts";

const NO_CODE = { id: null, t: null };

const ABOUT_REFUSED_TEXT = "Text ostáva voľný; štruktúrované dávkovanie píšte v celých číslach, napr. 1-0-1.";

/** How a drug is taken: typed in the dosage language or put together in the wizard, stored as a structure. */
export class FieldMedicationSchedule extends FieldModalDialog {
  static override _our = "FieldMedicationSchedule";

  static typeToString = typeToString;
  static forDaysToString = forDaysToString;

  /** The dosage text of a structure, or of a value that holds one as its properties. */
  static dataToString(data: MedicationScheduleData | FormattedValue): string {
    return scheduleToText(("props" in data && data.props) || (data as MedicationScheduleData));
  }

  constructor(name: string, title: string | Title<Field> = "", help = "", type = "text") {
    super(name, title, help, type);
    this.useWizard("MedicationSchedule").setAutoOpen(OPEN_ON_HOTKEY);
  }

  /** Dictation ends each sentence: "1-0-1." */
  override _committedText(html: string): string {
    return typedText(html).replace(/(?<=\d)\.$/, "");
  }

  /** The defaults of the drug in the same section, wherever the definition was bound before. */
  #drugDefaults(): DrugDefaults | undefined {
    const section = this.node && this.editor?.getParentSection(this.node);
    const drug = section && parseValue(section.innerHTML, false)["id"];
    return drug && liekToERecept(drug);
  }

  #readTypedDosage(text: string): MedicationScheduleData {
    const variable = readVariableDosage(text);
    if (variable) return variable;
    const { forma1, ...parsed } = {
      forma1: null,
      unit: null,
      period: null,
      way: null,
      ...parse(text, { strict: true }),
    };
    const drug = this.#drugDefaults();
    const codeOf = (code: DrugDefaults["unit"]) => (code ? { id: code.code, t: code.t } : NO_CODE);
    return {
      ...parsed,
      ...(forma1 && { form: forma1 }),
      unit: parsed.unit ?? codeOf(drug?.unit),
      period: parsed.period ?? codeOf(drug?.period),
      way: parsed.way ?? codeOf(drug?.sposobPodania),
    };
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value === "object" && value !== null) {
      const text = FieldMedicationSchedule.dataToString(value);
      // The wizard answers with the structure alone.
      const props = value.props ?? ("type" in value ? value : {});
      return { value: text ? textToValue(text) : (value.value ?? ""), props };
    }
    const html = String(value ?? "");
    try {
      const data = this.#readTypedDosage(this._committedText(html));
      return { value: textToValue(scheduleToText(data)), props: { ...data } };
    } catch (error) {
      this.setError(`Chyba zápisu dávkovania. (${String(error).replaceAll('"', "'")})`);
      return { value: html };
    }
  }

  override _explainError(error: string): string {
    return `${error} ${ABOUT_REFUSED_TEXT}`;
  }

  /** A dosage that is refused stays as typed, so that its error is told. */
  override _evalExpr(text: string): FormattedValue | false {
    const result = super._evalExpr(text);
    return result && "props" in result ? result : false;
  }
}
