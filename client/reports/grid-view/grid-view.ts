/** Leafs through tables: the practice's overviews, files of this computer, and what messages bring along. */
import { dateTimeSlovak } from "../../../shared/time-helper.ts";
import type { GridData, InlineGrid, SheetDef, SheetGrid, SheetInfo } from "../../../shared/types/grid.ts";
import type { PrintTemplate } from "../../../shared/types/print.ts";
import { Grid } from "../runtime/grid.ts";
import { html } from "../runtime/html.ts";
import { host, uiGetTemplates, uiPrintConfig } from "../runtime/main-window.ts";
import { openPage } from "../runtime/page.ts";
import viewer from "../runtime/viewer.css?inline";
import { actionsOf } from "./actions.ts";
import css from "./grid-view.css?inline";
import { desktopSource, ServerSource, type Source } from "./sources.ts";
import { toContent, toGridData } from "./table.ts";

/**
 * Builds the page of the viewer and then takes one of three paths in start: a table brought by the
 * job, the list of the data server, or a file read through the desktop. A choice in the list goes
 * through choose to load, and show puts a new Grid in place of the last. The counter loads lets
 * just the newest request change the page. A grid is drawn by start or load once its container is
 * visible again, since a hidden element has no size.
 */
interface GridJob {
  grid?: InlineGrid;
  /** "hx" reads the data server's workbooks, anything else the file. */
  api?: string;
  file?: string;
  baseUrl?: string;
}

const job = openPage<{ baseUrl?: string; accessToken?: string }>({
  page: [297, 210],
  flow: true,
  css: viewer + css,
});
const { grid: inline, api = "hx", file = "", baseUrl } = job as GridJob;
/**
 * The address in the job's data wins over the one given beside it.
 */
const server = new ServerSource(job.data.baseUrl ?? baseUrl, job.data.accessToken);
const source: Source = api === "hx" ? server : desktopSource;

/**
 * Milliseconds for which the notice stays after an answer, before the table is revealed.
 */
const BUSY = 200;
/** Who leafs through the list by arrows wants the sheet on which he stops. */
const REST = 400;

const sizes = [
  { id: "small", title: "Malé písmo", row: 20 },
  { id: "medium", title: "Stredné písmo", row: 24 },
  { id: "large", title: "Veľké písmo", row: 28 },
] as const;

document.title = "Prehliadať tabuľkové dáta";
document.body.innerHTML = html`<header>
    <select id="sheets" class="input" aria-label="Zostava" hidden></select>
    <button type="button" class="button" data-format="csv" hidden>Export CSV</button>
    <button type="button" class="button" data-format="xlsx" hidden>Export Excel</button>
    <select id="templates" class="input" aria-label="Vzor" hidden></select>
    <span class="keys"><kbd>Shift+F10</kbd> pacient riadku <kbd>Ctrl+C</kbd> kopírovať</span>
    <span class="sizes" role="group" aria-label="Veľkosť písma">${sizes.map(
      ({ id, title }) => html`<button type="button" data-size="${id}" title="${title}">A</button>`,
    )}</span>
  </header>
  <h1 id="label"></h1>
  <p id="invitation" class="soft" hidden>Vyberte zostavu dát na prezeranie</p>
  <p id="busy" class="soft" role="status" hidden>Načítavam…</p>
  <main hidden></main>`.markup;

const find = <E extends HTMLElement>(selector: string): E => document.querySelector<E>(selector)!;
const sheetList = find<HTMLSelectElement>("#sheets");
const templateList = find<HTMLSelectElement>("#templates");
const [label, invitation, busy, place] = ["#label", "#invitation", "#busy", "main"].map((id) => find(id)) as [
  HTMLElement,
  HTMLElement,
  HTMLElement,
  HTMLElement,
];
const exports = document.querySelectorAll<HTMLButtonElement>("[data-format]");
const showExports = (isShown: boolean): void => {
  for (const button of exports) button.hidden = !isShown;
};

let grid: Grid | undefined;

// Text size

function setSize(name: string | undefined): void {
  // An unknown or missing name falls back to the small size. The name is kept on the container,
  // from where show applies it to the next grid.
  const size = sizes.find(({ id }) => id === name) ?? sizes[0];
  place.dataset["size"] = size.id;
  for (const button of document.querySelectorAll<HTMLElement>("[data-size]"))
    button.setAttribute("aria-pressed", String(button.dataset["size"] === size.id));
  grid?.setRowHeight(size.row);
}

// Record templates

let templates: readonly PrintTemplate[] = [];
const idOf = ({ id, doc }: PrintTemplate): string => doc._id ?? id ?? "";
const chosenTemplate = () => templates.find((template) => idOf(template) === templateList.value)?.doc;

async function offerTemplates({ templates: tags, storeLastTemplate }: SheetDef): Promise<void> {
  templates = (tags?.length && (await uiGetTemplates(tags))) || [];
  templateList.hidden = !templates.length;
  templateList.innerHTML = html`<option value="">--- Vyberte vzor ---</option>${templates.map(
    (template) => html`<option value="${idOf(template)}">${template.doc.title}</option>`,
  )}`.markup;
  // The last template is remembered under the name given by the definition; without that name
  // nothing is read or stored.
  const key = storeLastTemplate && `lastUsedTemplate.${storeLastTemplate}`;
  const last = key && uiPrintConfig(key);
  // The remembered template is selected only if it is still among those offered.
  if (templates.some((template) => idOf(template) === last)) templateList.value = last ?? "";
  // Assigning the handler replaces that of the previous sheet. Added listeners would pile up and
  // store the choice under the old keys too.
  templateList.onchange = () => {
    if (key) uiPrintConfig(key, templateList.value || null);
  };
}

// The table

function show(data: GridData, def: SheetDef = {}): void {
  label.textContent = def.label ?? "";
  // The actions are worked out anew at each opening, so the template selected at that moment goes
  // into the visit.
  const actionsAt = (row: number) => actionsOf(data.data[row] ?? {}, data, def, chosenTemplate());
  grid = new Grid(
    {
      ...toContent(data, def),
      open: (row) =>
        actionsAt(row)
          .find(({ name }) => name === def.defaultAction)
          ?.run(),
      menuOf: actionsAt,
    },
    def.label || "Tabuľka",
  );
  place.replaceChildren(grid.element);
  setSize(place.dataset["size"]);
  void offerTemplates(def);
}

/**
 * Number of the newest request. If request 1 is still waiting when request 2 starts, 1 no longer
 * equals loads, so its answer is dropped and its error is not announced.
 */
let loads = 0;
/** Gives nothing when it failed, or when something else was asked for meanwhile. */
async function load(path: string, sheet?: string): Promise<SheetGrid | undefined> {
  const mine = ++loads;
  place.hidden = true;
  busy.hidden = false;
  let answer: SheetGrid | undefined;
  try {
    answer = await source.load(path, sheet);
  } catch (error) {
    if (mine === loads) alert((error as Error).message);
  }
  if (mine !== loads) return undefined;
  if (answer) {
    const { currentSheet, sheets, data } = answer;
    show(data, sheets.find(({ id }) => id === currentSheet)?.def);
  }
  await new Promise((resolve) => setTimeout(resolve, BUSY));
  // Checked a second time because another sheet may have been chosen during the pause, and its
  // notice must stay.
  if (mine !== loads) return undefined;
  busy.hidden = true;
  place.hidden = false;
  grid?.draw();
  return answer;
}

// The list of sheets

const fileName = (path: string): string => path.split(/[\\/]/).at(-1) ?? "";

/**
 * The value joins path and id, so sheets with the same id in two workbooks stay apart. A row count
 * of 0 is still printed, as the test is for an integer and not for truth.
 */
function entryOf({ filepath, id, label, rowCount, ts }: SheetInfo): { value: string; text: string } {
  const more = [Number.isInteger(rowCount) && `${rowCount} riadkov`, ts && dateTimeSlovak(ts)].filter(
    Boolean,
  );
  const name = [fileName(filepath), label].filter(Boolean).join(" - ");
  return { value: `${filepath}||${id}`, text: more.length ? `${name} (${more.join(", ")})` : name };
}

let offered: readonly SheetInfo[] = [];
function offerSheets(sheets: readonly SheetInfo[], hasEmptyEntry: boolean): void {
  offered = sheets;
  sheetList.hidden = !sheets.length;
  const entries = sheets.map(entryOf);
  if (hasEmptyEntry) entries.unshift({ value: "", text: "" });
  sheetList.innerHTML = html`${entries.map(
    ({ value, text }) => html`<option value="${value}">${text}</option>`,
  )}`.markup;
}

const chosenSheet = () => offered.find((sheet) => entryOf(sheet).value === sheetList.value);

/**
 * Value of the sheet that is shown or being loaded. It keeps Enter from loading a sheet again when
 * resting on it has already done so.
 */
let shown = "";
async function choose(goesOn: boolean): Promise<void> {
  const { value } = sheetList;
  const sheet = chosenSheet();
  invitation.hidden = Boolean(sheet);
  showExports(Boolean(sheet) && source === server);
  if (!sheet) {
    // Raising the counter without a new request makes a load under way count as outdated, so it
    // cannot bring its table back.
    loads++;
    shown = "";
    label.textContent = "";
    busy.hidden = true;
    place.hidden = true;
    return;
  }
  if (value !== shown) {
    shown = value;
    if (!(await load(sheet.filepath, sheet.id))) {
      // Asked for once more, it is loaded again.
      if (shown === value) shown = "";
      return;
    }
  }
  if (goesOn) grid?.element.focus();
}

let isByKey = false;
let resting: ReturnType<typeof setTimeout>;
sheetList.addEventListener("pointerdown", () => {
  isByKey = false;
});
sheetList.addEventListener("keydown", (event) => {
  isByKey = true;
  if (event.key !== "Enter") return;
  event.preventDefault();
  // Enter chooses at once, so the choice still waiting from the arrow keys is dropped.
  clearTimeout(resting);
  void choose(true);
});
sheetList.addEventListener("change", () => {
  clearTimeout(resting);
  // After arrow keys the choice waits and leaves the focus in the list, so leafing can go on.
  // After the mouse it is made at once and the focus moves to the table.
  if (isByKey) resting = setTimeout(() => void choose(false), REST);
  else void choose(true);
});

// Export

function save(format: string): void {
  const sheet = chosenSheet();
  if (!sheet) return;
  if (!host) {
    alert("Export funguje len v desktopovej aplikácii.");
    return;
  }
  // The last extension is replaced, or one is added where there is none: "a.b.xlsx" becomes
  // "a.b.csv" and "olva" becomes "olva.csv".
  const fn = fileName(sheet.filepath).replace(/\.[^.]*$|$/, `.${format}`);
  host.send("ui-dialog-save-file", { fn, fnUrl: server.downloadAddress(sheet, format) });
}

document.addEventListener("click", ({ target }) => {
  // One listener serves the size and export buttons; a click outside any button gives an empty
  // object and does nothing.
  const { size, format } = (target as Element).closest("button")?.dataset ?? {};
  if (format) save(format);
  if (!size) return;
  setSize(size);
  uiPrintConfig("fontSize", size);
});

async function start(): Promise<void> {
  setSize(uiPrintConfig("fontSize"));
  if (inline) {
    show(toGridData(inline.data), inline.def);
    place.hidden = false;
    grid?.draw();
    grid?.element.focus();
  } else if (source === server) {
    invitation.hidden = false;
    const sheets = await server.list();
    offerSheets(sheets, true);
    if (!sheets.length)
      invitation.textContent =
        "Prehľady ešte nie sú vytvorené. Vytvorí ich tlač „Sumárne prehľady ambulancie (.xlsx)“.";
    sheetList.focus();
  } else {
    const answer = await load(file);
    // load has already announced the error, so nothing more is said here.
    if (!answer) return;
    offerSheets(answer.sheets, false);
    // The file is already on display, so its selected entry is marked as shown and Enter on it
    // will not load it again.
    shown = sheetList.value;
    grid?.element.focus();
  }
}
start().catch((error: Error) => alert(error.message));
