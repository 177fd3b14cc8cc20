/** Invoices and what goes with them: printed in several copies, or each in a window of its own to be kept as a PDF. */
import type { PrintJob, Switch } from "../../../shared/types/print.ts";
import { isOn } from "./format.ts";
import { html, type Markup } from "./html.ts";
import { uiCloseWindow, uiOpenPrintWindow } from "./main-window.ts";
import { openPage, type PageJob, showPage } from "./page.ts";
import { handleAutoPrint } from "./printing.ts";

export interface DocumentOptions {
  copiesCount?: number;
  separate?: Switch;
}

export interface PrintedDocument {
  /** Names the window, and with it the file. */
  title: string;
  sheets: Markup;
}

const styles = (): string =>
  Array.from(document.querySelectorAll("style"), ({ textContent }) => textContent).join("\n");

/** What doesn't fit into a sheet's list goes on on the next sheet, which is else the same. */
function continueList(sheet: Element): void {
  const list = sheet.querySelector(".continued");
  if (!list) return;
  const rows = [...list.children];
  const { bottom } = list.getBoundingClientRect();
  let first = rows.findIndex((row) => row.getBoundingClientRect().bottom > bottom + 0.5);
  // A heading stands above what it names.
  while (first > 1 && rows[first - 1]?.classList.contains("heading")) first--;
  // A row that is higher than a whole sheet stays where it is.
  if (first === 0) first = 1;
  if (first < 0 || first === rows.length) return;
  const next = sheet.cloneNode(true) as Element;
  next.querySelector(".continued")?.replaceChildren(...rows.slice(first));
  sheet.after(next);
  continueList(next);
}

/** Sheets of A4, whose text begins 18 mm from the edges. Without any document the window closes. */
export function defineDocuments<Data extends object>(
  css: string,
  documentsOf: (data: PageJob<Data & DocumentOptions>["data"]) => readonly PrintedDocument[],
): void {
  const job = openPage<Data & DocumentOptions>({ margin: 18, css });
  const documents = documentsOf(job.data);
  showPage(job, html`${documents.map(({ sheets }) => html`<div class="document">${sheets}</div>`)}`);
  for (const sheet of document.querySelectorAll(".sheet")) continueList(sheet);

  const { copiesCount, separate } = job.data;
  const style = styles();
  for (const [index, element] of [...document.querySelectorAll(".document")].entries()) {
    if (isOn(separate)) {
      const title = documents[index]?.title ?? "";
      uiOpenPrintWindow(
        { style, body: `<div class="fixed">${element.outerHTML}</div>` },
        { title, pdf: true },
      );
      element.remove();
      continue;
    }
    for (let copy = 1; copy < (Number(copiesCount) || 1); copy++) element.after(element.cloneNode(true));
  }
  if (!document.body.childElementCount) uiCloseWindow();
  else void handleAutoPrint(job as PrintJob);
}
