import { billto2ZP, rcDigits } from "../../../shared/clever-utils.ts";
import { starostlivost } from "../../../shared/cs.ts";
import { formatDay } from "../../../shared/date-math.ts";
import { HrHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import { validateOdMissing } from "../../../shared/hrval/hrval-od-missing.ts";
import { codeOf, isForSocPoist, sectionsOf } from "../../../shared/hrval/sections.ts";
import type { ValidationErrors } from "../../../shared/hrval/validator.ts";
import { roundAmount } from "../../../shared/money.ts";
import type { PriceBuilder } from "../../../shared/price-builder.ts";
import { fieldNumber } from "../../../shared/rule-helper.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { SectionEntry } from "../../../shared/types/record.ts";
import { giveWay } from "../../give-way.ts";
import { dateToMonthId } from "../../utils.ts";
import { factGroups } from "../facts.ts";
import { hasLaterPayer } from "../patients.ts";
import type { DavkaSummaryEntry, RecordItem, ReportedHr, ReportedPatient } from "../types.ts";
import { type Block, blocksOf, diagnosesOf, unclaimedOf } from "./blocks.ts";
import {
  type Column,
  code,
  column,
  day,
  empty,
  float,
  type Lekar,
  number,
  rowNumber,
  string,
} from "./fields.ts";
import { BulkBuilderHr, type ClaimedVisit, type HrReport } from "./hr-bulk-builder.ts";
import { jeBezdomovec, jeCudzinec, jeInyPoistenec, stripBIC } from "./insured.ts";
import { type Polozka, polozkaOf } from "./items.ts";
import { adviceOn, type Price, performance, priceOf } from "./pricing.ts";
import { ReportBuilderBase, type ReportRef } from "./report-builder.ts";
import { autoComment } from "./visit.ts";

/** What both batches of performances have in common: a line for each performance and for each of its items. */

export interface PerformanceLine {
  time: string | undefined;
  rc: string;
  meno: string;
  vd: string;
  vv: string;
  pocet: number;
  typPoistenca: string;
  body: number;
  polozka?: Polozka;
}

/** The first 16 columns; the batches name the performances differently. */
export const columns = (vykony: string): Column<PerformanceLine>[] => [
  rowNumber,
  column("deň", ({ time }) => day(time)),
  column(["r.č.", "r.č. poistenca, bič"], ({ rc }) => string(rc, 10)),
  column(["meno", "meno poistenca"], ({ meno }) => string(meno)),
  column(["VD", "diagnóza"], ({ vd }) => code(vd)),
  column(["VV", vykony], ({ vv }) => code(vv, 7)),
  column(["PV", "počet výkon"], ({ pocet }) => number(pocet)),
  column(["KZ", "kód zubu"], empty),
  column(["koef.", "koef. náročnosti"], empty),
  column(["poistenec", "typ poistenca"], ({ typPoistenca }) => string(typPoistenca, 1)),
  column("body", ({ body }) => number(body)),
  column(["pohyb", "pohyb poistenca"], empty),
  column(["PP", "pripočítateľná položka"], ({ polozka }) => string(polozka?.kod, 7)),
  column("množstvo", ({ polozka }) => float(polozka?.mnozstvo)),
  column("cena", ({ polozka }) => (polozka ? float(polozka.cena, { required: true }) : "")),
  column("náhrady", empty),
];

/** Insurers write these in lower case. */
const changeToLowerCase = ["4571A", "60B"];

const countOf = ({ data }: SectionHelper): number => Math.trunc(fieldNumber(data, "count"));

const odber =
  "299a Odber a odoslanie biologického materiálu na bakteriologické, sérologické, mykologické, virologické a parazitologické vyšetrenie";

export abstract class ReportBuilderVV<Additional extends object>
  extends ReportBuilderBase<PerformanceLine & Additional>
  implements HrReport
{
  protected abstract readonly typPoistenca: string;
  /** What the lines of the batch kind say besides; asked for each performance anew. */
  protected abstract additionalFields(): Additional;
  /** By day and name. */
  protected override readonly sortedBy = [1, 3];
  declare protected visit: ClaimedVisit;
  protected reader = new HrHelper();
  /** Supplements that were reported, by patient and day. */
  readonly #supplements = new Set<string>();

  protected override required(lekar: Lekar): { [message: string]: string } {
    return { ...super.required(lekar), "chýba typ starostlivosti lekára": lekar.typStarostlivosti };
  }

  override setCurrent(visit: ClaimedVisit): void {
    // Price rules find the points in the record, from which other batches are made too.
    const hr = { ...visit.hr, ...(visit.hr.data && { data: structuredClone(visit.hr.data) }) };
    super.setCurrent({ ...visit, hr });
    this.reader = new HrHelper(hr);
  }

  async buildRecordsFromDekurz(): Promise<void> {
    const { hr, patient, poistovna } = this.visit;
    const blocks = [...blocksOf(this.reader, hr.billTo), ...this.#generateBlocks()];
    if (blocks.length === 0) return;
    const { configHelper } = this.bulkBuilder.company;
    const cenniky = await configHelper.getPriceBuilders(hr.ownerId ?? "");
    const cennik = cenniky?.[poistovna];
    if (!cennik) {
      // A batch without rows is looked at by nobody.
      this.bulkBuilder.addError(`neznámy cenník pre ZP ${poistovna}`, hr._id, this.autoComment());
      return;
    }
    const advice = await adviceOn(this.visit, cennik, this.ref.month);
    try {
      for (const block of blocks) {
        for (const label of advice) this.addError(label, { severity: 0 });
        await this.#buildRec(block, cennik);
        await giveWay();
      }
    } catch (error) {
      this.addError((error as Error).message);
    }
    const isSpecialist = configHelper.jeLekarSecialista(hr.ownerId ?? "");
    await validateOdMissing(patient, hr, this.reader, { isSpecialist }).catch(
      ({ data }: ValidationErrors) => {
        for (const { message } of data) this.addErrorOfLastRow(message);
      },
    );
  }

  /** General practitioners are paid for taking the sample that they send to a laboratory. */
  #generateBlocks(): Block[] {
    const [vd] = diagnosesOf(this.reader);
    const { charakter, lekar } = this.visit;
    const isPaid = charakter === "N" && lekar.typStarostlivosti === starostlivost.vseobecny.code;
    if (!vd || !isPaid || sectionsOf(this.reader, "z-lab").length === 0) return [];
    const vv = new SectionHelper("vv", performance(odber, { id: "299a", idEzid: "_" }, { order: 2 }));
    return [{ vd, vv, polozky: [] }];
  }

  async #buildRec({ vd, vv, polozky }: Block, cennik: PriceBuilder): Promise<void> {
    const { hr, patient } = this.visit;
    const rc = this.#rcOfPatient();
    const pocet = countOf(vv);
    const body = roundAmount((await this.#pointsOf(vv)) * pocet, 4);
    const price = await this.#priceOf(vv.data, cennik);
    const supplement = await this.#supplementOf(vv, cennik);

    if (codeOf(vd).includes("-")) this.addError("neplatny kod pre VD");
    const kod = codeOf(vv);
    const line = {
      time: hr.time,
      rc,
      meno: `${patient.lastName ?? ""} ${patient.firstName ?? ""}`,
      vd: codeOf(vd),
      vv: changeToLowerCase.includes(kod) ? kod.toLowerCase() : kod,
      pocet,
      typPoistenca: this.typPoistenca,
      body,
      ...this.additionalFields(),
    };

    // Nothing waits or fails from here on, so no amount is left without its row.
    if (price) {
      const r = { ...price, count: pocet, code: kod, bodyCelkom: body };
      this.addFact2Group(factGroups.gSpecialnaPolozka, r);
    }
    const items = [...(supplement ? [supplement] : []), ...polozky];
    if (items.length === 0) this.addRecord(line);
    for (const [index, item] of items.entries()) {
      const polozka = item instanceof SectionHelper ? polozkaOf(item, cennik, this.addError) : item;
      if (polozka.fact) this.addFact2Group(polozka.fact.group, polozka.fact.r);
      this.addRecord({
        ...line,
        polozka,
        ...(polozka.jeCentralnyNakup && { typPoistenca: "P" }),
        // The first item brings the performance itself, the others repeat it.
        ...(index > 0 && { pocet: 0, body: 0 }),
      });
    }
  }

  /** Nothing for what costs nothing. */
  async #priceOf(section: SectionEntry, cennik: PriceBuilder): Promise<Price | undefined> {
    const tell = (message: string) => {
      this.addError(message);
      // It is missing on the invoice, so the doctor is asked about it before he closes the month.
      this.bulkBuilder.addError(message, this.visit.hr._id, this.autoComment());
    };
    const asked = { cennik, month: this.ref.month, visit: this.visit, tell };
    const price = await priceOf(section, asked);
    return price?.price ? price : undefined;
  }

  /** Foreigners and homeless persons are not reported by a birth number. */
  #rcOfPatient(): string {
    const { hr, patient, charakter } = this.visit;
    if (jeCudzinec(hr.code) || jeBezdomovec(charakter)) {
      if (!stripBIC(hr.code)) this.addError("BIČ cudzinca nie je neznáme");
      return "";
    }
    const rc = rcDigits(patient.rc);
    if (!rc) this.addError("RČ pacienta je neznáme");
    return rc;
  }

  async #pointsOf(vv: SectionHelper): Promise<number> {
    const kod = codeOf(vv);
    const body = await this.bulkBuilder.loadVykonBody(kod, this.visit.poistovna);
    if (body === undefined) this.addError("neznáme body výkonu", { comment: `VV kód: ${kod}` });
    const id = vv.data.value["id"];
    // The record holds the general points, and some insurers have their own.
    if (id) id.props = { ...id.props, propBody: body ?? id.props?.["propBody"] ?? 0 };
    return body ?? 0;
  }

  /** What the general insurer adds for some performances, once a day. */
  async #supplementOf(vv: SectionHelper, cennik: PriceBuilder): Promise<Polozka | undefined> {
    const { hr, patient, poistovna } = this.visit;
    const ipp = this.bulkBuilder.ctlPatient.getIPP(code(this.ref.month, 6), poistovna, codeOf(vv));
    if (!ipp) return undefined;
    const props = { id: ipp.code, idEzid: "00000474320@7", propBody: 0 };
    const price = await this.#priceOf(performance("", props, { count: ipp.count }), cennik);
    if (!price) return undefined;
    const key = [ipp.code, patient._id, formatDay(hr.time ?? "")].join();
    if (this.#supplements.has(key)) {
      this.addGlobalError("IPP je možné len raz za deň", this.autoComment());
      return undefined;
    }
    this.#supplements.add(key);
    return {
      kod: ipp.code,
      mnozstvo: ipp.count,
      cena: price.price * ipp.count,
      fact: { group: factGroups.gSpecialnaPolozka, r: { ...price, count: ipp.count } },
    };
  }
}

const DECEMBER = 11;

/**
 * Whether another insurer gets the claim than the patient had when he came: a card that is corrected leaves the visits
 * that were closed until then. Since when he has the insurer of his card is known of capitated patients alone. Of the
 * others it is taken to be long ago, but not in December, as insurers change on 1 January.
 */
function hadChangedInsurer(hr: ReportedHr, { billTo, _kap }: ReportedPatient): boolean {
  const zp = billto2ZP(billTo);
  if (!zp || hr.hasOwnPayer || zp === billto2ZP(hr.billTo)) return false;
  if (!_kap?.d) return toDate(hr.time).getMonth() !== DECEMBER;
  return zp === billto2ZP(_kap.zp) && toDate(_kap.d) <= toDate(hr.time);
}

export abstract class BulkBuilderVV extends BulkBuilderHr {
  protected override refOf({ hr, poistovna, charakter }: ClaimedVisit): ReportRef {
    const month = dateToMonthId(hr.time) ?? "";
    return { ownerId: hr.ownerId ?? "", month, zp: poistovna, charakterDavky: charakter || "false" };
  }

  /** Nobody pays for its performances; who pays himself has an insurer "0". */
  protected override isMissed({ data }: ReportedHr): boolean {
    return Boolean(data?.["vv"]?.length);
  }

  /** The card may have got its insurer when the visit was closed already. */
  protected override leaveSelfPayer(hr: ReportedHr, patient: RecordItem["data"]): void {
    const zp = billto2ZP(patient?.billTo);
    if (!zp || hr.hasOwnPayer || !hr.data?.["vv"]?.length) return;
    // The doctor corrects both in one dialog.
    const isOther = jeInyPoistenec(hr.code, patient?.code);
    const [known, them] = isOther
      ? [`ZP ${zp} a číslo poistenca ${patient?.code}`, "ich"]
      : [`ZP ${zp}`, "ju"];
    const tip = `dekurz nemá poisťovňu, preto sa nevykáže. Na karte je ${known}: ak ho má zaplatiť, doplňte ${them} v dekurze.`;
    this.addError(tip, hr._id, autoComment(hr, patient), 0);
  }

  protected override async check({ hr, patient, poistovna, charakter }: ClaimedVisit): Promise<string[]> {
    const findings: string[] = [];
    if (!charakter) {
      findings.push(
        "neznámy charakter dávky",
        patient.code === hr.code
          ? `nepodarilo sa určiť charakter dávky (kód pacienta: ${patient.code})`
          : `neznámy charakter dávky: kód pacienta(=${patient.code}) sa nezhoduje s kodom na dekurze`,
      );
    }
    const hasPerformances = Boolean(hr.data?.["vv"]?.length);
    // It may have been corrected on the card, or have changed since the visit.
    if (charakter && hasPerformances && jeInyPoistenec(hr.code, patient.code)) {
      const tip = `číslo poistenca na karte je iné (${patient.code}), vykáže sa z dekurzu (${hr.code}). Ak je nesprávne, opravte ho aj tam.`;
      this.addError(tip, hr._id, autoComment(hr, patient), 0);
    }
    if (hasPerformances && hadChangedInsurer(hr, patient)) {
      const tip = `poisťovňa na karte je iná (ZP ${billto2ZP(patient.billTo)}), vykáže sa z dekurzu (ZP ${poistovna}). Ak je nesprávna, opravte ju aj tam.`;
      this.addError(tip, hr._id, autoComment(hr, patient), 0);
    }
    if (hasPerformances && hasLaterPayer(hr, patient)) {
      const zp = billto2ZP(await this.run.masterState.patients.payerInYearOf(hr, patient));
      if (zp && zp !== poistovna)
        findings.push(
          `dekurz zapísaný po Novom roku má ZP ${poistovna} z dnešnej karty, ale vtedy mal pacient ZP ${zp}. Opravte ju v dekurze.`,
        );
    }
    if (hasPerformances && !hr.data?.["vd"]?.length) findings.push("dekurz s výkonmi bez diagnózy");
    findings.push(...this.#unpaidIn(hr));
    const { monthId } = this.run.masterState;
    const month = dateToMonthId(hr.time);
    if (month !== monthId) findings.push(`zly timezone! [${month} !== ${monthId}]`);
    return findings;
  }

  #unpaidIn(hr: ReportedHr): string[] {
    const { configHelper, ico } = this.company;
    const reader = new HrHelper(hr);
    const unclaimed = unclaimedOf(reader, hr.billTo).map((section) => {
      const isDrug = section.getSectionType() === "pl";
      const lack = isDrug ? "liek nemá pred sebou vykázaný výkon" : "výkon nemá pred sebou diagnózu";
      return `${lack}, preto sa nevykáže: ${codeOf(section)}`;
    });
    const uncounted = blocksOf(reader, hr.billTo).filter(({ vv }) => countOf(vv) < 1);
    const sickLeaves = configHelper.faNeedsSocPoist(ico)
      ? []
      : sectionsOf(reader, "vv").filter(isForSocPoist);
    return [
      ...unclaimed,
      ...uncounted.map(({ vv }) => `výkon bez počtu, preto sa neuhradí: ${codeOf(vv)}`),
      ...sickLeaves.map(
        (vv) => `výkon ${codeOf(vv)} sa nevykáže, lebo v nastaveniach praxe chýba Sociálna poisťovňa`,
      ),
    ];
  }

  override updateCislaFaInOwnReports(summary: DavkaSummaryEntry[]): void {
    const numbers = new Map(summary.map(({ reportKey, cisloFa }) => [reportKey, cisloFa]));
    for (const report of this.reports) report.cisloFa = numbers.get(report.start.reportKey) ?? "";
  }
}
