import { type FieldHelper, HrHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import type { DekurzJSON, Scalar } from "../../../shared/types/record.ts";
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
}

export async function savedSettings({ _getConfigurator }: PrintSearchItem): Promise<SavedSettings> {
  return new SavedSettings((await _getConfigurator?.().getConfigJson())?.value ?? null);
}

/** As it was typed. */
export const getNoCopies = (settings: SavedSettings): string | undefined => settings.shown("copies");

export const copiesCount = (settings: SavedSettings): number =>
  Math.max(1, Number(getNoCopies(settings)) || 1);
