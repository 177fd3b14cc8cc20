/** What the record editor needs to know of the patient and of the code lists, and can't find out by itself. */
import {
  JSONSectionToHtml,
  type PayloadSlim,
  payloadToProps,
  sectionEntries,
} from "../../../lib/qzeditors/data/index.ts";
import {
  type BlockValue,
  findParentBlv,
  findLvsForBlv as findValuesOfBlock,
} from "../../../lib/qzeditors/data/lab-blocks.ts";
import type { EditorTemplate } from "../../../lib/qzeditors/editor-interface.ts";
import type { EditorMultiCtl } from "../../../lib/qzeditors/editor-multi/index.ts";
import {
  FieldSearch,
  FieldSearchHistory,
  FieldSearchLekar,
  type SearchItem,
} from "../../../lib/qzeditors/fields/index.ts";
import { getOlvaSections, getOlvaSectionsForTemplates } from "../../../lib/qzeditors/olva-setup/index.ts";
import { parseSequenceParts } from "../../../shared/clever-sequence.ts";
import { parseEzId } from "../../../shared/hr-helper.ts";
import { hasText } from "../../../shared/summary/records.ts";
import type { DekurzJSON, SectionEntry, StoredField } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import { selCurrentPatientSessionId, selCurrentPatientValidSessions } from "../reducers/patient.ts";
import { fetchCodeSystemItems } from "../sagas/apis/hx-codesystem.ts";

const unknownItem = "Sekcia odkazuje na neplatný záznam v číselníku";

// Code-list values of older sections

function itemIdOf(definition: FieldSearch, sectionCode: string, { value, props = {} }: StoredField): string {
  const { id, idClassid, idPzs, idEzid } = props;
  const isDispensed = definition.name === "id" && ["pp", "pp-zp"].includes(sectionCode);
  let itemId: unknown = id;
  if (definition instanceof FieldSearchLekar) itemId = id && idPzs ? `${id}/${idPzs}` : id;
  else if (idClassid === "pomocka" || isDispensed) itemId = parseEzId(idEzid as string | undefined, false);
  return String(itemId || /^\[(.*?)\]/.exec(value.trim())?.[1] || "");
}

interface Reference {
  definition: FieldSearch;
  field: StoredField;
  lists: readonly string[];
  itemId: string;
}

function referencesOf(section: SectionEntry, catalogue: ReturnType<typeof getOlvaSections>): Reference[] {
  const kind = catalogue.find(({ code }) => code === section.props?.type);
  return Object.entries(section.value ?? {}).flatMap(([name, field]) => {
    const definition = kind?.fields.find((candidate) => candidate.name === name);
    const isReference = definition instanceof FieldSearch && !(definition instanceof FieldSearchHistory);
    if (!isReference || !field.value) return [];
    const list = field.props?.["idClassid"];
    const lists = list ? [String(list)] : definition.acceptResultTypes;
    return [{ definition, field, lists, itemId: itemIdOf(definition, section.props.type, field) }];
  });
}

const markUnknown = (field: StoredField): void => {
  field.props = { ...field.props, error: unknownItem };
};

function takeOver({ definition, field, lists, itemId }: Reference, found: { [list: string]: object }): void {
  const list = lists.find((name) => Object.hasOwn(found[name] ?? {}, itemId));
  if (list === undefined) {
    markUnknown(field);
    return;
  }
  const item = (found[list] as { [id: string]: SearchItem })[itemId]!;
  field.value = definition._formatValue(item).value || field.value;
  const { error: _, ...props } = field.props ?? {};
  field.props = { idClassid: list, ...props, ...payloadToProps((item.payloadSlim ?? {}) as PayloadSlim) };
}

/**
 * Looks up the code-list values of stored sections again, all with one request. The list that was given gets copies:
 * its sections may be those of a record in the store.
 */
export async function patchHistorySections(sections: SectionEntry[]): Promise<SectionEntry[]> {
  sections.splice(0, sections.length, ...structuredClone(sections));
  const catalogue = getOlvaSections();
  const references = sections.flatMap((section) => referencesOf(section, catalogue));
  const known = references.filter(({ itemId }) => itemId);
  const asked = known.flatMap(({ lists, itemId }) => lists.map((list) => `${list}/${itemId}`));
  const found = asked.length ? await fetchCodeSystemItems([...new Set(asked)]) : {};
  for (const reference of known) takeOver(reference, found);
  for (const { field, itemId } of references) if (!itemId) markUnknown(field);
  return sections;
}

// Templates

/** The template as markup for this editor; its language is expanded later. */
export async function templateToHtml(template: EditorTemplate, editor: EditorMultiCtl): Promise<string> {
  if (!template.data) return template.content ?? "";
  const definitions = getOlvaSectionsForTemplates(editor.options.sections, null, true);
  for (const definition of definitions) {
    definition.setEditor(editor);
    for (const field of definition.fields) field.setEditor(editor);
  }
  const sections = sectionEntries(template.data).sort((a, b) => a.order - b.order);
  return (await patchHistorySections(sections))
    .map((section, at) => JSONSectionToHtml(undefined, section, at, definitions, true, "editor") ?? "")
    .join("");
}

// Laboratory results

/**
 * The laboratory values that follow a block directly. With `searchRelated` also those of the patient's other blocks
 * that carry the same reference or were made within three days.
 */
export const findLvsForBlv = (
  block: SectionEntry,
  content: DekurzJSON,
  storeKey: string,
  searchRelated = true,
  includeBlocks = false,
): BlockValue[] =>
  findValuesOfBlock(block, content, storeKey, {
    related: searchRelated && selCurrentPatientValidSessions(Store.instance.getState()),
    includeBlocks,
  });

// The patient's other records

export function findLastSectionInHistory(code: string): SectionEntry | false {
  const state = Store.instance.getState();
  const { [selCurrentPatientSessionId(state) ?? ""]: _open, ...others } =
    selCurrentPatientValidSessions(state);
  const sections = Object.values(others).flatMap(({ data }) => data?.[code] ?? []);
  return sections.find(hasText) ?? false;
}

export const sequenceParser = parseSequenceParts;

/** All that the editor asks for by the name of "editorHelpers". */
export const editorHelpers = {
  patchHistorySections,
  templateToHtml,
  findLvsForBlv,
  findParentBlv,
  findLastSectionInHistory,
  sequenceParser,
};
