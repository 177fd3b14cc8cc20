import { selectNode } from "../../../../lib/qzeditors/caret.ts";
import {
  type FieldCommand,
  type FieldInput,
  FieldSearch,
  type FormattedValue,
  OPEN_ALWAYS,
  OPEN_IF_EMPTY,
  type SearchItem,
} from "../../../../lib/qzeditors/fields/index.ts";
import { htmlToText, textToValue } from "../../../../shared/html-text.ts";
import { endCharacter } from "../../reducers/search.ts";

/** Who is to come: a patient with his id, or anybody's name. */
export class FieldContact extends FieldSearch {
  constructor() {
    super("contact", "kontakt", "", ["pacient"]);
    this.setSearchContext("appointment-contact").allowUserOverride().onNextLine().setMaxText(false);
  }

  /** Nobody has chosen who stands there. */
  private isSuggested = false;

  /** Whoever enters the field the first time looks for somebody else. */
  suggest(): void {
    this.isSuggested = true;
    this.setAutoOpen(OPEN_ALWAYS);
  }

  /** The search goes on from what stands there. */
  override _openCustomEditor(): void {
    const isFirst = this._autoOpen === OPEN_ALWAYS;
    this.setAutoOpen(OPEN_IF_EMPTY);
    const text = isFirst ? "" : htmlToText(this.node?.innerHTML).trim();
    this.startFilter = text ? text + endCharacter : this._startFilter;
    super._openCustomEditor();
  }

  /** Who was not found may be typed here, in place of the suggested one. */
  override searchSelect(item: SearchItem | null): void {
    super.searchSelect(item);
    const isLeft = this.isSuggested && !this.isResultTypeValid(item);
    this.isSuggested = false;
    if (isLeft && this.node) selectNode(this.node as unknown as Node, true);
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
