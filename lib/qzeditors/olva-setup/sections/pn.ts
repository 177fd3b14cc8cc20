/*
 * Builds the sick-leave section: a number drawn from a named sequence, the start and issue dates,
 * the employer and address, permitted outings, and the date of a request.
 */
import { Field, FieldDate, FieldSequence } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { today } from "../rules.ts";

export class SectionPraceNeschopnost extends Section {
  constructor() {
    // The sequence takes its settings as the fourth argument, hence the undefined in the hint's
    // place. Only date and date_vystavene have a default; the outing and request dates stay empty
    // until someone enters them.
    super("pn", "PN", "Práce neschopnosť", [
      new FieldSequence("id", "číslo", undefined, {
        name: "pn-cislo",
        defaultPattern: "`pref;A;[A-Z]{1}`{NNNNNN}",
        patchable: true,
      }),
      new FieldDate("date", "odo dňa").setDefault(today()).ofOneCase(),
      new FieldDate("date_vystavene", "Vystavené dňa").setDefault(today()).ofOneCase(),
      new Field("for", "pre zamestnávateľa").ofPatient().onNextLine(),
      new Field("adresa_pocas_PN", "Adresa počas PN").ofPatient(),
      new FieldDate("vychadzky_datum", "Vychádzky povolené od").onNextLine().ofOneCase(),
      new Field("vychadzky_od", "v čase od"),
      new Field("vychadzky_do", "do"),
      new FieldDate(
        "vyziadane_datum",
        "Dátum vyžiadania (pre tzv 400)",
        "Dátum vyžiadania pre tzv. 400",
      ).ofOneCase(),
      new Field("comment", "poznámka"),
    ]);
  }
}
