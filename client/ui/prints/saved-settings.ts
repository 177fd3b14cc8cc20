import { dateEval } from "../../../lib/qzeditors/date-eval.ts";
import { type FieldHelper, HrHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { isOn } from "../../../shared/scalar.ts";
import { type DateValue, toDate } from "../../../shared/time-helper.ts";
import type { DekurzJSON, Scalar } from "../../../shared/types/record.ts";
import { UiError } from "../libs/ui-error.ts";
import type { PrintSearchItem } from "./definition.ts";

/** What the user set for a print, read by data steps. A field that was never saved gives the fallback. */
export class SavedSettings {
  private readonly reader: HrHelper;

  constructor(value: DekurzJSON | null) {
    this.reader = new HrHelper({ data: value });
  }

  private field(name: string, code: string): FieldHelper | false | undefined {
    const section = this.reader.getNth(this.reader.getSectionsByType(code), 0);
    return section ? section.getField(name) : undefined;
  }

  /** The text that stands in the form: "x" of a crossed field, "áno", a number as it was typed. */
  shown<Fallback = undefined>(name: string, fallback?: Fallback, code = "print"): string | Fallback {
    const field = this.field(name, code);
    return field ? htmlToText(field.getValue()) : (fallback as Fallback);
  }

  /** What the text stands for: 1 or nothing of a crossed field, 1 or 0, the id of a list's entry, the date. */
  chosen<Fallback = undefined>(name: string, fallback?: Fallback, code = "print"): Scalar | Fallback {
    const field = this.field(name, code);
    return field ? (field.getProperty("value") ?? null) : (fallback as Fallback);
  }

  /** A moment of the form. An expression such as "=dnes" counts from now, not from the day when it was saved. */
  date(name: string, code: string): Date | undefined {
    const field = this.field(name, code);
    const expression = /^=(.+)$/.exec(String(field ? (field.data.props?.expr ?? "") : ""))?.[1];
    const date = expression
      ? dateEval(expression)
      : toDate(this.chosen(name, null, code) as DateValue | null);
    if (date && !Number.isNaN(date.getTime())) return date;
    const typed = this.shown(name, "", code).trim();
    if (typed) throw new UiError(`"${typed}" nie je dátum.`);
    return undefined;
  }

  /** Of what was found by a search; empty for a typed text. */
  id(name: string, code: string, kind = "id"): string {
    const field = this.field(name, code);
    return field ? String(field.getId(kind)) : "";
  }

  /** The names of a section's switches that are on; nothing when the section was never saved. */
  switchedOn(code: string): string[] | undefined {
    const section = this.reader.getNth(this.reader.getSectionsByType(code), 0);
    if (!section) return undefined;
    return Object.keys(section.data.value).filter((name) => isOn(this.chosen(name, 0, code)));
  }
}

export async function savedSettings({ _getConfigurator }: PrintSearchItem): Promise<SavedSettings> {
  return new SavedSettings((await _getConfigurator?.().getConfigJson())?.value ?? null);
}

/** As it was typed. */
export const getNoCopies = (settings: SavedSettings): string | undefined => settings.shown("copies");

export const copiesCount = (settings: SavedSettings): number =>
  Math.max(1, Number(getNoCopies(settings)) || 1);
