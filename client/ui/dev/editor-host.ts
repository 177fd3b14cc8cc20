/**
 * A small host for the record editor: all that the visit view gives it, from a handful of invented data. The
 * development page shows it, and the editor's tests run against it.
 */
import "../../double-click.ts";
import MiniSearch from "minisearch";
import { JSONSectionToHtml, JSONToDekurz, sectionEntries } from "../../../lib/qzeditors/data/index.ts";
import type { EditorTemplate } from "../../../lib/qzeditors/editor-interface.ts";
import {
  EditorMultiCtl,
  type EditorMultiOptions,
  type EditorServices,
} from "../../../lib/qzeditors/editor-multi/index.ts";
import type { FieldModalDialog, FieldSearch, SearchItem } from "../../../lib/qzeditors/fields/index.ts";
import {
  getOlvaSections,
  getOlvaSectionsForAccountingDocument,
  getOlvaSectionsForTemplates,
} from "../../../lib/qzeditors/olva-setup/index.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { multiEditHotkeyHelp } from "../configs/editor-hotkeys.ts";
import { hotkeyMap } from "../configs/hotkey-map.ts";
import { dekurzToText } from "../libs/record-text.ts";
import { contextMenu } from "../resources/components/context-menu.ts";

/** Only drugs have properties. */
const item = (
  classId: string,
  code: string,
  displayName: string,
  props: { [name: string]: unknown } | null = null,
): SearchItem => ({
  classId,
  itemId: `${classId}/${code}`,
  displayName,
  displayCode1: code,
  payloadSlim: { ids: { id: code, classid: classId }, props },
});

/**
 * Both `answer` below and the list in editor.ts offer an item only if its `classId` is among the
 * `acceptResultTypes` of the asking field. The order counts: the first match wins in `answer`, so
 * "vyšetrenie" in a field that takes "vykon" gives code 60 and not 62.
 */
export const codeLists: SearchItem[] = [
  item("diagnoza", "I10", "Esenciálna (primárna) hypertenzia"),
  item("diagnoza", "J06.9", "Akútna infekcia horných dýchacích ciest"),
  item("diagnoza", "E11.9", "Diabetes mellitus 2. typu bez komplikácií"),
  item("liek", "94156", "PARALEN 500 tbl 30x500 mg", { dpl: 1.25, cena: 2.4 }),
  item("liek", "32082", "TRITACE 5 mg tbl 30x5 mg", { dpl: 0.5, cena: 3.1 }),
  item("vykon", "60", "Komplexné vyšetrenie"),
  item("vykon", "62", "Cielené vyšetrenie"),
  item("vykon", "252b", "Odber venóznej krvi"),
  item("labvys", "S-GLU", "Glukóza v sére"),
  item("lekar", "P12345", "MUDr. Jana Nováková"),
];

/**
 * These have `content` and no `data`, so `templateToHtml` gives their HTML back as it stands. The
 * `_id` is also the key in the search index and must differ between templates, because MiniSearch
 * throws on a duplicate.
 */
export const templates: (EditorTemplate & { _id: string })[] = [
  {
    _id: "vzor/1",
    title: "Kontrola tlaku",
    shortcut: "tk",
    content:
      '<section data-type="t" data-x-id="1" class=""><aside></aside><div class="FieldHtml" data-name="t">Kontrola krvného tlaku, bez ťažkostí.<br></div></section>' +
      '<section data-type="vv" data-x-id="2" class=""><aside></aside><label class="section-label">Vykázaný výkon:</label><div class="FieldSearch hasActions" data-name="id" data-id="62" data-id-classid="vykon">[62] Cielené vyšetrenie</div><div class="FieldN" data-name="count">1</div></section>',
  },
  {
    _id: "vzor/5",
    title: "Nález v norme",
    shortcut: "5",
    content:
      '<section data-type="t"><aside></aside><div class="FieldHtml" data-name="t">Nález v norme.<br></div></section>',
  },
];

/** What the search bar is asked for; the page shows a list of answers, tests answer themselves. */
export interface SearchRequest {
  field: FieldSearch;
  /**
   * The field's `startFilter` as it was when the search opened; later typing doesn't change it.
   */
  query: string;
}

export interface HostPage {
  editor: EditorMultiCtl;
  /** Names of the events that reached the host, with what they carried. */
  events: { name: string; detail: unknown }[];
  /**
   * Nothing here removes a request once it is answered, so the last one stays the current one
   * until another search opens.
   */
  searches: SearchRequest[];
  wizards: { field: FieldModalDialog; sectionData: unknown }[];
  /** Answers the search that was opened last with the first item that holds the text. */
  answer(text: string): void;
}

/**
 * A template is either ready HTML in `content` or a record in `data`, and `data` wins when both
 * are there. The section definitions come from the kinds of the editor that asks. After sorting,
 * each section is numbered by its place and not by its `order`: orders 10 and 20 become 0 and 1. A
 * section that gives no HTML is left out.
 */
async function templateToHtml(template: EditorTemplate, editor: EditorMultiCtl): Promise<string> {
  if (!template.data) return template.content ?? "";
  const definitions = getOlvaSectionsForTemplates(editor.kinds.all());
  return sectionEntries(template.data as DekurzJSON)
    .sort((a, b) => a.order - b.order)
    .map((entry, at) => JSONSectionToHtml(undefined, entry, at, definitions, true) ?? "")
    .join("");
}

const templateIndex = new MiniSearch({ idField: "_id", fields: ["title", "shortcut"] });
// Titles are indexed without accents, so "Nález" is stored as "nalez" and a query has to lose its
// accents too before it can match. Only the id comes back with a hit; the template itself is
// looked up elsewhere.
templateIndex.addAll(
  templates.map(({ _id, title, shortcut }) => ({ _id, shortcut, title: removeAccents(title ?? "") })),
);

/**
 * Shared by all editors that this module opens. It is raised before it is read, so the first
 * number handed out is "101".
 */
let nextNumber = 100;

/**
 * Each call builds a new object, but the templates, their index and the number counter behind it
 * are the same for all.
 */
export function services(): EditorServices {
  return {
    kbd: hotkeyMap,
    hotkeys: multiEditHotkeyHelp,
    userHotkeys: { sections: { 1: "vd", 2: "r", 3: "vv" } },
    contextMenu,
    busy: { on() {}, off() {} },
    templateToHtml,
    dekurzToText: dekurzToText as EditorServices["dekurzToText"],
    // Looks a code up in either direction, and what isn't found comes back unchanged. With `{ 1:
    // "vd" }`, "1" gives "vd", "vd" in reverse gives "1", and "xy" stays "xy".
    sectionCodeToShortcut: (codes, value, reverse) =>
      (reverse ? Object.keys(codes).find((code) => codes[code] === value) : codes[value]) ?? value,
    appData: {
      templates: async () => templates.map((doc) => ({ doc })),
      templateIndex: () => templateIndex,
      parseTemplate: (html: string) => html,
      postSequence: async () => [String(++nextNumber)],
      appointmentTypes: () => [
        { id: "O", label: "Objednanie", duration: 15 },
        { id: "K", label: "Kontrola", duration: 30 },
      ],
      appointmentCals: () => ({ a: { label: "ambulancia" } }),
      currentUser: () => ({ prefs: {} }),
      sessionModel: () => ({ time: new Date().toISOString(), billTo: "2521" }),
    },
  };
}

/** Puts an editor into the element and answers its requests. */
export function openEditor(
  parent: HTMLElement,
  options: EditorMultiOptions = {},
  own: Partial<EditorServices> = {},
): HostPage {
  const host = document.createElement("div");
  host.className = "editor-multi";
  host.innerHTML =
    '<div class="dekurz" contenteditable="true" lang="sk" spellcheck="false" tabindex="0"></div>';
  parent.append(host);
  // Both spreads are shallow and come last, so the caller's entries win whole: an own `appData`
  // replaces all of the one above, and own `sections` replace the default set.
  const editor = new EditorMultiCtl(
    host,
    { ...services(), ...own },
    { sections: getOlvaSections(null, true), ...options },
  );
  const page: HostPage = {
    editor,
    events: [],
    searches: [],
    wizards: [],
    answer(text) {
      // Before any search has opened, the empty object leaves `field` undefined; nothing is then
      // found and the error below is thrown.
      const { field } = page.searches.at(-1) ?? {};
      const wanted = removeAccents(text).toLowerCase();
      // Code and name are compared as one text without accents or case, so "32082", "tritace" and
      // "32082 tri" all find the same drug in a field that takes "liek".
      const found = codeLists.find(
        ({ classId, displayCode1, displayName }) =>
          field?.acceptResultTypes.includes(classId ?? "") &&
          removeAccents(`${displayCode1} ${displayName}`).toLowerCase().includes(wanted),
      );
      // Throws instead of doing nothing, so a test stops where the answer was impossible and not
      // at some later check.
      if (!field || !found) throw new Error(`Nothing to answer with "${text}"`);
      field.searchSelect(found);
    },
  };
  editor.setParentNode(parent);
  // Keeps the name without its prefix: "multi-editor:section-changed" is noted as
  // "section-changed". The listeners are added after the editor is built, so what it dispatches
  // while it is being built isn't noted. They reach the lists through `page` each time, so a test
  // may put a fresh array in place of a full one.
  const note = (event: Event) =>
    page.events.push({
      name: event.type.replace("multi-editor:", ""),
      detail: (event as CustomEvent).detail,
    });
  // The events about sections and templates are heard on the parent, which was given to the editor
  // above; those further down are heard on the host element itself.
  for (const name of ["section-inserted", "section-changed", "section-changed-bulk"]) {
    parent.addEventListener(`multi-editor:${name}`, note);
  }
  for (const name of ["section-removed", "section-removed-bulk", "template-inserted"]) {
    parent.addEventListener(`multi-editor:${name}`, note);
  }
  for (const name of [
    "ui-message",
    "ui-message-clean",
    "open-section-comment-editor",
    "dispatch-sequence-change",
    "show-statusbar-status",
    "open-section-history-search",
    "execute-section-action",
  ]) {
    host.addEventListener(`multi-editor:${name}`, note);
  }
  // Requests for a search or a wizard go into lists of their own and don't appear in `events`,
  // because they wait for an answer.
  host.addEventListener("multi-editor:open-field-search-editor", (event) => {
    const field = (event as CustomEvent<FieldSearch>).detail;
    page.searches.push({ field, query: field.startFilter });
  });
  host.addEventListener("multi-editor:open-field-vm-editor", (event) => {
    page.wizards.push((event as CustomEvent).detail);
  });
  return page;
}

export * as fields from "../../../lib/qzeditors/fields/index.ts";
export { EditorMultiCtl, escapeHtml, getOlvaSections, getOlvaSectionsForAccountingDocument, JSONToDekurz };
