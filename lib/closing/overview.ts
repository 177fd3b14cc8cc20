/*
 * Turns a month's facts into one rendered table of what its invoices claim. The facts are first
 * flattened into rows, each completed with what the report of its batch and the other facts of the
 * same origin say. The rows then go through a raw pivot, and the same list of levels that built it
 * also renders it. The facts are only read, and an error on the way ends in a result without a
 * table.
 */
import { billTo } from "../../shared/cs.ts";
import { amountText } from "../../shared/money.ts";
import { asNumber } from "../../shared/scalar.ts";
import { createLogger } from "../logger.ts";
import type { Fact, FactError, FactRecord, FactSource } from "./facts.ts";
import {
  buildRawPivot,
  type PivotCell,
  type PivotDataHeader,
  type PivotGrouping,
  renderFromRawPivot,
} from "./pivot.ts";
import type { MasterState } from "./types.ts";

/** What the invoices of a month claim: by insurer, batch, doctor and item, as a table. */

export interface Overview {
  main?: string;
}

/** A fact that flows into an invoice. */
interface Row {
  sum: number;
  count: number | undefined;
  bodyCelkom: number;
  errors: readonly FactError[];
  r: FactRecord;
  zp?: string | undefined;
  ch?: string | undefined;
  ownerId?: string | undefined;
  /** Who examined. */
  oown?: string | undefined;
}

const log = createLogger("uzavierka");

/**
 * Without an origin every fact would get the same key, so callers check for one first.
 */
const rowKey = ({ origin }: Fact): string => `${origin?.fn}/${origin?.rowId}`;

const sourceOf = ({ src }: Fact): FactSource => (Array.isArray(src) ? {} : ((src as FactSource) ?? {}));

/**
 * Two passes, because a report or the examining doctor may stand in the list behind the fact that
 * needs it.
 */
function rowsOf(facts: readonly Fact[]): Row[] {
  const reports = new Map<string, { [key: string]: string | undefined }>();
  const examined = new Map<string, string | undefined>();
  for (const fact of facts) {
    const { fn, ref, oown } = sourceOf(fact);
    if (fact.type === "report" && fn) reports.set(fn, ref as { [key: string]: string });
    // The first fact of an origin row decides, even when it names nobody: later ones don't fill
    // the gap.
    if (fact.origin && !examined.has(rowKey(fact))) examined.set(rowKey(fact), oown);
  }
  // Facts with a type, reports among them, make no row of their own; they would add to the sums.
  return facts
    .filter(({ type, target }) => !type && target?.fn.startsWith("fa-"))
    .map((fact) => {
      const { r = {}, errors = [], origin } = fact;
      const { zp, ch, ownerId, oown } = sourceOf(fact) as { [key: string]: string | undefined };
      // A report that is found decides the insurer alone, with "sp" before its "zp"; the batch
      // kind falls back to the fact's own.
      const report = origin && reports.get(origin.fn);
      return {
        r,
        sum: asNumber(r.sum) || asNumber(r.price),
        count: r.count,
        bodyCelkom: r.bodyCelkom ?? 0,
        errors: errors.filter(({ severity }) => severity > 0),
        zp: report ? (report["sp"] ? "sp" : report["zp"]) : zp,
        ch: report?.["charakterDavky"] || report?.["ch"] || ch,
        ownerId,
        oown: origin ? examined.get(rowKey(fact)) : oown,
      };
    });
}

/**
 * The cells match `columns` by position, so both change together. A missing or zero count weighs
 * one: counts of 2, 0 and undefined go in as 2, 1 and 1.
 */
const dataOf = ({ sum, count, bodyCelkom, errors }: Row): PivotCell[] => [
  { op: "add", v: sum },
  { op: "add", v: count || 1 },
  { op: "add", v: bodyCelkom },
  { op: "add", v: errors.length },
  { op: "distinct", v: "#url" },
];

const whenPositive = (value: unknown): string => (Number(value) > 0 ? String(value) : "");

const columns: PivotDataHeader[] = [
  { label: "suma", cellRenderer: (sum) => amountText(sum) },
  { label: "početnosť", cellRenderer: whenPositive },
  { label: "body", cellRenderer: whenPositive },
  { label: "počet chýb", cellRenderer: whenPositive },
  { label: "goto X", cellRenderer: (links) => (links as string[]).join(",") },
];

/**
 * A code that the list doesn't know is shown as it is.
 */
const insurerName = (code: string | undefined): string =>
  !code || code === "sp"
    ? "Sociálna poisťovňa"
    : (billTo.find((insurer) => insurer.code === code)?.short ?? code);

/** With `mergeLekar` all is claimed under one doctor, so it also says who examined. */
export async function buildOverview(
  { facts, company }: Pick<MasterState, "facts" | "company">,
  mergeLekar?: string | null,
): Promise<Overview> {
  const doctorName = (identity: string | undefined): string =>
    identity ? (company.configHelper.getLekarNameFromCode(identity, true) ?? identity) : "?";
  const groupings: PivotGrouping<Row>[] = [
    { header: "poisťovňa", test: ({ zp }) => zp, label: ({ zp }) => insurerName(zp), getData: dataOf },
    { header: "dávka", test: ({ ch }) => ch || "*", label: ({ ch }) => ch || "*", getData: dataOf },
    {
      header: "lekár",
      test: ({ ownerId }) => ownerId,
      label: ({ ownerId }) => doctorName(ownerId),
      getData: dataOf,
    },
    {
      header: "vyšetril",
      test: ({ oown }) => oown,
      label: ({ oown }) => doctorName(oown),
      getData: dataOf,
    },
    { header: "položka", test: ({ r }) => r.id, label: ({ r }) => r.label ?? "", getData: dataOf },
  ];
  // Building and rendering both need this same list, or labels and data would belong to different
  // levels.
  const levels = groupings.filter(({ header }) => mergeLekar || header !== "vyšetril");
  try {
    const rows = rowsOf(facts.getAll());
    // Such a row stays in the table, with "?" for its doctor.
    for (const { ownerId, r } of rows) if (!ownerId) log.info("no ownerId: %s", r.label);
    return { main: renderFromRawPivot(await buildRawPivot(rows, levels), levels, columns) };
  } catch (error) {
    log.error({ err: error }, "the overview was not made");
    return {};
  }
}
