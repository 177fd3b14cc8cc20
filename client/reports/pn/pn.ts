/** Certificates of incapacity for work, onto the social insurer's paper, of which there are two printings. */
import { buildAddress } from "../runtime/format.ts";
import { defineForm, html, isOn, type Place, place } from "../runtime/index.ts";
import css from "./pn.css?inline";

/**
 * Places the values of each pn section at fixed positions, as the lines and labels come from the
 * paper in the printer. Two tables of positions serve the two printings, and the ineRiadovanie
 * setting picks one for all sections of the record. The chosen table and an object of values keyed
 * by the same names go to place, and the result is wrapped in a box that shifts everything by the
 * user's offsets.
 */
type Row = Place<
  | "patient"
  | "rc"
  | "address"
  | "stay"
  | "employer"
  | "from"
  | "diagnosis"
  | "issued"
  | "walksFrom"
  | "walksStart"
  | "walksEnd"
>;
const hour = "font-size: 2.5mm";

const standard: readonly Row[] = [
  ["patient", 35.75, 53],
  ["rc", 130.75, 53],
  ["address", 35.75, 65],
  ["stay", 35.75, 78],
  ["employer", 35.75, 88],
  ["from", 110.75, 111],
  ["diagnosis", 55.75, 133],
  ["issued", 55.75, 139],
  ["walksFrom", 71.75, 165],
  ["walksStart", 110.75, 165, hour],
  ["walksEnd", 135.75, 165, hour],
];
/**
 * Differs from standard in the positions only: the first two rows agree, the stay rises from 78 to
 * 72 and the walks from 165 to 155. Only the from date also moves sideways, 110.75 to 107.75.
 */
const narrow: readonly Row[] = [
  ["patient", 35.75, 53],
  ["rc", 130.75, 53],
  ["address", 35.75, 63],
  ["stay", 35.75, 72],
  ["employer", 35.75, 80],
  ["from", 107.75, 100],
  ["diagnosis", 55.75, 115],
  ["issued", 55.75, 121],
  ["walksFrom", 71.75, 155],
  ["walksStart", 110.75, 155, hour],
  ["walksEnd", 135.75, 155, hour],
];

defineForm({
  margin: 5,
  css,
  needs: ["pn", "dekurz neobsahuje sekciu pn: PN"],
  sheets({ data: { p, ineRiadovanie, offsetTop, offsetLeft } }, rec) {
    // A missing or unreadable offset becomes 0, so the style stays valid: "2.5" shifts by 2.5mm,
    // while "2,5" is not a number and shifts nothing.
    const [left, top] = [Number(offsetLeft) || 0, Number(offsetTop) || 0];
    return rec.all("pn", "").map((pn) => {
      const values = place(isOn(ineRiadovanie) ? narrow : standard, {
        patient: html`${p.firstName} ${p.lastName}`,
        rc: p.rc,
        address: buildAddress(p),
        stay: pn.markup("adresa_pocas_PN"),
        employer: pn.markup("for"),
        from: pn.markup("date"),
        diagnosis: rec.before("vd", pn, "").id("id"),
        issued: pn.markup("date_vystavene"),
        walksFrom: pn.markup("vychadzky_datum"),
        walksStart: pn.markup("vychadzky_od"),
        walksEnd: pn.markup("vychadzky_do"),
      });
      return html`<div class="values" style="left: ${left}mm; top: ${top}mm">${values}</div>`;
    });
  },
});
