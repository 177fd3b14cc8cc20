import { htmlToText } from "../../../shared/html-text.ts";
import type { FormOptions } from "../../../shared/types/print.ts";
import { html, type Markup } from "./html.ts";
import { openPage, type Page, type PageJob, showPage } from "./page.ts";
import { handleAutoPrint, SEPARATOR } from "./printing.ts";
import { RecordReader } from "./record.ts";

/** Parts a printout: what follows is printed when the question was answered, perhaps on other paper. */
class Separator {
  readonly question: string;
  constructor(question: string) {
    this.question = question;
  }
}
export const separator = (question: string): Separator => new Separator(question);

/** Something for the doctor to mend first: he reads it, and the page does not print by itself. */
class Problem {
  readonly text: string;
  constructor(text: string) {
    this.text = text;
  }
}
export const problem = (text: string): Problem => new Problem(text);

export interface Form<Options extends object = FormOptions> extends Page {
  /** The section, or one of several, without which there is nothing to print, and what the doctor reads then. */
  needs?: readonly [code: string | readonly string[], refusal: string];
  /** Prints as many copies as its settings ask for. */
  copies?: true;
  /** A switch in its settings decides whether it prints by itself, and not the print's definition. */
  ownAutoprint?: true;
  /** Stays in its place, whatever the printer profile says. */
  ignoresOffset?: true;
  /** What is printed, in its order. The same job always gives the same sheets. */
  sheets(job: PageJob<Options>, rec: RecordReader): readonly (Markup | Separator | Problem)[];
}

const toMarkup = (item: Markup | Separator): Markup =>
  item instanceof Separator
    ? html`<div class="${SEPARATOR}">${item.question}</div>`
    : html`<section class="sheet"><div class="area">${item}</div></section>`;

/** The doctor finds a text in his record by its beginning: "Perindopril 10 mg 1-0-0 Bisoprolol 5 mg…". */
function beginningsOf(texts: readonly string[]): string {
  const beginnings = texts.flatMap((one) => {
    const text = one.replace(/\s+/g, " ").trim();
    const [start] = /^.{1,40}(?= |$)|^.{40}/.exec(text) ?? [];
    if (!start) return [];
    return start === text ? `„${text}“` : `„${start}…“`;
  });
  return [...new Set(beginnings)].join(", ");
}

/** Fills the window with the form that its job asks for, and prints it when the job says so. */
export function defineForm<Options extends object = FormOptions>(form: Form<Options>): void {
  const job = openPage<Options>(form);
  const rec = new RecordReader(job.data.s);
  const [codes, refusal] = form.needs ?? [];
  const isThere = !codes || [codes].flat().some((code) => rec.has(code));
  const items = isThere ? form.sheets(job, rec) : [];
  // Its sections may all have been left empty.
  if (!items.length) {
    showPage(job, html`<p class="refusal">${refusal}</p>`);
    return;
  }

  const problems = new Set(items.flatMap((item) => (item instanceof Problem ? item.text : [])));
  const sheets = items.flatMap((item) => (item instanceof Problem ? [] : toMarkup(item)));
  const { copiesCount, autoprint } = job.data as FormOptions;
  const copies = (form.copies && Number(copiesCount)) || 1;
  const asked = form.ownAutoprint ? autoprint : job.autoPrint;
  const profile = job.printerProfile ?? false;
  const cut = showPage(
    {
      ...job,
      printerProfile: profile && form.ignoresOffset ? { printerId: profile.printerId ?? null } : profile,
    },
    html`${Array.from({ length: copies }, () => sheets)}`,
  );
  const leftOut = beginningsOf(rec.leftOut);
  if (leftOut) problems.add(`Na tlačive je len prvá z viacerých sekcií. Chýba: ${leftOut}.`);
  if (cut.length) {
    const texts = cut.map(({ innerHTML }) => htmlToText(innerHTML));
    problems.add(`Na tlačivo sa nezmestí celý text: ${beginningsOf(texts)}.`);
  }
  void handleAutoPrint({ ...job, autoPrint: asked && !problems.size && !rec.isIncomplete });
  // Behind the question the doctor sees the form that it is about, once that is painted.
  if (problems.size) requestAnimationFrame(() => setTimeout(() => alert([...problems].join("\n"))));
}
