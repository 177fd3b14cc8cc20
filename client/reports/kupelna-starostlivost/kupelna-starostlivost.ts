/** Proposes that the patient be sent to a spa: on the official paper, which is printed with the values. */
import { measurements } from "../runtime/finding.ts";
import { withoutCode } from "../runtime/format.ts";
import {
  area,
  day,
  defineForm,
  html,
  type Markup,
  monospaced,
  type Place,
  place,
  spaced,
} from "../runtime/index.ts";
import css from "./kupelna-starostlivost.css?inline";
import { mm, paper } from "./paper.ts";

const block = (width: number, height?: number, line = 12): string =>
  `${area(mm(width), height && mm(height))}; line-height: ${line}px`;

/** In the pixels in which the paper was measured. */
const rows = [
  ["insurer", 370, 80, spaced(mm(7.8))],
  ["patient", 150, 128],
  ["rc", 145, 152, spaced(mm(7.3))],
  ["patientCode", 145, 152],
  ["telephone", 315, 152],
  // Beside it stands the postcode.
  ["address", 150, 173, block(172, 72, 23)],
  ["postcode", 350, 200],
  ["group", 175, 248],
  ["secondGroup", 207, 248],
  ["code", 402, 248, `${monospaced}; ${spaced(mm(5))}`],
  ["diagnosis", 515, 240, block(200, 24)],
  ["otherDiagnoses", 140, 268, block(250)],
  ["inpatient", 168, 299],
  ["outpatient", 247, 299],
  ["forChildren", 340, 299],
  ["urgent1", 168, 315],
  ["urgent2", 247, 315],
  ["date", 420, 315],
  ["escorted", 168, 331],
  ["alone", 247, 331],
  ["walking", 130, 578],
  ["withCrutches", 237, 578],
  ["inWheelchair", 398, 578],
  ["height", 80, 599],
  ["weight", 250, 599],
  ["pressure", 375, 599],
  ["pulse", 480, 599],
  ["history", 25, 630, block(690, 58)],
  ["examined", 260, 689],
  ["fw1", 370, 689],
  ["fw2", 410, 689],
  ["urine", 475, 690],
  ["bloodCount", 555, 690],
  ["ecg", 55, 721, block(650, 16)],
  ["otherFindings", 55, 737, block(650)],
  ["finding", 30, 805, block(670)],
  ["escortReason", 30, 937, block(670, 48)],
] as const;

const tick = html`<i class="tick"></i>`;

defineForm({
  margin: 1,
  css,
  needs: ["t-kupelna-starostlivost", "dekurz neobsahuje návrh na kúpeľnu starostlivosť"],
  copies: true,
  ownAutoprint: true,
  sheets({ data: { p, s } }, rec) {
    const proposal = rec.first("t-kupelna-starostlivost", "");
    // The value picks one of three boxes; another value, or none, leaves the three blank.
    const kind = proposal.choice("starostlivost");
    // Anything but "1" counts as unescorted, so a proposal where nothing was chosen gets its tick
    // at `alone`.
    const isEscorted = proposal.choice("sprievodca") === "1";
    const ticked = (field: Parameters<typeof proposal.choice>[0]) => proposal.choice(field) === "1" && tick;
    // Long texts are printed smaller from the start.
    const adjusted = (thresholds: string, text: Markup) =>
      html`<div class="fontAdjust-${thresholds}">${text}</div>`;
    // The body mass index is taken out because `rows` has no place for it. The other measurements
    // are spread into the values as they are, so their names must equal the keys there: height,
    // weight, pressure, pulse.
    const { bmi: _, ...measured } = measurements(rec.first("zfp", ""));
    // The keys keep their literal types, and rows of three have an undefined style. Ticks share
    // left and top with the boxes in `paper.ts`, 168 and 299 for `inpatient`, so the two tables
    // must be changed together.
    const places = rows.map(([key, left, top, style]): Place<typeof key> => [key, mm(left), mm(top), style]);
    // `rc` and `patientCode` stand at the same point, so the code is printed only when the birth
    // number is missing. The main diagnosis is split: its identifier goes into the spaced `code`,
    // and its text goes through `withoutCode` so as not to repeat it.
    return [
      html`${paper}${place(places, {
        ...measured,
        insurer: p.billTo,
        patient: html`${p.firstName} ${p.lastName}`,
        rc: p.rc,
        patientCode: !p.rc && p.code && html`<div class="code">${p.code}</div>`,
        telephone: p.telephone,
        address: [p.address, p.city].filter(Boolean).join(", "),
        postcode: p.postcode,
        group: proposal.markup("skupina_1"),
        secondGroup: proposal.markup("skupina_2"),
        code: proposal.id("hlavna_diagnoza"),
        diagnosis: withoutCode(proposal.text("hlavna_diagnoza")),
        otherDiagnoses: proposal.markup("vedla_diagnozy"),
        inpatient: kind === "ustavna" && tick,
        outpatient: kind === "ambulantna" && tick,
        forChildren: kind === "detska" && tick,
        urgent1: ticked("naliehavost_1"),
        urgent2: ticked("naliehavost_2"),
        date: day(s.time),
        escorted: isEscorted && tick,
        alone: !isEscorted && tick,
        walking: ticked("chodiacy"),
        withCrutches: ticked("mobilny"),
        inWheelchair: ticked("na_voziku"),
        history: adjusted("450-550-700", proposal.markup("anamneza")),
        examined: proposal.markup("datum"),
        fw1: proposal.markup("FW_1"),
        fw2: proposal.markup("FW_2"),
        urine: proposal.markup("moc"),
        bloodCount: proposal.markup("KO"),
        ecg: proposal.markup("EKG"),
        otherFindings: proposal.markup("ine"),
        finding: adjusted("750-950-1150", proposal.markup("nalez")),
        escortReason: proposal.markup("zdovodnenie"),
      })}`,
    ];
  },
});
