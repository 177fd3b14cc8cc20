import {
  type FieldCommand,
  type FieldInput,
  FieldSearch,
  type FormattedValue,
} from "../../../../lib/qzeditors/fields/index.ts";
import { htmlToText, textToValue } from "../../../../shared/html-text.ts";
import { endCharacter } from "../../reducers/search.ts";

/** Who is to come: a patient with his id, or anybody's name. */
export class FieldContact extends FieldSearch {
  constructor() {
    super("contact", "kontakt", "", ["pacient"]);
    this.setSearchContext("appointment-contact").allowUserOverride().onNextLine().setMaxText(false);
  }

  /** The search goes on from what stands there. */
  override _openCustomEditor(): void {
    const text = htmlToText(this.node?.innerHTML).trim();
    this.startFilter = text ? text + endCharacter : this._startFilter;
    super._openCustomEditor();
  }

  override executeAction(command: FieldCommand): void {
    if (command.action === "set_contact") this.setValue(textToValue(command["contact"]));
    else super.executeAction(command);
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value !== "object" || value === null) return { value: String(value ?? "") };
    const { forPatient, classId, itemId, ids, props } = value as FormattedValue & {
      forPatient?: { id: string | null; patient?: string | null };
      classId?: string;
    };
    if (forPatient) {
      return { value: textToValue(forPatient.patient), ...(forPatient.id && { ids: { id: forPatient.id } }) };
    }
    if (classId !== "pacient") return value;
    const name = [props?.["lastName"], props?.["firstName"]].filter(Boolean).join(" ");
    return { value: textToValue(name), ids: { id: ids?.["id"] ?? itemId ?? null } };
  }
}
