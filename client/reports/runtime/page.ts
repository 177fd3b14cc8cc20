/** What every report page does, whatever it shows: styles, place on the paper, printing. */
import { adjustFontSize } from "../../../shared/formatter-helper.ts";
import { setInstallation } from "../../../shared/installation.ts";
import type {
  FormOptions,
  PrintIdentity,
  PrintJob,
  PrintPatient,
  PrintPractice,
  PrintRecord,
  PrintUser,
} from "../../../shared/types/print.ts";
import { fit } from "./fit.ts";
import type { Markup } from "./html.ts";
import { uiLeaveWindow } from "./main-window.ts";
import { handlePrintOffset, printByCommand, printPage } from "./printing.ts";
import reportStyles from "./report.css?inline";

export interface Page {
  /** Width and height of the paper in millimetres. Without them it is A4. */
  page?: readonly [width: number, height: number];
  /**
   * From the paper's edges to the text, in millimetres, as a rule 10. A printer profile's offsets replace the left and
   * upper one.
   */
  margin?: number;
  /**
   * The text goes on over as many pages as it needs. Without it each sheet is one page, whose values keep their
   * places to a fraction of a millimetre; what passes the paper's edge is cut off. A form that is either printed whole
   * or onto official paper asks its settings.
   */
  flow?: true | ((options: FormOptions) => boolean);
  css?: string;
}

/** The job as a page reads it: whoever is missing in it is there, but empty. */
export interface PageJob<Options extends object = FormOptions> extends PrintJob {
  data: Options & {
    p: PrintPatient;
    s: PrintRecord & { time: string };
    u: PrintUser & { identity: PrintIdentity & { pzs: PrintPractice } };
  };
}

function addStyle(text: string): void {
  const style = document.createElement("style");
  style.textContent = text;
  document.head.append(style);
}

const paper = ({ page: [width, height] = [210, 297], margin = 10 }: Page, flow: boolean): string =>
  // Only an important margin outlasts the rule of a printer profile, which comes last.
  `@page { size: ${width}mm ${height}mm; margin: ${flow ? `${margin}mm` : "0 !important"}; }
  :root { --page-width: ${width}mm; --page-height: ${height}mm; --page-margin: ${margin}mm; }`;

/** Call it first: until the page has its styles it would jump. */
export function openPage<Options extends object>(page: Page): PageJob<Options> {
  const job = (globalThis as unknown as { qzprint: PrintJob<Options> }).qzprint;
  const { flow = false } = page;
  const flows = typeof flow === "function" ? flow((job.data ?? {}) as FormOptions) : flow;
  addStyle(reportStyles);
  addStyle(paper(page, flows));
  if (page.css) addStyle(page.css);
  document.documentElement.classList.toggle("fixed", !flows);
  setInstallation(job.installation);
  addEventListener("keydown", (event) => {
    if (event.key === "Escape") uiLeaveWindow();
    else if (event.key === "F5" || (event.ctrlKey && event.key.toLowerCase() === "p")) {
      // F5 prints here as everywhere. Reloaded, the window would show the whole program.
      event.preventDefault();
      void printPage(job);
    }
  });
  printByCommand(job);
  const { u, p = {}, s = {} } = job.data ?? {};
  const identity = { ...u?.identity, pzs: { ...u?.identity?.pzs } };
  return { ...job, data: { ...(job.data as Options), p, s: { time: "", ...s }, u: { ...u, identity } } };
}

/** Ten centimetres in pixels */
const TALL = 378;

/** A row moves to the next sheet as a whole. A tall one would leave half of its own sheet empty, so that one breaks. */
function breakTallRows(): void {
  for (const element of document.querySelectorAll<HTMLElement>(":root:not(.fixed) .sheet *, .lab-table")) {
    if (element.offsetHeight > TALL) element.style.breakInside = "auto";
  }
}

/** Smaller letters can't be read. */
const SMALLEST_TABLE = 0.4;

/**
 * In tables of a record that are wider than their paper, long words break. A number that breaks is read as another one:
 * where that isn't enough, the table gets smaller.
 */
function fitWideTables(): void {
  for (const record of document.querySelectorAll<HTMLElement>(".dekurz:has(table)")) {
    // In the window a sheet has the page's own margins, not those of the printer profile.
    if (record.closest(".sheet"))
      record.style.width = "calc(100% + var(--page-margin) - var(--print-left, var(--page-margin)))";
    // Columns of a list would make room for it.
    record.style.contain = "inline-size";
    const { right } = record.getBoundingClientRect();
    for (const table of record.querySelectorAll("table")) {
      const isWide = (): boolean => table.getBoundingClientRect().right > right + 1;
      const breakWords = (longest: number, name: string): void => {
        for (const cell of table.querySelectorAll("td, th")) {
          const words = cell.textContent?.split(/\s+/) ?? [];
          if (words.some(({ length }) => length > longest)) cell.classList.add(name);
        }
      };
      if (isWide()) breakWords(10, "broken");
      for (let scale = 0.95; isWide() && scale >= SMALLEST_TABLE; scale -= 0.05) {
        table.style.setProperty("zoom", String(scale));
      }
      if (isWide()) breakWords(1, "narrow");
    }
    record.removeAttribute("style");
  }
}

/** Replaces the window's loading indicator, too. Gives the texts that are too long for their places, and cut. */
export function showPage(job: PageJob<object>, body: Markup): HTMLElement[] {
  document.body.innerHTML = body.markup;
  adjustFontSize();
  handlePrintOffset(job);
  fitWideTables();
  breakTallRows();
  // biome-ignore lint/suspicious/noFocusedTests: no test
  return fit();
}
