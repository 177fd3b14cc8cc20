/** What the practice's lists share: rows that lead back to the main window, and files in place of a page. */
import { html, type Insertable, Markup } from "./html.ts";
import css from "./list.css?inline";
import { uiCloseWindow, uiOpenDocById, uiOpenPatient, uiSaveToDisk } from "./main-window.ts";
import { openPage, type PageJob, showPage } from "./page.ts";
import { handleAutoPrint } from "./printing.ts";

/** A file in place of the page, and what the user reads once it is saved. */
export interface Exported {
  fn: string;
  content: string | Uint8Array<ArrayBuffer>;
  message?: string;
}

export interface List<Data extends object> {
  css?: string;
  export?(job: PageJob<Data>): Exported | Promise<Exported>;
  /** Long lists are made in slices, with `slowly`. */
  show(job: PageJob<Data>): Markup | Promise<Markup>;
  /** After the page is drawn. */
  shown?(job: PageJob<Data>): void;
}

const link = (attribute: string, target: string, text: Insertable): Markup =>
  html`<span role="link" tabindex="0" ${new Markup(attribute)}="${target}">${text}</span>`;
/** Finds the patient in the main window. */
export const patientLink = (icp: string, text: Insertable): Markup => link("data-patient", icp, text);
/** Opens the record in the main window. */
export const recordLink = (id: string, text: Insertable): Markup => link("data-record", id, text);

function follow(target: EventTarget | null): void {
  const { patient, record } =
    (target as Element | null)?.closest<HTMLElement>("[role=link]")?.dataset ?? ({} as DOMStringMap);
  if (patient) uiOpenPatient(patient);
  else if (record) uiOpenDocById(record, "history");
}

/** The main window stands still while this one works, so it gets its turn again and again. */
export async function slowly<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Result | Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  let pause = performance.now() + 30;
  for (const item of items) {
    results.push(await work(item));
    if (performance.now() < pause) continue;
    await new Promise((resolve) => setTimeout(resolve));
    pause = performance.now() + 30;
  }
  return results;
}

/** Fills the window with the list, or hands its file to the main window. */
export async function defineList<Data extends object>(list: List<Data>): Promise<void> {
  const job = openPage<Data>({ flow: true, css: css + (list.css ?? "") });
  if (job.data["export" as never] && list.export) {
    const { message, ...file } = await list.export(job);
    uiSaveToDisk([file], message);
    uiCloseWindow();
    return;
  }
  addEventListener("click", ({ target }) => follow(target));
  addEventListener("keydown", ({ key, target }) => {
    if (key === "Enter") follow(target);
  });
  document.body.classList.add("A4");
  showPage(job, html`<main class="list">${await list.show(job)}</main>`);
  await handleAutoPrint(job);
  list.shown?.(job);
}
