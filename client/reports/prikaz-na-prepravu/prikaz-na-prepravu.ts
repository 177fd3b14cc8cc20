/** Orders the patient's transport there and back. */
import { buildAddress } from "../runtime/format.ts";
import {
  blank,
  defineForm,
  html,
  isOn,
  type Markup,
  patientNumber,
  place,
  separator,
} from "../runtime/index.ts";
import { back, front } from "./paper.ts";
import { fullPaper, igazPaper, type Mark, standardPaper, words } from "./places.ts";
import css from "./prikaz-na-prepravu.css?inline";

/** Crosses a word of the paper out, letter by letter. */
function cross(mark: Mark, isIgaz: boolean): Markup {
  const [, width, letters] = words[mark];
  // The IGAZ printing needs a mark of 10 mm for the seated patient instead of 9; the other words
  // keep the width given in `words`.
  const wide = mark === "seated" && isIgaz ? 10 : width;
  // `textLength` stretches or squeezes the row of x to the full width whatever the font, so
  // "chodiaca" gets 7 of them across 11 mm. The viewBox is as wide as the element in millimetres,
  // which makes one unit one millimetre.
  return html`<svg class="cross" style="width: ${wide}mm" viewBox="0 0 ${wide} 2.65">
    <text y="2" font-size="2.65" textLength="${wide}" lengthAdjust="spacingAndGlyphs">${"x".repeat(letters)}</text>
  </svg>`;
}

defineForm({
  margin: 5,
  css,
  needs: ["t-prikaz-na-prepravu", "dekurz neobsahuje príkaz na dopravu osoby zo zdravotných dôvodov"],
  copies: true,
  ownAutoprint: true,
  sheets({ data }, rec) {
    const { p, u } = data;
    // The drawn paper wins over IGAZ: with both on, the rows and the widths of the crosses are
    // those of `fullPaper`.
    const [isWhole, isIgaz, isUpright] = [isOn(data.background), isOn(data.igaz), isOn(data.horizontal)];
    const order = rec.first("t-prikaz-na-prepravu", "");
    const ability = order.choice("obmedzenia");
    const vehicle = order.choice("vozidlo");
    const isEscorted = Boolean(order.text("so_sprievodcom"));
    // Gives false where the word applies, so that it stays readable, and the cross where it does
    // not.
    const crossUnless = (mark: Mark, applies: boolean) => !applies && cross(mark, isIgaz && !isWhole);
    // While no vehicle is chosen, all five stay. With "DS" chosen, the other four are crossed out.
    const amongVehicles = (mark: Mark) => crossUnless(mark, !vehicle || vehicle === mark);

    // Ability works like the vehicle: nothing chosen crosses nothing out. The escort differs, as
    // an empty field counts as a no: its word is crossed out and a reason written for it is
    // dropped. The diagnosis is the order's own code, or else that of the `vd` before the order.
    const there = {
      patient: html`${p.firstName} ${p.lastName}`,
      rc: patientNumber(p),
      insurer: p.billTo,
      address: buildAddress(p),
      arrival: order.markup("pristavenie"),
      diagnosis: order.text("kod") || rec.before("vd", order, "").id("id"),
      escortReason: isEscorted && order.markup("odovodnenie"),
      from: order.markup("doprava_z"),
      to: order.markup("doprava_do"),
      kind: order.markup("typ"),
      reason: order.markup("dovod"),
      date: order.markup("datum"),
      doctor: u.identity.code,
      walking: crossUnless("walking", !ability || ability === "1"),
      seated: crossUnless("seated", !ability || ability === "2"),
      lying: crossUnless("lying", !ability || ability === "3"),
      escorted: crossUnless("escorted", isEscorted),
      RLP: amongVehicles("RLP"),
      RZP: amongVehicles("RZP"),
      MIJ: amongVehicles("MIJ"),
      DS: amongVehicles("DS"),
      LSPP: amongVehicles("LSPP"),
    };
    // The way back swaps the two places and leaves the arrival empty, because the time given is
    // that of the way there. The remaining values are shared.
    const andBack = { ...there, from: there.to, to: there.from, arrival: "" };

    const rows = isWhole ? fullPaper : isIgaz ? igazPaper : standardPaper;
    const sheet = (content: Markup) =>
      blank(148, 148, content, [!isUpright && "turned ", !(isIgaz && !isWhole) && "at-edge"]);
    return [there, andBack].flatMap((values) => {
      const filledIn = place(rows, values);
      // Without the drawn paper only the values are printed, one sheet for each way, as the form
      // is already on the paper.
      if (!isWhole) return [sheet(filledIn)];
      return [
        sheet(html`${front}${filledIn}`),
        separator("Obrátte príkaz na prepravu, vytláčí sa zadná strana. Tlač teraz?"),
        sheet(back),
      ];
    });
  },
});
