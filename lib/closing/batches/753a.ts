/*
 * Writes lines of performances: the columns of the shared performance batch, then who sent the
 * patient and what identifies the patient. For the current visit, additionalFields reads the first
 * "od" section, notes what is missing there as errors, and returns the values that the columns of
 * format write. An error doesn't hold the values back; they are returned as far as they are known.
 */
import type { SectionHelper } from "../../../shared/hr-helper.ts";
import { sectionsOf } from "../../../shared/hrval/sections.ts";
import { asText } from "../../../shared/scalar.ts";
import { type BatchFormat, column, date, empty, string } from "./fields.ts";
import { getICOCudzinca } from "./insured.ts";
import * as insurer from "./insurer-lines.ts";
import { BulkBuilderVV, columns, type PerformanceLine, ReportBuilderVV } from "./performance.ts";

/** Performances of specialists, with the reason for which the patient came. */

interface Additional {
  /** Code of the reason; "O": sent by a doctor. */
  typOdosielatela: string;
  /** Empty unless a doctor sent the patient. */
  odosielajuciLekar: { pzs: string; kod: string; datum: string };
  stat: string;
  icp: string;
  pohlavie: string;
}

/**
 * The order of the columns is the order of the fields in a line, so a column put in before IČP
 * also moves the position 20 in columnDef.
 */
const format: BatchFormat<PerformanceLine & Additional> = {
  identity: insurer.identity,
  header: insurer.header,
  data: [
    ...columns("výkonov"),
    column(["typ OD", "typ odosielateľa"], ({ typOdosielatela }) => string(typOdosielatela, 1)),
    column(["PZS OD", "kód pzs odosielateľa"], ({ odosielajuciLekar }) => string(odosielajuciLekar.pzs, 12)),
    column(["OD", "kód lekára - odosielateľa"], ({ odosielajuciLekar }) => string(odosielajuciLekar.kod, 9)),
    column(["štát", "štát poistenca"], ({ stat }) => string(stat, 3)),
    column(["IČP", "id. číslo poistenca"], ({ icp }) => string(icp, 20)),
    column(["sex", "pohlavie"], ({ pohlavie }) => string(pohlavie, 1)),
    column(["VL", "dátum žiadanky, výmenného lístka"], ({ odosielajuciLekar }) =>
      date(odosielajuciLekar.datum),
    ),
    column(["PZS ODP", "PZS odporučajúceho lekára"], empty),
    column(["ODP", "odporučajúci lekár"], empty),
    column(["sek.D", "kód pridruženej diagnózy"], empty),
    column(["doplatok", "suma doplatku poistenca"], empty),
    column(["hosp.ID", "id hospitalizačného prípadu"], empty),
    // Stands for nothing, but lets each line end with a separator.
    column(undefined, empty),
  ],
  groupBy: ["zp", "charakter"],
  columnDef: { patientCode: 2, icp: 20 },
};

/**
 * Shared by the lines without a sending doctor, so it must not be changed in place.
 */
const noDoctor = { pzs: "", kod: "", datum: "" };

class Report753a extends ReportBuilderVV<Additional> {
  override readonly format = format;
  protected override readonly typPoistenca = "";

  protected override additionalFields(): Additional {
    // Without such a section od is undefined and the type of sender comes out empty, which is told
    // below.
    const [od] = sectionsOf(this.reader, "od");
    const typOdosielatela = asText(od?.getPropertyValueFromField("reason")).toUpperCase();
    if (!typOdosielatela) this.addError("chýba typ odosielateľa! (sekcia OD)");
    if (typOdosielatela === "V")
      this.addError('špecialista nemôže mať v sekcii OD dôvod V ("na základe výmenného lístku")');
    // The doctor is read just for "O", so with another reason a missing doctor or date raises no
    // error. A small "o" counts too, thanks to the upper case above.
    return {
      typOdosielatela,
      odosielajuciLekar: od && typOdosielatela === "O" ? this.#odosielajuciLekar(od) : noDoctor,
      stat: this.getPacientStat(),
      icp: getICOCudzinca(this.visit.hr.code),
      pohlavie: this.getPohlavie(),
    };
  }

  #odosielajuciLekar(od: SectionHelper): Additional["odosielajuciLekar"] {
    const pzs = asText(od.getIdFromField("pzs", "reason"));
    const kod = asText(od.getIdFromField("id", "reason"));
    const datum = asText(od.getPropertyValueFromField("datum"));
    // An empty text comes back both for a missing value and for one that is no date, so one check
    // covers the two.
    if (!date(datum)) {
      this.addGlobalError(
        "chýba dátum odoslania lekárom alebo je v nesprávnom formáte",
        "dátum odoslania lekárom chýba alebo je v nesprávnom formáte",
      );
    }
    if (!pzs || !kod) this.addError("v sekcii OD musí byť vyplnený lekár zaradený do PZS");
    // The date goes on as it was typed; its column turns it into digits.
    return { pzs, kod, datum };
  }
}

export class BulkBuilder753a extends BulkBuilderVV {
  readonly contextId = "753a";
  readonly title = "Vykazovanie výkonov v špecializovanej zdravotnej starostlivosti (753a)";
  protected readonly ReportBuilder = Report753a;
}
