/** The patient's newest records, onto the card where the last print ended. */
import { lvToText } from "../../../shared/dekurz-to-text.ts";
import { dateTimeSlovak } from "../../../shared/time-helper.ts";
import type { CardOptions, PrintData, PrintRecord } from "../../../shared/types/print.ts";
import { buildAddress, diagnosisCodes, isOn, patientNumber } from "../runtime/format.ts";
import { cleanMarkup, html, type Markup } from "../runtime/html.ts";
import { printingHost, uiAsPdf, uiCloseWindow, uiUpdateCurrentPatientInfo } from "../runtime/main-window.ts";
import { openPage, type PageJob, showPage } from "../runtime/page.ts";
import { everythingLoaded } from "../runtime/printing.ts";
import { RecordReader } from "../runtime/record.ts";
import { codeList, consentText, recordBody, recordStyles } from "../runtime/record-print.ts";
import { endOfText, headerHeight, type Paper, pageStyle } from "./paper.ts";
import css from "./zaznam-vysetrenia.css?inline";

type Card = CardOptions & Pick<PrintData, "sessions">;
type Job = PageJob<Card>;

/** Diagnoses and results stand in the record's first and last line. */
const ELSEWHERE = ["vd", "b-lv", "lv", "pl"];
/** Below it begins a fresh sheet. */
const LOWEST_START = 200;

/**
 * Its two tables have four rows, the number of lines `headerHeight` reckons with. Another row
 * would need more height there, or it would not fit into the picture above the page.
 */
const header = ({ u: { identity }, p }: Job["data"]): Markup =>
  html`<table class="doctor">
      <tr><td><b>${identity.name}</b></td><td>${identity.type}</td></tr>
      <tr><td>${[identity.pzs.street, identity.pzs.city].filter(Boolean).join(", ")}</td><td></td></tr>
    </table>
    <table>
      <tr>
        <td><small>Meno pacienta:</small> ${[p.title, p.firstName, p.lastName].filter(Boolean).join(" ")}</td>
        <td><small>Rodné číslo:</small> ${patientNumber(p)}</td>
      </tr>
      <tr>
        <td><small>Adresa pobytu:</small> ${buildAddress(p)}</td>
        <td><small>Poisťovňa:</small> ${p.billTo}</td>
      </tr>
    </table>`;

/**
 * One record: diagnoses and time in the heading, then the body, then the results. `ELSEWHERE`
 * names the sections for `recordBody`, as they are printed here already.
 */
function block(record: PrintRecord): Markup {
  const rec = new RecordReader(record);
  const diagnoses = diagnosisCodes(rec, "td", "vd");
  const results = lvToText(record.data ?? {});
  return html`<article>
    <h1>
      ${diagnoses.length > 0 && html`<span class="diagnoses"><b>Dg:</b> ${codeList(diagnoses)}</span>`}
      <b>${dateTimeSlovak(record.time ?? "")}</b> ${record["title"] as string | undefined}
    </h1>
    ${recordBody(record.content, ELSEWHERE)}
    ${results && html`<p><b>Lab.vys.:</b> ${cleanMarkup(results)}</p>`}
  </article>`;
}

function remember({ data }: Job, posTop: number): void {
  const { toTime, lastTime, lastResultTs, recent, patientCode } = data;
  // A print up to a chosen time leaves the remembered place alone. The negated comparison also
  // catches NaN and a missing position, which `posTop < 0` would let through.
  if (toTime || !patientCode || !(posTop >= 0)) return;
  // Up to the next tenth, so the following print doesn't begin inside the last line: 83.21 becomes
  // 83.3. Above `LOWEST_START` it becomes 0, a new sheet with a header.
  const rounded = Math.ceil(posTop * 10) / 10;
  const place = {
    posTop: rounded > LOWEST_START ? 0 : rounded,
    lastFromTime: lastTime,
    lastResultTs,
    recent,
  };
  uiUpdateCurrentPatientInfo({ print: { "zaznam-vysetrenia": place } }, patientCode, data.u.ci);
}

function printOnHost(job: Job, { left, top }: Paper, end: number): void {
  // The finished page is handed over as HTML; with its scripts it could start printing the card
  // again.
  for (const script of document.querySelectorAll("script")) script.remove();
  const printer = job.printerProfile ? job.printerProfile.printerId : undefined;
  const options = {
    format: "A4" as const,
    border: { top: `${top}mm`, right: "10mm", bottom: "10mm", left: `${left}mm` },
    ...(printer ? { deviceName: printer } : {}),
  };
  uiAsPdf(document.documentElement.outerHTML, options, (answer) => {
    // Without an answer nothing is remembered, and the next print starts from the old place.
    if (!answer) return;
    // The host's own position goes before the one measured here.
    remember(job, answer.posTop ?? end);
    if (answer.close) setTimeout(uiCloseWindow, 300);
  });
}

function printInBrowser(job: Job, end: number): void {
  window.print();
  // `print` doesn't tell whether anything came out, so the user is asked. A "no" keeps the old
  // place and leaves the window open.
  if (!window.confirm("Sú záznamy vytlačené na karte?")) return;
  remember(job, end);
  uiCloseWindow();
}

async function printCard(): Promise<void> {
  const job = openPage<Card>({ flow: true, css: recordStyles + css });
  const { posTop, fontSize, addSuhlas, sessions = [] } = job.data;
  const { x = 10, y = 10 } = job.printerProfile || {};
  const height = headerHeight(fontSize);
  // `posTop` is counted from the upper border and the header's height is part of it, so it is
  // taken off here. At 10 points the header has 24.2 mm, and a `posTop` of 83.3 leaves 59.1 mm of
  // used paper; a `posTop` of 0 gives 0, and the header is printed.
  const paper: Paper = {
    left: x,
    top: y,
    fontSize,
    header: header(job.data),
    startAt: Math.max(0, posTop - height),
  };
  const blocks = sessions.filter(({ content }) => content).map(block);
  await showPage(
    job,
    html`${await pageStyle(paper, css)}
      <main>
        <div class="used"></div>
        ${blocks}
        ${isOn(addSuhlas) && html`<article class="${paper.startAt ? "continued" : ""}">${consentText}</article>`}
      </main>`,
  );
  // Pictures still loading would change the height of the text, so this has to come before
  // `endOfText`.
  await everythingLoaded();
  const end = endOfText(paper);
  if (printingHost) printOnHost(job, paper, end);
  else printInBrowser(job, end);
}

void printCard();
