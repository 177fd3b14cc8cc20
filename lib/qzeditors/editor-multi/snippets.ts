/** Small tasks of the snippet picker: something is found in the patient's records and written at the caret. */

import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { selectNode, setCaretAtEnd } from "../caret.ts";
import { FieldSearchOnce } from "../fields/field-search-once.ts";
import type { FieldCommand, SearchItem } from "../fields/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { sectionAt } from "./record-dom.ts";

/**
 * Both snippets below only open a search at the current field; the writing is done later, in the
 * callback that receives the chosen result.
 */
export type Snippet = (editor: EditorMultiCtl) => void;

/** What a found record or section carries. */
interface FoundProps {
  dekurz?: DekurzJSON;
  section?: SectionEntry;
  /**
   * Passed on to the host's helper as it came, never looked into here.
   */
  storeKey?: unknown;
}

/**
 * The slim payload's props win over the item's own. With neither, the empty object lets callers
 * destructure and get undefined instead of throwing. The cast checks nothing, so each caller tests
 * the parts it needs.
 */
const propsOf = (item: SearchItem) => (item.payloadSlim?.props ?? item.props ?? {}) as FoundProps;

function insertRecord(editor: EditorMultiCtl): void {
  const field = editor.getCurrentField();
  const element = field?.node as HTMLElement | undefined;
  if (!field || !element) return;
  const search = new FieldSearchOnce(field, ["zz_session"], "@zz t=d ", (item, node) => {
    const { dekurz } = propsOf(item);
    // Looked up from the node that the search hands back, at the moment of choosing, not from the
    // field as it was on opening.
    const section = sectionAt(node as HTMLElement);
    // A result that carries no record writes nothing; the caret just goes back to the node.
    if (dekurz) editor.insertRecord(dekurz, section);
    else editor.focusEditable(node as HTMLElement, true);
  });
  search.openEditor(element, true);
}

/** Also takes the bulk action of the search, with all results that it shows. */
class LabResultsSearch extends FieldSearchOnce {
  override executeAction(command: FieldCommand): void {
    // The request is bound for this one action only. Without a node to write to, the command falls
    // through to the base class like any other.
    const node = command.action === "insert_as_text" ? this._bindToRequest() : undefined;
    if (node)
      insertLabResults(this.editor as EditorMultiCtl, command["items"] as SearchItem[], node as HTMLElement);
    else super.executeAction(command);
  }
}

function searchLabResults(editor: EditorMultiCtl): void {
  const field = editor.getCurrentField();
  const element = field?.node as HTMLElement | undefined;
  if (!field || !element) return;
  const filter = `@zz t=s s=${editor.sectionCodeToShortcut("b-lv")} `;
  new LabResultsSearch(field, ["zz_section"], filter, (item, node) =>
    insertLabResults(editor, [item], node as HTMLElement),
  )
    .setSearchContext("labvys-as-text")
    .openEditor(element, true);
}

function insertLabResults(editor: EditorMultiCtl, items: SearchItem[], element: HTMLElement): void {
  // Results of other section types are dropped before they are counted below.
  const found = items.map(propsOf).filter(({ section }) => section?.props?.type === "b-lv");
  // Related results are asked for only when exactly one section is left: three results with one
  // "b-lv" among them give true, two "b-lv" give false.
  const withRelated = found.length === 1;
  const findLvs = editor.getAppData("editorHelpers")()?.findLvsForBlv as
    | ((
        section: SectionEntry,
        dekurz: DekurzJSON,
        key: unknown,
        related: boolean,
        withBlock: boolean,
      ) => SectionEntry[])
    | undefined;
  // A result without its section or record adds nothing, and without the host's helper the list
  // stays empty.
  const sections = found.flatMap(({ section, dekurz, storeKey }) =>
    section && dekurz && findLvs ? findLvs(section, dekurz, storeKey, withRelated, true) : [],
  );
  const ofType = (type: string) => sections.filter(({ props }) => props.type === type);
  const text = editor.host.dekurzToText({ "b-lv": ofType("b-lv"), lv: ofType("lv") } as DekurzJSON);
  // Comes before the check for text, so the caret returns to the field even when there is nothing
  // to write.
  editor.focusEditable(element, true);
  if (!text) return;
  // An empty field still holds a line break, below which they would stand.
  if (element.textContent?.trim()) setCaretAtEnd(element);
  else selectNode(element, true);
  editor.clipboard.pastePlain(text, true);
}

export const snippets: { [text: string]: Snippet } = {
  "obsah existujuceho dekurzu": insertRecord,
  "laboratorne vysledky ako text": searchLabResults,
};
