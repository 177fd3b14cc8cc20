/**
 * The claims viewer: what a month earns, what is wrong with it, and where. It shows the month as it was calculated; what
 * is mended in the main window is seen when the month is run again.
 */
import { performanceBatches } from "../../../shared/cs.ts";
import { monthIdToObdobie } from "../../../shared/month.ts";
import type { ClaimsAction, ClaimsError, ClaimsViewData } from "../../../shared/types/claims-view.ts";
import { getZpInfo } from "../runtime/format.ts";
import { Grid, type GridCell, type GridColumn } from "../runtime/grid.ts";
import { cleanMarkup, html, type Insertable, type Markup } from "../runtime/html.ts";
import { uiCloseWindow, uiMsgPrint2Ui, uiOpenDocById } from "../runtime/main-window.ts";
import { openPage } from "../runtime/page.ts";
import viewer from "../runtime/viewer.css?inline";
import {
  type Batch,
  type BatchPage,
  distinctErrors,
  doctorKey,
  isError,
  memberName,
  plain,
  type RowInfo,
  rowInfoOf,
  summaryOf,
  toColumn,
  toPage,
} from "./batches.ts";
import css from "./davka.css?inline";
import { setUpOutline } from "./outline.ts";

/**
 * The data is read once, when the module loads. The constants below are derived from it, and
 * nothing here asks for it again.
 */
const { data } = openPage<ClaimsViewData>({ page: [297, 210], flow: true, css: viewer + css });
const { davka, dispatch, "config-pzs": doctorsByKey } = data;

const ALL = "-all-";
/**
 * Milliseconds between putting a page's markup in place and running its setUp, see navPage.
 */
const DRAW_AFTER = 60;
/**
 * Milliseconds the window stays open after the message is sent.
 */
const CLOSE_AFTER = 600;

/**
 * Entries without a name or a provider code are left out. The key, code "A1" with pzs "P2" giving
 * "A1@P2", has to be of the same form as what doctorKey returns, because selectZp matches the two
 * through a Set. The order follows the full name in Slovak collation, even where the short name is
 * the label.
 */
const doctors = Object.values(doctorsByKey)
  .filter(({ name, pzs }) => name && pzs)
  .sort((a, b) => (a.name ?? "").localeCompare(b.name ?? "", "sk"))
  .map(({ code, pzs, name, shortName }) => ({ key: `${code}@${pzs}`, label: shortName || name || "" }));

/**
 * A file for which toPage gives nothing becomes an empty list, which flatMap drops, so it gets no
 * page.
 */
const batchPages = davka.files.flatMap((file) => toPage(file, doctorsByKey) ?? []);

/** Also of a kind without any file: there the finding may be why. */
const foundWrong = davka.files.flatMap(({ title = "", globalErrors = [] }) =>
  distinctErrors(globalErrors).map((error) => [error, title] as const),
);

/** What is shown, whatever the page. */
const state: {
  /**
   * With "file" the grid holds a batch's rows or the summary of doctors; with "errors" it holds
   * the errors in the same place.
   */
  mode: "file" | "errors";
  /** Insurer group. */
  zp: string | undefined;
  /** The insurer of the last group, whose portal can be opened. */
  portalOf: string | undefined;
  /** Doctor code, "@" and provider code, or all. */
  lekar: string;
  /**
   * The batch that is shown once a single doctor is chosen. It is also set while all doctors are
   * shown, but then it isn't drawn.
   */
  report: Batch | undefined;
} = { mode: "file", zp: undefined, portalOf: undefined, lekar: ALL, report: undefined };

// The page's parts

const find = <E extends HTMLElement>(selector: string): E | null => document.querySelector<E>(selector);

/**
 * Empty content hides the element and clears it too, so nothing of the former batch stays behind.
 * The content goes in as HTML, which is why it has to be Markup and not a plain string.
 */
function put(selector: string, content: Markup | false | undefined): void {
  const element = find(selector);
  if (!element) return;
  element.hidden = !content;
  element.innerHTML = content ? content.markup : "";
}

/**
 * The rows and infos run in parallel: the info at an index belongs to the row at that index, and
 * open gets the same index.
 */
function showGrid(
  columns: readonly GridColumn[],
  rows: readonly GridCell[][],
  infos: readonly Partial<RowInfo>[],
  open: (row: number) => void,
): void {
  drawGrid(new Grid({ columns, rows, infoOf: (row) => infos[row], open }, "Záznamy"));
}
/**
 * Whether the old grid had focus must be asked before it is replaced, since removing a focused
 * element loses the focus. The new grid is drawn after it is put in the page, because an element
 * outside the document has no height to measure.
 */
function drawGrid(grid: Grid): void {
  const place = find(".grid-place");
  const hadFocus = place?.contains(document.activeElement);
  place?.replaceChildren(grid.element);
  grid.draw();
  if (hadFocus) grid.element.focus();
}

const amount = (text: string): GridCell => ({ text, align: "right" });

/**
 * A row without a visit opens nothing. The default value lets callers pass the info of a row that
 * has none.
 */
const openVisit = ({ sessionId, hasRep }: Partial<RowInfo> = {}): void => {
  if (sessionId) uiOpenDocById(sessionId, hasRep ? "rProper" : "history");
};

/** What belongs to no batch file. A finding ends with what is to be done, so it is seen whole. */
function showGlobalErrors(errors: readonly (readonly [error: ClaimsError, kind: string])[]): void {
  const columns = [
    { title: "globálna chyba", width: 870 },
    { title: "referencia", width: 320 },
    { title: "dávka" },
  ];
  // The mark comes after the spread, so it is "error" whatever rowInfoOf has chosen.
  const infos = errors.map(
    ([error]): RowInfo => ({ ...rowInfoOf(error.sessionId, false, [error]), mark: "error" }),
  );
  const rows = errors.map(([{ message, comment = "" }, kind]) => [plain(message), comment, kind]);
  showGrid(columns, rows, infos, (row) => openVisit(infos[row]));
}

// A kind of batches

const options = (entries: readonly { key: string; label: string }[]): Markup =>
  html`${entries.map(({ key, label }) => html`<option value="${key}">${label}</option>`)}`;

/**
 * One row of headings over one row of values, paired by index: values must be in the order of
 * columns. The tabindex lets a click or a script focus the line but keeps it out of the Tab order.
 */
const lineTable = (title: string, columns: readonly GridColumn[], values: readonly string[]): Markup =>
  html`<div class="line" tabindex="-1"><table aria-label="${title}">
    <tr>${columns.map(({ title, hint }) => html`<th title="${hint}">${title}</th>`)}</tr>
    <tr>${columns.map((_, index) => html`<td>${values[index]}</td>`)}</tr>
  </table></div>`;

/**
 * The button is left empty here: #setErrors gives it its text and its listener. Its "switch" has
 * no entry in actions, so the click listener of the document passes it by and the press is handled
 * once.
 */
const errorBox = (title: string, text: Insertable): Markup =>
  html`<button type="button" class="button" data-do="switch"></button><b>${title}</b><div>${text}</div>`;

/**
 * Holds only the page; what is chosen lives in the shared state, so a chosen doctor can carry over
 * to another page. A choice runs down one path: selectZp fills the list of doctors and calls
 * selectLekar, that calls #selectReport, and #show then draws the summary or a single file.
 */
class BatchView {
  readonly #page: BatchPage;

  constructor(page: BatchPage) {
    this.#page = page;
  }

  /**
   * Only the frame, with empty places. setUp and the methods it calls look these up in the
   * document by selector, so the markup must be in the page before setUp runs.
   */
  markup(): Markup {
    return html`<div class="filters">
        <label>Poisťovňa <select class="input" data-filter="zp"></select></label>
        <label>Lekár <select class="input" data-filter="lekar"></select></label>
      </div>
      <div class="about">
        <div class="batch">
          <h1>${this.#page.title}</h1>
          <p>za obdobie ${davka.monthId}</p>
          <p class="file"></p>
          <div class="lines"></div>
        </div>
        <div class="findings"><div class="errors" hidden></div><p class="sum"></p></div>
      </div>
      <div class="grid-place"></div>`;
  }

  setUp(): void {
    // An insurer group is offered if at least one of its members has rows. The spread makes a new
    // array, so sorting leaves the page's Map as it is.
    const offered = [...this.#page.groups.values()]
      .filter(({ members }) => members.some(({ rows }) => rows.length > 0))
      .sort((a, b) => (a.key < b.key ? -1 : 1));
    const filters = find(".filters");
    // When no offered group has a label there is nothing to tell them apart by, and the filters
    // are hidden.
    if (filters) filters.hidden = !offered.some(({ label }) => label);
    const select = find<HTMLSelectElement>("[data-filter=zp]");
    if (select) select.innerHTML = options(offered).markup;
    select?.addEventListener("change", () => this.selectZp(select.value));
    const doctor = find<HTMLSelectElement>("[data-filter=lekar]");
    doctor?.addEventListener("change", () => this.selectLekar(doctor.value));
    // The first group is chosen by the same method as a user's choice, which fills the doctors and
    // draws the page.
    if (offered[0]) this.selectZp(offered[0].key);
    else if (this.#page.globalErrors.length) {
      // The file of the page before is none of this one's.
      Object.assign(state, { zp: undefined, lekar: ALL, report: undefined, mode: "file" });
      this.#showSummary();
    }
  }

  /**
   * An unknown or unset group gives an empty list, so callers need no check of their own.
   */
  #members(): readonly Batch[] {
    return this.#page.groups.get(state.zp ?? "")?.members ?? [];
  }

  selectZp(key: string): void {
    state.zp = key;
    // A group without an insurer leaves the former one in place, so the portal button keeps its
    // target.
    state.portalOf = this.#page.groups.get(key)?.zp ?? state.portalOf;
    // Doctors whose batches in this group have no rows aren't offered in the filter, though the
    // summary still lists them.
    const claiming = new Set(this.#members().flatMap((one) => (one.rows.length ? [doctorKey(one)] : [])));
    const offered = doctors.filter(({ key }) => claiming.has(key));
    const select = find<HTMLSelectElement>("[data-filter=lekar]");
    if (select) select.innerHTML = options([{ key: ALL, label: "všetci" }, ...offered]).markup;
    // A doctor chosen earlier stays chosen if he claims from this insurer too; otherwise the
    // choice falls back to all.
    this.selectLekar(offered.some(({ key }) => key === state.lekar) ? state.lekar : ALL);
  }

  /** Without a file it is the doctor's first. */
  selectLekar(key: string, file?: Batch): void {
    state.lekar = key;
    const select = find<HTMLSelectElement>("[data-filter=lekar]");
    if (select) select.value = key;
    // For all doctors this takes the group's first member. A row of the summary passes its own
    // batch instead, since a search by key would stop at the doctor's first one.
    this.#selectReport(file ?? this.#members().find((one) => key === ALL || doctorKey(one) === key));
  }

  #selectReport(report: Batch | undefined): void {
    // If nothing was found, the batch from before is kept. The mode is checked after this, against
    // the new batch: going from a doctor with errors to one with none returns from "errors" to
    // "file".
    state.report = report ?? state.report;
    // The summary of all doctors has no errors of its own; those of the page are asked for.
    if (state.lekar === ALL || !state.report?.errors.length) state.mode = "file";
    this.#show();
  }

  /**
   * The doctor filter decides, not the report: with all doctors the summary is drawn even though a
   * report is set.
   */
  #show(): void {
    if (state.lekar === ALL) this.#showSummary();
    else if (state.report) this.#showFile(state.report);
  }

  /**
   * Must come after the mode and the doctor are set, as the button's text depends on both and
   * names what the press leads to. The box is written anew on each call, so the button is a new
   * element and listeners don't pile up on it. A box without a button, or no box, ends at the
   * check.
   */
  #setErrors(box: Markup | false, isFine = false): void {
    put(".errors", box);
    find(".errors")?.classList.toggle("fine", isFine);
    const button = find<HTMLButtonElement>("[data-do=switch]");
    if (!button) return;
    const isAll = state.lekar === ALL;
    button.textContent = state.mode === "file" ? "Zobraz chyby" : isAll ? "Zobraz prehľad" : "Zobraz súbor";
    button.classList.toggle("danger", state.mode === "file");
    button.addEventListener("click", () => this.switchGlobViewMode());
  }

  #showSummary(): void {
    const { globalErrors, title } = this.#page;
    // These parts belong to a single file and would otherwise still show the one seen before.
    for (const selector of [".file", ".lines", ".sum"]) put(selector, false);
    this.#setErrors(globalErrors.length > 0 && errorBox("Globálne chyby", summaryOf(globalErrors)));
    if (state.mode === "errors") {
      showGlobalErrors(distinctErrors(globalErrors).map((error) => [error, title]));
      return;
    }
    const members = this.#members();
    // Emptied first, so that no earlier grid remains when the group has no members.
    find(".grid-place")?.replaceChildren();
    if (!members.length) return;
    const columns = [
      { title: "Lekár", width: 450 },
      ...["Riadkov", "Počet chýb", "Suma FA"].map((title) => ({ title, width: 96 })),
    ];
    const rows = members.map((one) => [
      memberName(one, members),
      ...[String(one.rows.length), String(one.errors.length), one.sumaFa].map(amount),
    ]);
    // A doctor with errors in the batch gets a warning mark; the others get an empty info, so the
    // indexes still match the rows.
    const infos = members.map(({ errors }) => (errors.length ? { mark: "warning" as const } : {}));
    // Opening a row acts as choosing that doctor in the filter, but with the batch of the row
    // itself.
    showGrid(columns, rows, infos, (row) => {
      const member = members[row];
      if (member) this.selectLekar(doctorKey(member), member);
    });
  }

  #showFile(file: Batch): void {
    const { labels } = this.#page;
    put(".file", html`Hlavičky súboru: <b>${file.heading}</b>`);
    put(
      ".lines",
      html`${lineTable("Identifikácia", labels.identity.map(toColumn), file.identity)}
        ${lineTable("Hlavička", labels.header.map(toColumn), file.header)}`,
    );
    put(".sum", html`Suma na faktúru: <b>${file.sumaFa}</b>`);
    const { errors } = file;
    // Without errors there is a plain sentence in place of the box, shown as fine and with no
    // button to switch.
    this.#setErrors(
      errors.length ? errorBox("Chyby v dávke", summaryOf(errors)) : html`dávka neobsahuje chyby`,
      !errors.length,
    );
    if (state.mode === "errors") {
      const columns = [
        { title: "Text chyby", width: 450 },
        { title: "Pacient a dátum vyšetrenia", width: 380 },
      ];
      // A visit with a reporting copy is mended there.
      const copied = new Set(
        [...file.rowInfos.values()].filter(({ hasRep }) => hasRep).map(({ sessionId }) => sessionId),
      );
      // Kept in the order of errors, as the rows below are, so that a row opens the visit of its
      // own error.
      const infos = errors.map((error) => rowInfoOf(error.sessionId, copied.has(error.sessionId), [error]));
      const rows = errors.map(({ message, comment = "" }) => [plain(message), comment]);
      showGrid(columns, rows, infos, (row) => openVisit(infos[row]));
      return;
    }
    // The infos are keyed by row index. A row without one has no visit, and openVisit then does
    // nothing.
    const { rowInfos, rows } = file;
    const infoOf = (row: number) => rowInfos.get(row);
    const open = (row: number) => openVisit(infoOf(row));
    drawGrid(new Grid({ columns: labels.data.map(toColumn), rows, infoOf, open }, file.label));
  }

  /** Between the file, or the summary of all doctors, and its errors. */
  switchGlobViewMode(): void {
    // The pressed button is replaced while drawing, which would lose the focus, so the focus is
    // moved to the new grid afterwards.
    state.mode = state.mode === "file" ? "errors" : "file";
    this.#show();
    find(".grid")?.focus();
  }
}

// The month

const { pattern = "", nPart = "" } = davka._nextSequenceInfo ?? {};
/**
 * Cuts the pattern around its first run of "#", where the number stands: "AB###/C" gives "AB" and
 * "/C". A pattern without "#" is all in front of the number, with nothing after it.
 */
const [beforeNumber, afterNumber] = [pattern.replace(/#.*$/s, ""), pattern.replace(/^[^#]*#*/, "")];
/**
 * Kept outside the page because the input is built again whenever the user moves between pages;
 * what was typed is put back from here.
 */
let typedNumber = nPart;

/**
 * Without sequence info there is no input, and typedNumber stays empty, which fFinalize takes as
 * unchanged.
 */
const numberEditor = (): Markup =>
  html`<div class="close">
    <span>číslo FA: <span class="number-of-invoice">${beforeNumber}${
      davka._nextSequenceInfo &&
      html`<input id="setSequence" class="input" size="5" inputmode="numeric" autocomplete="off" value="${typedNumber}" aria-label="číslo FA">`
    }${afterNumber}</span></span>
    <button type="button" class="button primary" data-do="finalize">Uzavrieť</button>
  </div>`;

/**
 * The frame shared by the overview and the global errors. A month that is already closed gets no
 * number and no button to close it.
 */
const monthView = (content: Markup): Markup =>
  html`<div class="month">
      <h1>obdobie ${davka.monthId}</h1>
      <button type="button" class="button" data-do="portal">Portál</button>
      <button type="button" class="button" data-do="zip">Uložiť všetko</button>
      <button type="button" class="button" data-do="remoteZp">El. podanie</button>
      ${!davka._final && numberEditor()}
    </div>
    ${content}`;

/**
 * Never set back: after either closing the month or the electronic submission has been sent, the
 * other is ignored too while the window waits to close.
 */
let isLeaving = false;
/** Who presses twice closes the month once. */
function sendAndClose({ action, payload }: ClaimsAction): void {
  if (isLeaving) return;
  isLeaving = true;
  uiMsgPrint2Ui(action, payload);
  setTimeout(uiCloseWindow, CLOSE_AFTER);
}

/** Visits that are paid less for, or not at all, however well the others are claimed. */
const unpaidVisits = new Set(
  davka.files
    .filter(({ header }) => performanceBatches.includes(header?.context ?? ""))
    .flatMap(({ globalErrors = [] }) =>
      globalErrors.filter(isError).flatMap(({ sessionId }) => sessionId ?? []),
    ),
);

/** A closed month can't be opened again: what would be lost for good is asked about. */
function mayFinalize(): boolean {
  // If the month can't be read as a period, the warning about an unfinished month is left out.
  const period = monthIdToObdobie(davka.monthId);
  const warnings = [
    ...(period && period.to > new Date()
      ? [`Mesiac ${davka.monthId} sa ešte neskončil. Čo v ňom pribudne, sa už nevykáže.`]
      : []),
    ...(unpaidVisits.size
      ? [`Počet dekurzov, ktoré podľa "Globálnych chýb" nebudú celé zaplatené: ${unpaidVisits.size}.`]
      : []),
  ];
  const question = "Uzavretý mesiac sa nedá znova otvoriť. Chcete ho napriek tomu uzavrieť?";
  // With no warning the answer is yes and nothing is asked. Otherwise the warnings and the
  // question come in one dialog.
  return !warnings.length || window.confirm([...warnings, question].join("\n\n"));
}

/** A number that stands there since the preview may be taken by now: then the server goes on counting. */
function fFinalize(): void {
  // The question comes last, so nobody is asked about a month that is closed or is just being
  // sent.
  if (davka._final || isLeaving || !mayFinalize()) return;
  const { action, payload } = dispatch.finalize;
  // Compared as numbers, so leading zeros make no difference: "007" against "7" is unchanged. An
  // emptied input counts as unchanged too.
  const isChanged = typedNumber !== "" && Number(typedNumber) !== Number(nPart);
  const setSequence = isChanged ? { setSequence: typedNumber } : {};
  // The number already in faOpts is taken out, and the rest is kept. A changed number is then sent
  // both in the payload and in its faOpts; an unchanged one is added to neither.
  const { setSequence: _, ...faOpts } = payload.faOpts ?? {
    datumOdoslania: "",
    dniSplatnosti: "",
    lekarId: null,
  };
  sendAndClose({ action, payload: { ...payload, ...setSequence, faOpts: { ...faOpts, ...setSequence } } });
}

/**
 * Milliseconds within which another press counts as the same one.
 */
const AGAIN = 1000;
/**
 * Minus infinity makes the time since the last save infinite, so the first press always passes.
 */
let lastSave = Number.NEGATIVE_INFINITY;
/** A double click, or a key that is held down, asks once. */
function saveAll({ action, payload }: ClaimsAction): void {
  // A press that is ignored moves the time as well. Presses at 0, 900 and 1800 ms send once, and
  // the next to be sent must come at least a second after the last of them. That is what stops a
  // key that is held down.
  const isAgain = performance.now() - lastSave < AGAIN;
  lastSave = performance.now();
  if (!isAgain) uiMsgPrint2Ui(action, payload);
}

/**
 * The names are the data-do values of the buttons. Saving leaves the window open; the submission
 * and closing the month shut it.
 */
const actions: { [name: string]: () => void } = {
  portal: () => {
    // The insurer comes from the group chosen last on a batch page. Before any was chosen, or if
    // its info has no portal, the button does nothing.
    const { portal } = state.portalOf ? getZpInfo(state.portalOf) : {};
    if (portal) window.open(portal, "_blank", "noopener");
  },
  zip: () => saveAll(dispatch.zip),
  remoteZp: () => sendAndClose(dispatch.remoteZp),
  finalize: fFinalize,
};

// The pages

interface ViewerPage {
  menu: string;
  isUrgent?: boolean;
  markup(): Markup;
  /**
   * Called by navPage once the markup is in the document, so it may look up its elements there.
   */
  setUp(): void;
}

const overview: ViewerPage = {
  menu: "Prehľad",
  markup: () =>
    monthView(html`<div class="overview">${cleanMarkup(davka.overview?.main ?? "", { tables: true })}</div>`),
  setUp() {
    const tables = document.querySelectorAll<HTMLTableElement>(".overview table");
    // The outline is set up for a single table; with none or several the overview stays as it was
    // written.
    if (tables.length === 1 && tables[0]) setUpOutline(tables[0]);
  },
};

const globalErrors: ViewerPage = {
  menu: "Globálne chyby",
  isUrgent: true,
  markup: () => monthView(html`<div class="grid-place"></div>`),
  setUp() {
    showGlobalErrors(foundWrong);
  },
};

/** The overview counts only the errors of what is paid: those of other batches would be found by the insurer. */
function batchPage(page: BatchPage): ViewerPage {
  // One view serves the page for as long as the window is open; its elements are built anew on
  // each visit.
  const view = new BatchView(page);
  return {
    menu: page.title.slice(0, 20),
    isUrgent: page.batches.some(({ errors }) => errors.some(isError)),
    markup: () => view.markup(),
    setUp: () => view.setUp(),
  };
}

/**
 * The order here is the order of the buttons, and navPage finds a page by that index. The first
 * one that exists is shown at the start.
 */
const pages: readonly ViewerPage[] = [
  ...(davka.overview ? [overview] : []),
  ...(foundWrong.length ? [globalErrors] : []),
  ...batchPages.map(batchPage),
];

/** Where the doctor goes on by keys. */
const start = (): HTMLElement | null =>
  find(".overview [tabindex='0'], .grid") ?? find("main select, main button");

/**
 * An index without a page is ignored, which also covers a month that has no pages at all.
 */
function navPage(index: number): void {
  const page = pages[index];
  const main = find("main");
  if (!page || !main) return;
  // Besides marking the button, aria-current records which page is open; the timer below reads it
  // back.
  for (const [place, button] of [...document.querySelectorAll("nav button")].entries())
    button.setAttribute("aria-current", place === index ? "page" : "false");
  main.innerHTML = page.markup().markup;
  main.classList.add("busy");
  // A file may have thousands of rows: the page is seen before they are read.
  setTimeout(() => {
    // Another page may have been chosen during the delay. Its markup is in place by then, and this
    // setUp would fill it with the wrong data.
    if (find("nav [aria-current=page]") !== document.querySelectorAll("nav button")[index]) return;
    page.setUp();
    main.classList.remove("busy");
    start()?.focus();
  }, DRAW_AFTER);
}

document.title = `Uzatvorenie mesiaca ${davka.monthId}`;
// The buttons and main must exist before navPage runs, since it looks both up.
document.body.innerHTML = html`<nav aria-label="Dávky">${pages.map(
  ({ menu, isUrgent }) => html`<button type="button" class="${isUrgent ? "urgent" : ""}">${menu}</button>`,
)}</nav><main></main>`.markup;
// One listener on the document also serves buttons that are drawn later. A press in the navigation
// opens the page by its place; other buttons go by data-do, and a name that isn't in actions is
// ignored.
document.addEventListener("click", ({ target }) => {
  const button = (target as Element).closest<HTMLElement>("button");
  if (!button) return;
  const place = [...document.querySelectorAll("nav button")].indexOf(button);
  if (place >= 0) navPage(place);
  else actions[button.dataset["do"] ?? ""]?.();
});
// Strips what isn't a digit as it is typed or pasted, "12a3" becoming "123", and keeps the result
// for fFinalize and for the next drawing of the input.
document.addEventListener("input", ({ target }) => {
  const input = target as HTMLInputElement;
  if (input.id !== "setSequence") return;
  input.value = input.value.replace(/\D/g, "");
  typedNumber = input.value;
});
// Comes last because it needs the page's elements and the constants above.
navPage(0);
