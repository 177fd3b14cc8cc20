/*
 * Builds the rows of one invoice and, alongside them, a queue of callbacks that tie each amount to
 * the facts behind it. The caller adds rows doctor by doctor, reads `total`, and calls `linkFacts`
 * once the invoice exists. Until then the fact updates only wait in the queue, so an invoice that
 * is given up leaves no links behind.
 */
import { amountText, sumAmounts } from "../../../shared/money.ts";
import type { PriceResult } from "../../../shared/price-builder.ts";
import { asNumber } from "../../../shared/scalar.ts";
import { type FactPatch, type FactStore, type FactTarget, factGroups } from "../facts.ts";
import type { DavkaSummaryEntry } from "../types.ts";
import type { GroupSummary } from "./logs.ts";

/**
 * A heading has no `sum` key, and `total` tells the two shapes apart by that key alone.
 */
export type InvoiceRow =
  { sectionLabel: string } | { id: string; label: string | undefined; desc?: string; sum: string };

/**
 * The rows of an insurer's invoice, each tied to the facts that it sums up. Facts learn of it once there is an invoice:
 * one without an amount is never made.
 */
export class InvoiceRows {
  readonly rows: InvoiceRow[] = [];
  readonly #facts: FactStore;
  readonly #fn: string;
  readonly #links: (() => void)[] = [];

  constructor(facts: FactStore, fn: string) {
    this.#facts = facts;
    this.#fn = fn;
  }

  get total(): number {
    // Adds up the amounts as they are printed, so the total agrees with the rows; headings count
    // as 0.
    return sumAmounts(this.rows.map((row) => ("sum" in row ? row.sum : 0)));
  }

  linkFacts(): void {
    for (const link of this.#links) link();
  }

  #target(rowId: string): FactTarget {
    return { fn: this.#fn, rowId };
  }

  /**
   * For amounts that come from no fact group: the fact is described in full by the caller and
   * queued like the other links.
   */
  #addFact(fact: FactPatch): void {
    this.#links.push(() => void this.#facts.updateFact(null, fact));
  }

  addDoctor(lekar: string): void {
    this.rows.push({ sectionLabel: lekar });
  }

  addDrugs(lekar: string, { _factIndex }: DavkaSummaryEntry): void {
    const label = "za podané lieky";
    const id = `${lekar}/${label}`;
    const group = this.#facts.getFactGroup(factGroups.gPL, _factIndex);
    const { sum } = group.total();
    // Without an amount there is neither a row nor a link.
    if (!sum) return;
    this.rows.push({ id, label, sum: amountText(sum) });
    this.#links.push(() => group.updateFacts({ r: { id, label }, target: this.#target(id) }));
  }

  addCapitation(lekar: string, zp: string, groups: readonly GroupSummary[]): void {
    this.rows.push({ sectionLabel: "kapitácie" });
    for (const { ageGroup: label, price, count, codes } of groups) {
      const id = `${lekar}/${label}`;
      // A price of 2 for 30 patients gives a sum of 60. The fact below gets this sum as its
      // `price` too, while the price for one patient stands only in `desc`.
      const sum = amountText(price * count);
      this.rows.push({ id, label, desc: `${count} x ${amountText(price)}`, sum });
      this.#addFact({
        src: { ownerId: lekar, oown: lekar, zp, ch: "kapitácia" },
        r: { id, label, price: sum, sum, codes, count },
        target: this.#target(id),
      });
    }
  }

  /** Performances that are paid apart from the capitation, by the rule that priced them. */
  addSpecialItems(lekar: string, { _factIndex }: DavkaSummaryEntry): void {
    const group = this.#facts.getFactGroup(factGroups.gSpecialnaPolozka, _factIndex);
    // One row for each `r.id`; those that sum up to nothing drop out before the heading is
    // written, so a heading never stands without items.
    const items = [...group.splitByFactKey(({ r }) => r?.id)].flatMap(([key, facts]) => {
      const { sum, count, label = "" } = facts.total(true);
      return sum ? [{ id: `${lekar}/${key}`, facts, sum, count, label }] : [];
    });
    if (items.length === 0) return;
    this.rows.push({ sectionLabel: "špeciálne položky" });
    const order = ({ label }: { label: string }) => label.toLowerCase();
    // Compares lower-cased labels by character code, not by the rules of a language. Equal labels
    // keep their order.
    items.sort((a, b) => (order(a) < order(b) ? -1 : order(a) > order(b) ? 1 : 0));
    for (const { id, facts, sum, count, label } of items) {
      this.rows.push({ id, label, desc: `počet: ${count}`, sum: amountText(sum) });
      this.#links.push(() => facts.updateFacts({ target: this.#target(id) }));
    }
  }

  /** A lump sum for those who live in the catchment area. */
  addCatchment(lekar: string, zp: string, spadCount: number | string, price: PriceResult): void {
    // A price of zero, or none, adds no row.
    if (!asNumber(price.value)) return;
    const id = `${lekar}/spad`;
    const label = price.label ?? undefined;
    const sum = amountText(price.value);
    this.rows.push({ id, label, sum });
    this.#addFact({
      src: { "odberatel.spadCount": spadCount, ownerId: lekar, oown: lekar, zp, ch: "všeobecné" },
      r: { id, label, price: sum, count: 1 },
      target: this.#target(id),
    });
  }
}
