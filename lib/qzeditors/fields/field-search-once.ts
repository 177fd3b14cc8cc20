/*
 * Runs a search on behalf of an owner field and hands an accepted item, with the element the
 * search was asked from, to a callback instead of storing it.
 */
import type { DomElement } from "../dom.ts";
import type { Field } from "./field.ts";
import { FieldSearch, type SearchItem } from "./field-search.ts";

/** Opened on behalf of another field, whose value it leaves alone. */
export class FieldSearchOnce extends FieldSearch {
  readonly #use: (item: SearchItem, node: DomElement) => void;

  constructor(
    owner: Field,
    acceptResultTypes: string[],
    startFilter: string,
    use: (item: SearchItem, node: DomElement) => void,
  ) {
    super("", "", "", acceptResultTypes, startFilter);
    this.#use = use;
    this.ignoreCustomEditorWhenVisited(false).setEditor(owner.editor);
  }

  override searchSelect(item: SearchItem | null): void {
    const node = this._bindToRequest();
    if (!node) return;
    // Null or an item of another class fails the check, so only the focus returns.
    if (this.isResultTypeValid(item)) this.#use(item, node);
    else this.editor?.focusEditable(node, true);
  }
}
