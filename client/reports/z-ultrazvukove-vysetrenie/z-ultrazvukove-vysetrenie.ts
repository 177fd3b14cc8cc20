/** Request for an ultrasound examination: a sheet of its own, or the official one. */
import {
  area,
  blank,
  day,
  defineForm,
  html,
  isOn,
  type Markup,
  patientNumber,
  place,
  requestedDiagnosis,
  separator,
} from "../runtime/index.ts";
import { otherRequests } from "../runtime/other-requests.ts";
import type { PageJob } from "../runtime/page.ts";
import type { SectionReader } from "../runtime/record.ts";
import { qzRenderFooter, qzRenderHeader, requestRows, requestStyles } from "../runtime/request-sheet.ts";
import { back, front } from "./paper.ts";
import css from "./z-ultrazvukove-vysetrenie.css?inline";

/**
 * Ties the reader to this section, so the field names asked of it below are checked by the
 * compiler.
 */
type Request = SectionReader<"z-ultrazvukove-vysetrenie">;

/**
 * The sheet for every version but 2. It asks the same questions as the official paper, but its
 * rows grow with the answers instead of being held in boxes.
 */
const simple = (data: PageJob["data"], request: Request, diagnosis: Markup): Markup =>
  html`<div class="qzziadanka">
    ${qzRenderHeader(data, "Sprievodný list na ultrazvukové vyšetrenie")}
    ${requestRows([
      ["Diagnóza podstatná pre vyšetrenie:", diagnosis],
      ["Anamnéza:", request.markup("anamneza")],
      ["Výsledky laboratórnych, resp. iných vyšetrení:", request.markup("vysledky")],
      [
        "Výsledky predchádzajúcich ultrazvukových (resp. angio, ERCP, PTC, CT, RTG) vyšetrení:",
        request.markup("pred"),
      ],
      ["Požadované ultrazvukové vyšetrenie:", request.markup("predmet")],
      ["Čo očakávate od ultrazvukového vyšetrenia:", request.markup("ocakavanie")],
    ])}
    ${qzRenderFooter(data)}
  </div>`;

const lines = "line-height: 3.5mm";
/**
 * A box over the full width, from 22 to 190, whose first line leaves room for the label. The
 * history has an indent of 24: its first line begins at 22 + 24 = 46, beside "Anamnéza:", and the
 * next ones return to 22.
 */
const wide = (height: number, indent: number) =>
  `${area(168, height)}; ${lines}; letter-spacing: 0.2mm; text-indent: ${indent}mm`;

/**
 * The values alone, without labels, so that they fit both a preprinted paper and the drawn
 * `front`. The heights are chosen to meet: the history ends at 43 + 6 = 49, where the subject
 * begins, the earlier results at 76 + 33 = 109, where the question begins, and that one at 109 +
 * 13 = 122, on the line of the date. A higher box would run into its neighbour.
 */
const official = ({ p, s, u: { identity } }: PageJob["data"], request: Request, diagnosis: Markup): Markup =>
  place(
    [
      ["patient", 50, 23],
      ["rc", 128, 23],
      ["insurer", 178, 23],
      ["doctor", 63, 30],
      ["telephone", 159, 30],
      ["diagnosis", 73, 36, `${area(118, 7)}; ${lines}`],
      ["history", 22, 43, wide(6, 24)],
      ["subject", 60, 49, `${area(130, 6.5)}; ${lines}`],
      ["results", 22, 56, wide(15, 61)],
      ["before", 60, 76, `${area(130, 33)}; ${lines}`],
      ["question", 22, 109, wide(13, 61)],
      ["date", 32, 122],
    ],
    {
      patient: html`${p.firstName} ${p.lastName}`,
      rc: patientNumber(p),
      insurer: p.billTo,
      doctor: identity.name,
      telephone: identity.pzs.tel,
      diagnosis,
      history: request.markup("anamneza"),
      subject: request.markup("predmet"),
      results: request.markup("vysledky"),
      before: request.markup("pred"),
      question: request.markup("ocakavanie"),
      date: day(s.time),
    },
  );

defineForm({
  margin: 5,
  // Must agree with the test in `sheets`, since the official paper has fixed places and the other
  // sheet flows. A missing version becomes NaN, which is not 2, and so gets the flowing sheet.
  flow: ({ version }) => Number(version) !== 2,
  css: requestStyles + css,
  needs: ["z-ultrazvukove-vysetrenie", "dekurz neobsahuje sekciu z-ultrazvukove-vysetrenie"],
  sheets({ data }, rec) {
    const request = rec.first("z-ultrazvukove-vysetrenie", "");
    const diagnosis = requestedDiagnosis(rec, request, "dg").text;
    const others = otherRequests(rec, "z-ultrazvukove-vysetrenie");
    if (Number(data.version) !== 2) return [...others, simple(data, request, diagnosis)];
    const values = official(data, request, diagnosis);
    // Without the background the paper already has its labels, so just the values are printed and
    // there is no back.
    if (!isOn(data.background)) return [...others, blank(210, 148, values, "official")];
    // The separator stands between front and back because the sheet has to be turned over by hand
    // before the second side is printed.
    return [
      ...others,
      blank(210, 148, html`${front}${values}`, "official"),
      separator("Obrátte sprievodný list pre ultrazvuk, vytláčí sa zadná strana. Tlač teraz?"),
      blank(210, 148, back, "official"),
    ];
  },
});
