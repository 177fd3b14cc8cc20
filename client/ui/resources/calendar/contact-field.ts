import { selectNode } from "../../../../lib/qzeditors/caret.ts";
import type { DomElement } from "../../../../lib/qzeditors/dom.ts";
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

const textIn = (node: DomElement | undefined): string => htmlToText(node?.innerHTML).trim();

/** Who is to come: a patient with his id, or anybody's name. */
export class FieldContact extends FieldSearch {
  constructor() {
    super("contact", "kontakt", "", ["pacient"]);
    this.setSearchContext("appointment-contact").allowUserOverride().onNextLine().setMaxText(false);
  }

  /** Nobody has chosen who stands there: whoever writes there means somebody else. */
  private suggested: string | undefined;

  /** Whoever enters the field the first time looks for somebody else. */
  suggest(): void {
    this.setAutoOpen(OPEN_ALWAYS);
  }

  /** What is typed then takes the place of the name, wherever the mouse has put the caret. */
  private selectSuggested(): void {
    const { node, suggested } = this;
    if (node && suggested && textIn(node) === suggested) selectNode(node as unknown as Node, true);
  }

  override openEditor(node: DomElement, force?: boolean, payload?: unknown): void {
    this.node = node;
    if (this._autoOpen === OPEN_ALWAYS) this.suggested = textIn(node);
    this.selectSuggested();
    super.openEditor(node, force, payload);
  }

  /** The search goes on from what stands there. */
  override _openCustomEditor(): void {
    const isFirst = this._autoOpen === OPEN_ALWAYS;
    this.setAutoOpen(OPEN_IF_EMPTY);
    const text = isFirst ? "" : textIn(this.node);
    this.startFilter = text ? text + endCharacter : this._startFilter;
    super._openCustomEditor();
  }

  override searchSelect(item: SearchItem | null): void {
    super.searchSelect(item);
    if (this.isResultTypeValid(item)) this.suggested = undefined;
    this.selectSuggested();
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
