/** Drugs on the blanks that pharmacies take, two on each where they may share one. */
import { prescriptionBarcode } from "../runtime/barcode.ts";
import {
  area,
  blank,
  day,
  defineForm,
  html,
  isOn,
  type Markup,
  monospaced,
  patientNumber,
  place,
  spaced,
} from "../runtime/index.ts";
import type { PageJob } from "../runtime/page.ts";
import { lines, missing, payerBoxes, smallMonospaced } from "../runtime/prescription.ts";
import type { RecordReader } from "../runtime/record.ts";
import css from "./recept.css?inline";
import { type Item, type Slip, slipsOf } from "./slips.ts";

const boxes = `${monospaced}; ${spaced(2)}`;
const large = "font-size: 4mm";

/** The doctor in whose place this one prescribes. */
function substituted(rec: RecordReader): { doctor: string; practice: string } | undefined {
  const zl = rec.first("zl", "");
  const doctor = zl.id("id");
  // Without an id nobody is substituted, and callers can test the result itself.
  return doctor ? { doctor, practice: zl.id("id", "pzs") } : undefined;
}

/**
 * A missing code is marked on the blank only where one is due. A compounded drug, or one
 * prescribed by its substance, leaves the boxes empty instead.
 */
const codeOf = ({ code, needsCode }: Item): string | Markup => code || (needsCode ? missing : "");

/**
 * Fills a blank with one or two items. Payer and barcode are read from the first alone, which
 * holds because `pair` gives an item with a barcode its own blank, and because insured and paid
 * items are paired separately. The codes at the top are those of the substituted doctor, if there
 * is one, otherwise the user's own.
 */
function front(
  { data: { p, s, u, pzshide } }: PageJob,
  rec: RecordReader,
  [first, second]: readonly [Item, Item?],
): Markup {
  const { doctor, practice } = substituted(rec) ?? {
    doctor: u.identity.code,
    practice: u.identity.pzs.code,
  };
  // The rows depend on each other: the text starts at 59 and is 45 high, so it ends at 104, just
  // above the boxes of the second item at 107. With two items, the first one's note stands between
  // their texts; a single item has its note after the barcode.
  return place(
    [
      ["paidByPatient", 67, 45, `${monospaced}; font-weight: bold; ${area(20)}`],
      ["doctor", 65, 9, large],
      ["practice", 65, 12.5, large],
      ["payer", 29, 19, boxes],
      ["patient", 6, 28, area(56)],
      ["rc", 63, 28],
      ["address", 6, 38, area(96)],
      ["diagnosis", 6, 47, boxes],
      ["code", 32, 47, boxes],
      ["text", 0, 59, `${area(88, 45)}; ${smallMonospaced}`],
      ["secondDiagnosis", 6, 107, boxes],
      ["secondCode", 32, 107, boxes],
      ["date", 8, 112],
    ],
    {
      paidByPatient: first.isPaidByPatient && "HRADÍ PACIENT",
      doctor,
      practice: !isOn(pzshide) && practice,
      payer: !first.isPaidByPatient && payerBoxes(s.billTo),
      patient: [`${p.lastName} ${p.firstName}`, p.title].filter(Boolean).join(", "),
      rc: patientNumber(p),
      address: [p.address && `${p.address},`, p.city && `${p.city},`, p.postcode].filter(Boolean).join(" "),
      diagnosis: first.diagnosis || missing,
      code: codeOf(first),
      text: html`<div class="text">${lines(first.lines)}${
        second && html`${first.note && html`<br>${first.note}`}<br><br>${lines(second.lines)}`
      }</div>${first.barcode && prescriptionBarcode(first.barcode)}${!second && first.note}`,
      secondDiagnosis: second && (second.diagnosis || missing),
      secondCode: second && codeOf(second),
      date: day(s.time),
    },
  );
}

/**
 * Names the doctor who really signs, while the front carries the codes of the one he stands in
 * for. Recommendations come first, and each ends with an empty line to set it apart from what
 * follows.
 */
function back({ u: { identity } }: PageJob["data"], rec: RecordReader, items: Slip["items"]): Markup {
  const { pzs } = identity;
  // The second item of a blank may be undefined, which `item?.` turns into no lines.
  const recommendations = items.flatMap((item) =>
    item?.recommendation.length ? ["Odporúčajúci lekár:", ...item.recommendation, ""] : [],
  );
  const substitute = [
    "Zastúpený lekárom:",
    `[${identity.code}/${pzs.code}] ${identity.name}`,
    pzs.name ?? "",
    [pzs.reg_street, pzs.reg_city, pzs.reg_zip].join(", "),
  ];
  return place([["text", 6, 28, `${area(85)}; font-size: 90%`]], {
    text: lines([...recommendations, ...(substituted(rec) ? substitute : [])]),
  });
}

/**
 * Looking at the first item is enough for the class, since a controlled drug shares its blank with
 * no other.
 */
const draw = (job: PageJob, rec: RecordReader, { side, items }: Slip): Markup =>
  blank(
    105,
    148,
    side === "front" ? front(job, rec, items) : back(job.data, rec, items),
    items[0].isControlled && "controlled",
  );

defineForm({
  css,
  needs: [["r", "r-ml", "r-p", "r-o"], "dekurz neobsahuje žiadny recept"],
  ownAutoprint: true,
  // The list mixes blanks with questions and problems. Only blanks have a `side`; the others pass
  // through unchanged and keep their position, which decides when the printer pauses.
  sheets: (job, rec) =>
    slipsOf(rec, job.data.m, Boolean(substituted(rec))).map((item) =>
      "side" in item ? draw(job, rec, item) : item,
    ),
});
