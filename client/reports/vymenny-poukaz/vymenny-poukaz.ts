/** Sends the patient to a specialist: printed whole, or onto one of two official papers. */
import { olvaToNcziId } from "../../../shared/luhn-calc.ts";
import {
  area,
  blank,
  day,
  defineForm,
  diagnosisCodes,
  html,
  isOn,
  type Markup,
  monospaced,
  type Place,
  patientNumber,
  place,
} from "../runtime/index.ts";
import css from "./vymenny-poukaz.css?inline";

/**
 * Everything either layout prints, formatted once: `whole` lays it out as a sheet with labels,
 * `onPaper` puts it into the boxes of a ready-made paper.
 */
interface Voucher {
  /** Specialist focus, on the voucher alone. */
  specialist: Markup | "";
  patient: string;
  rc: string | undefined;
  insurer: string;
  address: string;
  employer: string | undefined;
  /** None of these four where only the request is to be printed. */
  complaints: Markup | "";
  findings: Markup | "";
  therapy: Markup | "";
  diagnoses: string;
  /** The diagnoses stand above it. */
  request: Markup | "";
  /**
   * Set by an "x" in `presne`. It empties the three summaries and `diagnoses`, and moves the
   * request into a larger box of its own.
   */
  isOnlyRequest: boolean;
  /**
   * Printed by `whole` alone; the papers have no box for it.
   */
  information: Markup | "";
  date: string;
  /**
   * Empty when the install id or the record's `ts` is missing. The label "eZdravie ID:" is printed
   * even then.
   */
  number: string;
}

const text = `letter-spacing: 0.2mm; line-height: 3.5mm`;
/**
 * Style of a box for running text. The indent moves just its first line, past the label that the
 * paper has there.
 */
const piece = (width: number, height: number, indent = 0) =>
  `${text}; ${area(width, height)}; text-indent: ${indent}mm`;
const small = `${monospaced}; font-size: 0.75rem`;

/**
 * The boxes of a paper. Therapy and request have no row of their own, because `onPaper` joins them
 * into `therapyAndRequest` or puts the request alone into `onlyRequest`. The latter begins at 53
 * and is 60 high, so it covers the place of the complaints, findings, diagnoses and therapy and
 * ends at 113, above the date at 117.
 */
type Row = Place<
  | Exclude<keyof Voucher, "isOnlyRequest" | "information" | "therapy" | "request">
  | "therapyAndRequest"
  | "onlyRequest"
  | "numberLine"
>;
/** The paper has all labels. `IGAZ 202` has some of its boxes further to the right. */
const paperRows = (isIgaz: boolean): readonly Row[] => [
  ["specialist", isIgaz ? 49 : 40, isIgaz ? 13 : 15, `${small}; letter-spacing: -0.8px`],
  ["patient", 31, 19, small],
  ["rc", 31, 23.2, small],
  ["insurer", 31, 27.4, small],
  ["address", 31, 31.6, `${area(70, 8)}; font: 0.7rem Arial, sans-serif`],
  ["employer", 31, 40.4, `${small}; ${area(70)}`],
  ["complaints", 0, 52, piece(90, 10, 20)],
  ["findings", 0, 67, piece(90, 18, 20)],
  ["diagnoses", 0, 90, piece(90, 10, 10)],
  // The request stands 4 mm below the therapy, or further down when that needs more lines.
  ["therapyAndRequest", 0, 98, piece(90, 18)],
  ["onlyRequest", isIgaz ? 26 : 23, 53, piece(72.5, 60)],
  ["date", isIgaz ? 15 : 12, 117, monospaced],
  ["numberLine", isIgaz ? 15 : 12, 122],
];

/**
 * Of `therapyAndRequest` and `onlyRequest` one gets markup and the other `false`, as they share
 * the same area of the paper.
 */
const onPaper = (voucher: Voucher, isIgaz: boolean): Markup =>
  place(paperRows(isIgaz), {
    ...voucher,
    therapyAndRequest:
      !voucher.isOnlyRequest &&
      html`<div class="text therapy">${voucher.therapy}</div><div class="text needed asked">${voucher.request}</div>`,
    onlyRequest: voucher.isOnlyRequest && html`<div class="text needed">${voucher.request}</div>`,
    numberLine: html`eZdravie ID:<br>${voucher.number}`,
  });

/**
 * An empty value is returned as it is, so its label disappears with it.
 */
const paragraph = (label: string, value: Markup | string, kind = ""): Markup | "" =>
  value && html`<p class="${kind}"><b>${label}</b> ${value}</p>`;

function whole(voucher: Voucher, isPoukaz: boolean): Markup {
  // Unlike `paragraph`, this keeps the label when the value is empty.
  const row = (label: string, value: Markup | string | undefined, kind = "") =>
    html`<tr class="${kind}"><th>${label}</th><td>${value}</td></tr>`;
  return html`<header>
      <h1>${isPoukaz ? "VÝMENNÝ LIST - POUKAZ" : "VÝMENNÝ LIST"}</h1>
      <p>${isPoukaz && "na odborné vyšetrenie, ošetrenie, ústavné liečenie"}</p>
    </header>
    <table>
      ${row(isPoukaz ? "do:" : "", voucher.specialist, "specialist")}
      ${row("Meno:", voucher.patient)}
      ${row("Rod.číslo:", voucher.rc)}
      ${row("Poisťovňa:", voucher.insurer)}
      ${row("Bydlisko:", voucher.address, "address")}
      ${row("Zamestnávateľ:", voucher.employer, "employer")}
    </table>
    <section>
      ${paragraph("Subj.obtiaže:", voucher.complaints)}
      ${paragraph("Objekt.nález:", voucher.findings)}
      ${paragraph("Doterajšia liečba:", voucher.therapy)}
      ${paragraph("Dg.:", voucher.diagnoses)}
      ${paragraph(voucher.isOnlyRequest ? "" : "Požadovné:", voucher.request, "request")}
      ${paragraph("Inf. pre pacienta:", voucher.information)}
    </section>
    <footer><div>Dátum: <span class="typed">${voucher.date}</span><br>eZdravie ID:<br>${voucher.number}</div></footer>`;
}

defineForm({
  page: [210, 296],
  margin: 5,
  // With the background on, the vouchers are ordinary text that flows; otherwise they have fixed
  // places on a paper, see the end of `sheets`.
  flow: ({ background }) => isOn(background),
  css,
  needs: ["vl", "dekurz neobsahuje sekciu vl"],
  sheets({ data: { p, s, u, isPoukaz, igaz, background } }, rec) {
    // Without `isPoukaz` this is empty, and so are both the diagnoses and the "Dg.:" line above
    // the request.
    const codes = isPoukaz ? diagnosisCodes(rec, "vd").join(", ") : "";
    // One voucher for each `vl` section. The index `place` hides the imported function of that
    // name in here, and goes into the number, where it tells apart the vouchers of one record.
    return rec.all("vl", "").map((vl, place) => {
      const isOnlyRequest = vl.text("presne") === "x";
      // Empty for a voucher with the request alone, and for a record without that section.
      const summary = (code: "s" | "o" | "th") =>
        !isOnlyRequest && rec.has(code) ? rec.first(code, "").markup(code) : "";
      // An empty `text` leaves the whole request empty, its line of diagnoses included.
      const voucher: Voucher = {
        specialist: isPoukaz ? vl.markup("odbor") : "",
        patient: `${p.lastName} ${p.firstName}`,
        rc: patientNumber(p),
        insurer: String(p.billTo ?? ""),
        address: [p.address, p.city].filter(Boolean).join(", "),
        employer: p.employer,
        complaints: summary("s"),
        findings: summary("o"),
        therapy: summary("th"),
        diagnoses: isOnlyRequest ? "" : codes,
        request: vl.text("text") ? html`${codes && html`Dg.: ${codes}<br>`}${vl.markup("text")}` : "",
        isOnlyRequest,
        information: vl.text("patientInfo") ? vl.markup("patientInfo") : "",
        date: day(s.time),
        // Under the number of another moment nobody would find it.
        number: u.ispzsInstallId && s.ts ? olvaToNcziId(u.ispzsInstallId, s.ts, place) : "",
      };
      // `igaz` matters just for the second branch, where it chooses between the two sets of box
      // positions.
      return isOn(background)
        ? html`<div class="voucher">${whole(voucher, Boolean(isPoukaz))}</div>`
        : blank(102, 135, onPaper(voucher, isOn(igaz)));
    });
  },
});
