/*
 * Lays out the 751a batch and adds to the common performance line what this kind has besides: the
 * country and number of a foreign insured, the sex and the represented doctor. The report collects
 * these values for a visit, and the columns of the format write them behind the common ones.
 */
import { sectionsOf } from "../../../shared/hrval/sections.ts";
import { asText } from "../../../shared/scalar.ts";
import { type BatchFormat, column, empty, string } from "./fields.ts";
import { getICOCudzinca } from "./insured.ts";
import * as insurer from "./insurer-lines.ts";
import { BulkBuilderVV, columns, type PerformanceLine, ReportBuilderVV } from "./performance.ts";

/** Performances of general practitioners and all others who are no specialists. */

interface Additional {
  stat: string;
  icp: string;
  pohlavie: string;
  zastupovanyLekar: { pzs: string; kod: string };
}

/**
 * The numbers in columnDef are positions in the whole row, counted from zero and including the
 * common columns: 2 is the birth number, 17 the foreigner's number. A column put in before them
 * shifts both. Empty columns hold their place for the same reason.
 */
const format: BatchFormat<PerformanceLine & Additional> = {
  identity: insurer.identity,
  header: insurer.header,
  data: [
    ...columns("výkony"),
    column(["štát", "štát poistenca"], ({ stat }) => string(stat, 3)),
    column(["IČP", "id. číslo poistenca"], ({ icp }) => string(icp, 20)),
    column(["sex", "pohlavie"], ({ pohlavie }) => string(pohlavie, 1)),
    column(["doplatok", "suma doplatku poistenca"], empty),
    column(["PZS ZL", "PZS zastupovaného lekára"], ({ zastupovanyLekar }) =>
      string(zastupovanyLekar.pzs, 12),
    ),
    column(["ZL", "zastupovaný lekár"], ({ zastupovanyLekar }) => string(zastupovanyLekar.kod, 9)),
    column(["PZS OD", "PZS odporučajúceho lekára"], empty),
    column(["OD", "odporučajúci lekár"], empty),
    // The day of sending.
    column(undefined, empty),
  ],
  groupBy: ["zp", "charakter"],
  columnDef: { patientCode: 2, icp: 17 },
};

class Report751a extends ReportBuilderVV<Additional> {
  override readonly format = format;
  protected override readonly typPoistenca = "N";

  protected override additionalFields(): Additional {
    return {
      stat: this.getPacientStat(),
      icp: getICOCudzinca(this.visit.hr.code),
      pohlavie: this.getPohlavie(),
      zastupovanyLekar: this.#zastupovanyLekar(),
    };
  }

  /**
   * Only the first zl section counts. A visit without one gives two empty fields.
   */
  #zastupovanyLekar(): Additional["zastupovanyLekar"] {
    const [zl] = sectionsOf(this.reader, "zl");
    return { pzs: asText(zl?.getIdFromField("pzs", "id")), kod: asText(zl?.getIdFromField("id", "id")) };
  }
}

export class BulkBuilder751a extends BulkBuilderVV {
  readonly contextId = "751a";
  readonly title = "Výkony";
  protected readonly ReportBuilder = Report751a;
}
