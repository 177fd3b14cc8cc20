/*
 * Builds the section for drugs given directly in the surgery. Quantity is counted in the unit the
 * insurer pays by, which is easily confused with ampoules or packages, so worked examples are
 * attached to the quantity field and the section's own help points the reader there.
 */
import { FieldList, FieldN, FieldR, FieldSearch, SENTENCE } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/** How to count in the unit by which the insurer pays a drug. */
const EXAMPLES = [
  "1. ak boli podané 2 ampule 35816  Ondansetron Kabi 2 mg/m, sol inj 5x4 ml, napíšte 2,  keďže ako jedna ZVJ je 1INF",
  "2. ak bolo podané 6 kvapiek (1kv. = 1 dávka = 0,05 ML) z 84304 D-AL PRICK TEST(MIX), napíšte 6",
  "3. ak boli podané 2 inj. (=6KU)14548 Neorecormon 3000 IU sol inj 6x0,3ml/3000 IU, napíšte 6, keďže 1 ZVJ=1KU.",
  "4. ak bola podaná 1 predplnená striekačka z 76247 ARANESP (=80MCG) sol .inj . 1x0,4ml,  napíšte 80",
  "5. ak bolo podané 20ml  z  40693 SCANLUX  300 sol inj 10x100ml, napíšte  20, keďže ako 1 ZVJ je 1ml",
  "6. ak bolo podané 6ml z 00502 MESOCAIN 10x10 inj1%, napíšte 6, keďže ako jedna ZVJ je jeden mililiter",
];

export class SectionAplikovanyLiek extends Section {
  constructor() {
    // The quantity starts at 1 and takes its help from EXAMPLES, each followed by a line break in
    // markup. By its hint, payoff replaces the list price when filled in, so it has no default
    // here.
    super("pl", "Podaný liek", "Liek podaný v ambulancii", [
      new FieldSearch("id", "", "", ["liek"], "@liek @pomocka amb=1 ").expandHistory("pl"),
      new FieldN("qty", "množstvo ZVJ", "množstvo podaného lieku v základnej vykazovacej jednotke")
        .notIn(SENTENCE)
        .setDefault(1)
        .info(EXAMPLES.map((example) => `${example}<br />\n`).join("")),
      new FieldR("payoff", "vlastná cena ZVJ", "ak je zadaná táto cena použije sa namiesto cenníkovej"),
      new FieldList("typ", "špecifické podmienky", "", [{ id: "P", label: "Centrálny nákup ZP" }]),
    ]);
    // This text quotes the label of the qty field, so renaming that label means changing the text
    // too.
    this.info(
      'Túto sekciu použite pre lieky podávané priamo na ambulancii. Ako určit správne množstvo ZVJ pozrite pomoc na "množstvo ZVJ" poli(skratka Ctrl+i).',
    );
  }
}
