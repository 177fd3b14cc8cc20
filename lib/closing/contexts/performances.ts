/*
 * Turns a month's performance batches into invoices to insurers. `make` first reports what looks
 * odd in the settings, then leaves the records to the parent class. `createFa` gets the summary of
 * the batches, adds entries for doctors who only have capitated patients, groups them all and
 * makes an invoice for each group whose insurer is set up as a customer. Capitation comes from the
 * "kap" context, which has to be among the collected ones and already made.
 */
import { billto2ZP, getTypStarostlivostiLekara } from "../../../shared/clever-utils.ts";
import { starostlivost } from "../../../shared/cs.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { byText } from "../../lists.ts";
import { createLogger } from "../../logger.ts";
import type { Payer } from "../../practice/types.ts";
import { monthToString, parsePzsKodFromIdentity } from "../../utils.ts";
import { autoComment } from "../batches/visit.ts";
import { changedVariables, type Finding, unusedVariables } from "../price-variables.ts";
import type { DavkaSummaryEntry, RecordItem } from "../types.ts";
import { DavkaKapStav } from "./capitation.ts";
import { InvoiceRows } from "./invoice-rows.ts";
import type { GroupSummary } from "./logs.ts";
import { DavkaReportHrs, type Invoice } from "./records.ts";

/** Batches that go onto one invoice. */
interface Group {
  zp: string;
  /** The company's part of the provider codes. */
  pzsIcoPart: string;
  /**
   * Kind of insured persons, empty if the entry has none. Only "N" brings capitation and the
   * catchment sum onto the invoice.
   */
  charakterDavky: string;
  reports: DavkaSummaryEntry[];
}

const log = createLogger("uzavierka");

const pzsOf = (identity: string): string => parsePzsKodFromIdentity(identity) || "";
/**
 * The first six characters of the provider code: "P99999010101" gives "P99999". An identity
 * without a code gives an empty string, so all such entries share one part.
 */
const icoPartOf = (identity: string): string => pzsOf(identity).slice(0, 6);

function groupsOf(summary: DavkaSummaryEntry[]): Group[] {
  const groups = new Map<string, Group>();
  for (const entry of summary) {
    const { zp, charakterDavky = "" } = entry;
    const pzsIcoPart = icoPartOf(entry.ref.ownerId);
    // The order of the parts also decides the order of the invoices, as the groups are sorted by
    // this key: provider part first, then insurer, then kind.
    const key = [pzsIcoPart, zp, charakterDavky].join("|");
    const group = groups.get(key) ?? { zp: String(zp), pzsIcoPart, charakterDavky, reports: [] };
    groups.set(key, group);
    group.reports.push(entry);
  }
  return [...groups].sort(([a], [b]) => byText(a, b)).map(([, group]) => group);
}

/** Shown as markup, so what the settings say is escaped. */
function openingOf({ contractId, contractDate }: Payer, charakter: string, monthId: string): string {
  const contract = contractId ? ` č.${escapeHtml(contractId)} ` : "";
  // The date belongs to the contract number and is left out without it.
  const date = contractId && contractDate ? `zo dňa: ${escapeHtml(contractDate)}` : "";
  const whose = charakter === "E" ? "EU" : charakter;
  return `Na základe uzatvorenej zmluvy${contract}${date} fakturujem Vám náklady za poskytovanie zdravotnej starostlivosti Vašich poistencov (${whose}) za mesiac ${monthToString(monthId)} nasledovne:`;
}

/** The batches of a practice's performances, and an invoice to each insurer for each kind of insured persons. */
export class DavkaVV extends DavkaReportHrs {
  override async make(): Promise<void> {
    const findings = [
      ...(await unusedVariables(this.company)),
      ...(await changedVariables(this.masterState)),
      ...(await this.#changedIco()),
      ...this.#missingCare(),
    ];
    // These practices have another IČO, so their work is not claimed here. Without this message
    // they would be missing from the month unnoticed.
    for (const { name, name_short, ico } of this.company.parted) {
      if (!(await this.masterState.closed.isCommonWith(String(ico)))) continue;
      const advice = "Ak sem patrí, opravte ho v Nastaveniach pred uzavretím.";
      const message = `chýba prax "${name_short || name}", má iné IČO. ${advice}`;
      findings.push({ message, comment: String(ico) });
    }
    for (const { message, comment } of findings) this.bulkBuilder.addError(message, undefined, comment);
    await super.make();
  }

  /** The first doctor decides in which batch all are claimed, and few codes say that somebody is a specialist. */
  #missingCare(): Finding[] {
    // Only the first identity counts; a `care` of any value, or a context other than 751a, ends
    // the check.
    const [first] = Object.entries(this.company.configHelper.getAllLekarIdentities());
    if (!first || first[1].care !== undefined || this.contextId !== "751a") return [];
    const [identity] = first;
    const { vseobecny, gynekolog } = starostlivost;
    const typ = getTypStarostlivostiLekara(first[1].code || identity);
    if (typ === vseobecny || typ === gynekolog) return [];
    const message =
      'lekárovi chýba "care", preto sa vykazuje dávkou 751a. Špecialista má 5. Doplňte ho v config-pzs a reštartujte server.';
    // Names the settings file of the doctor: "novak@P99999" becomes "P99999-novak.json".
    return [{ message, comment: `${identity.split("@").reverse().join("-")}.json` }];
  }

  /** Who becomes another company with the new year still claims December as the old one. */
  async #changedIco(): Promise<Finding[]> {
    // Before the first closed month there is nothing to compare with.
    const month = await this.masterState.closed.monthBefore(this.monthId);
    if (!month) return [];
    const invoices = await this.models.doklad.find({ where: { ref: { month } } });
    // Those of somebody who has left the server count as the first company's, too.
    const known = Object.values(this.company.pzsConfig).flatMap(({ formerIcos = [] }) => formerIcos);
    // Looks for an issuer that a practice lists as former and that differs from the present IČO.
    // Spaces are removed first, so "12 345 678" against "12345678" is only another spelling and
    // not a change.
    const former = invoices
      .filter((invoice) => this.company.ownsInvoice(invoice))
      .map(({ header }) => String(header.from["ico"] ?? ""))
      .find((ico) => known.includes(ico) && ico.replace(/\s/g, "") !== this.company.ico);
    if (!former) return [];
    const message = `nové IČO: ${former} → ${this.company.ico}. Ak platí až neskôr, vráťte staré, uzavrite, zadajte nové.`;
    return [{ message, comment: `oproti mesiacu ${month}` }];
  }

  protected override async createFa(summary: DavkaSummaryEntry[]): Promise<Invoice[]> {
    // An entry without a kind, or with the text "false" for it, goes onto no invoice.
    const batches = summary.filter(({ charakterDavky }) => charakterDavky && charakterDavky !== "false");
    const billed = [...batches, ...this.#withoutVisits(batches)];
    // Collected from all billed entries, so every invoice of the run carries the same sorted list
    // of provider codes.
    const pzsCodes = [...new Set(billed.map(({ ref }) => pzsOf(ref.ownerId)))].sort();
    const groups = groupsOf(billed);
    const invoices: Invoice[] = [];
    for (const group of groups) {
      const { zp, charakterDavky, pzsIcoPart } = group;
      // Two groups can agree in insurer and kind and differ only in the provider part, such as
      // "P11111|25|N" and "P22222|25|N". Then both refs carry the part, or they would be the same;
      // otherwise it stays out of the ref.
      const isAmbiguous = groups.some(
        (other) => other !== group && other.zp === zp && other.charakterDavky === charakterDavky,
      );
      const ref = {
        context: `davka-${this.contextId}`,
        month: this.monthId,
        zp,
        charakterDavky,
        ...(isAmbiguous && { pzsIcoPart }),
      };
      // The first billed identity goes to every group, not that of the group itself: it decides
      // whether the insurer needs an invoice at all.
      const invoice = await this.#invoice(group, ref, pzsCodes, billed[0]?.ref.ownerId);
      if (invoice) invoices.push(invoice);
    }
    return invoices;
  }

  /** Once the month is closed, nobody pays for them any more. */
  protected override leaveOpen({ hr, data }: RecordItem): void {
    // Silent for a record without performances and for one whose payer is expressly no insurer
    // (`false`). An unknown insurer (`null`) is still reported.
    if (!hr.data?.["vv"]?.length || billto2ZP(hr.billTo) === false) return;
    const lack = "dekurz s výkonmi nie je uzavretý, preto sa nevykáže";
    this.bulkBuilder.addError(lack, hr._id, autoComment(hr, data));
  }

  protected override leaveClaimed({ hr, data }: RecordItem, monthId: string): void {
    const known = `dekurz je už vykázaný za mesiac ${monthId}, preto sa nevykáže znova`;
    this.bulkBuilder.addError(known, hr._id, autoComment(hr, data), 0);
  }

  /**
   * Carries the provider part in every case, unlike the ref of an invoice, which has it only where
   * it is needed to tell two apart.
   */
  protected override refOf({ ref }: DavkaSummaryEntry): object {
    return { ...ref, pzsIcoPart: icoPartOf(ref.ownerId) };
  }

  async #invoice(
    { zp, charakterDavky, reports }: Group,
    ref: Invoice["ref"],
    pzsCodes: string[],
    firstIdentity: string,
  ): Promise<Invoice | undefined> {
    const { configHelper, ico } = this.company;
    const customer = configHelper.getOdberatelZP(ico, zp);
    // An insurer that is not set up as a customer of this IČO gets no invoice, and `createFa`
    // skips it.
    if (!customer) return undefined;
    const message = openingOf(customer, charakterDavky, this.monthId);
    const header = this.headerOf(customer, { message, pzsCodes });
    // The file name follows from the ref and the header, and the links of the rows point to it.
    // Both must therefore be complete before the first row is added.
    const { fn } = this.models.doklad.getPathInfo({ ref, header });
    const rows = new InvoiceRows(this.masterState.facts, fn);
    // Doctors of one provider code stand together, ordered by the part of the identity before "@".
    const sortKey = ({ ref }: DavkaSummaryEntry) => `${pzsOf(ref.ownerId)}|${ref.ownerId.split("@")[0]}`;
    const ordered = reports.toSorted((a, b) => byText(sortKey(a), sortKey(b)));
    for (const report of ordered) this.#addDoctor(rows, report, zp, charakterDavky);
    // Runs after all doctors have their rows, so the catchment sums stand together at the end of
    // the invoice.
    if (configHelper.faNeedsSpad() && charakterDavky === "N" && customer.spadCount)
      for (const { ref } of ordered) await this.#addCatchment(rows, ref.ownerId, zp, customer.spadCount);

    return this.issue(rows.total, {
      ref,
      header,
      rows: rows.rows,
      needsFa: !configHelper.jeZpBezFaktury(zp, firstIdentity),
      src: reports.map(({ reportKey, ref }) => ({ reportKey, ...ref })),
      // Handed over instead of called, since the facts may be linked only once the invoice is
      // made.
      link: () => rows.linkFacts(),
    });
  }

  #addDoctor(rows: InvoiceRows, report: DavkaSummaryEntry, zp: string, charakterDavky: string): void {
    const { configHelper } = this.company;
    const lekar: string = report.ref.ownerId;
    rows.addDoctor(lekar);
    if (!configHelper.hasStandardLekar()) rows.addDrugs(lekar, report);
    if (configHelper.faNeedsKap() && charakterDavky === "N") {
      // Each doctor gets only the price groups of his own patients with this insurer.
      const own = this.#capitation().filter((group) => group.lekar === lekar && group.zp === zp);
      rows.addCapitation(lekar, zp, own);
    }
    rows.addSpecialItems(lekar, report);
  }

  /** Doctors are paid for the patients whom they hold also in a month in which none of them came. */
  #withoutVisits(batches: DavkaSummaryEntry[]): DavkaSummaryEntry[] {
    // Keys are compared as text, so `ref` below must keep its properties in the order owner,
    // month, insurer, kind; another order would bill a doctor with visits twice.
    const known = new Set(batches.map(({ reportKey }) => reportKey));
    return this.#capitation().flatMap(({ lekar, zp }) => {
      const ref = { ownerId: lekar, month: this.monthId, zp, charakterDavky: "N" };
      const reportKey = Object.values(ref).join("|");
      if (known.has(reportKey)) return [];
      // A doctor has one capitation group for each age group. Three of them with one insurer still
      // make a single entry, because the first one records the key.
      known.add(reportKey);
      return { reportKey, ref, _factIndex: {}, zp, charakterDavky: "N" };
    });
  }

  /**
   * Without a "kap" context there is no capitation, so neither its rows nor the entries for
   * doctors without visits arise.
   */
  #capitation(): GroupSummary[] {
    const kap = this.collected.get("kap");
    return kap instanceof DavkaKapStav ? kap.total : [];
  }

  async #addCatchment(
    rows: InvoiceRows,
    lekar: string,
    zp: string,
    spadCount: number | string,
  ): Promise<void> {
    const cennik = await this.company.configHelper.getPriceBuilders(lekar);
    // A price list with errors is logged but still used. Where the insurer has none, only this row
    // is missing and the invoice goes on.
    if (cennik?._hasError) log.error("cennik._hasError for lekar %s", lekar);
    const builder = cennik?.[zp];
    if (!builder) log.error("missing cennik for ZP %s lekar %s", zp, lekar);
    else
      rows.addCatchment(
        lekar,
        zp,
        spadCount,
        await builder.cenaZaPacienta(this.monthId, { zaSpad: true }, false),
      );
  }
}
