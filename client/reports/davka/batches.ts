/** A month's batch files as the viewer shows them: grouped under insurers, each row with its visit and its errors. */
import { htmlToText } from "../../../shared/html-text.ts";
import { amountText, sumAmounts } from "../../../shared/money.ts";
import type {
  ClaimsDoctor,
  ClaimsError,
  ClaimsFile,
  ClaimsLabel,
  ClaimsReport,
} from "../../../shared/types/claims-view.ts";
import { getZpInfo } from "../runtime/format.ts";
import type { GridColumn } from "../runtime/grid.ts";
import { cleanMarkup, html, type Markup } from "../runtime/html.ts";

export type Doctors = { readonly [key: string]: ClaimsDoctor };
/**
 * Values of the two leading lines of a batch file, under the names that the column labels give
 * them.
 */
type Props = { readonly [name: string]: string };

/** Where a row comes from, and what is wrong with it. */
export interface RowInfo {
  sessionId?: string | undefined;
  /** The visit was claimed as its reporting copy says. */
  hasRep: boolean;
  /** Plain text. */
  message: string;
  /**
   * Absent when the row has no errors at all.
   */
  mark?: "error" | "warning";
}

export interface Batch {
  reportKey: string;
  fileName: string;
  props: Props;
  /** Its insurer and doctor; what goes to no insurer has the name of its kind. */
  heading: string;
  lekarKod: string;
  pzsKod: string;
  lekarName: string;
  label: string;
  identity: readonly string[];
  header: readonly string[];
  rows: readonly (readonly string[])[];
  /** By place in `rows`. */
  rowInfos: ReadonlyMap<number, RowInfo>;
  /**
   * All errors of the file, including those that belong to no row and so are missing from
   * rowInfos.
   */
  errors: readonly ClaimsError[];
  sumaFa: string;
  /**
   * Key of its group, as made by keyOf.
   */
  group: string;
}

export interface Group {
  key: string;
  label: string;
  /** Insurer and branch. */
  zp: string | undefined;
  /**
   * In the order of the batches; toPage fills it while it goes through them.
   */
  members: Batch[];
}

export interface BatchPage {
  title: string;
  labels: NonNullable<ClaimsFile["columnLabels"]>;
  globalErrors: readonly ClaimsError[];
  batches: readonly Batch[];
  groups: ReadonlyMap<string, Group>;
}

export const doctorKey = ({ lekarKod, pzsKod }: Pick<Batch, "lekarKod" | "pzsKod">): string =>
  `${lekarKod}@${pzsKod}`;

/** Messages are markup; a grid shows plain text. */
export const plain = (message: string): string => htmlToText(message);

/**
 * An error without a severity counts as an error here and in the summary, though rowInfoOf marks
 * its row just as a warning.
 */
export const isError = ({ severity }: ClaimsError): boolean => severity === undefined || severity >= 1;

/**
 * Counts equal messages in the order in which they first occur, for instance "3x" of one and "1x"
 * of another. With nothing to count it returns false, so that no title is left standing alone.
 */
function counted(title: string, errors: readonly ClaimsError[]): Markup | false {
  const counts = new Map<string, number>();
  for (const { message } of errors) counts.set(message, (counts.get(message) ?? 0) + 1);
  if (!counts.size) return false;
  const entries = [...counts].map(
    ([message, count], index) => html`${index > 0 && ", "}<b><u>${count}x</u></b> ${cleanMarkup(message)}`,
  );
  return html`<b>${title}</b>: ${entries}<br>`;
}

/** How often each error and each tip occurs. */
export const summaryOf = (errors: readonly ClaimsError[]): Markup =>
  html`${counted("chyby", errors.filter(isError))}${counted(
    "tipy",
    errors.filter((error) => !isError(error)),
  )}`;

export function rowInfoOf(
  sessionId: string | undefined,
  hasRep: boolean,
  errors: readonly ClaimsError[],
): RowInfo {
  const message = errors.map((error) => plain(error.message)).join(", ");
  // Has to come before the severity is worked out: the maximum of an empty list is minus infinity,
  // and a faultless row would be marked as a warning.
  if (!errors.length) return { sessionId, hasRep, message };
  // The worst error decides the mark. A missing severity is taken as 0 here.
  const severity = Math.max(...errors.map((error) => error.severity ?? 0));
  return { sessionId, hasRep, message, mark: severity > 0 ? "error" : "warning" };
}

/**
 * These lines begin with a separator, so the first piece is empty and is dropped: "|N|751a|" gives
 * N, 751a and an empty string. A missing line gives no values.
 */
const valuesOf = (line = ""): string[] => line.split("|").slice(1);

/**
 * Pairs names and values by place. An empty name skips its value: the names charakter, empty and
 * zp with N, 751a and 2400 keep only N and 2400.
 */
const propsOf = (names: readonly string[], values: readonly string[]): [string, string][] =>
  names.flatMap((name, index): [string, string][] => (name ? [[name, values[index] ?? ""]] : []));

/**
 * Each letter of the first string is a code of its own; N, O and A share one label.
 */
const characters: readonly (readonly [codes: string, label: string])[] = [
  ["NOA", "N - SK poistenci"],
  ["EFG", "E - EU poistenci"],
  ["IJK", "I - Cudzinci/Bezdomovci"],
];

function groupWord(name: string, value: string): string {
  if (name === "zp") return getZpInfo(value).label;
  if (name !== "charakter") return value;
  // The test for an empty value is needed because every string includes the empty one, which would
  // put a missing code among the first label's patients.
  return characters.find(([codes]) => value && codes.includes(value))?.[1] ?? "NEZARADENÍ";
}

type Labels = NonNullable<ClaimsFile["columnLabels"]>;

/**
 * Built from the grouping fields in their fixed order, so equal values give equal keys. Without
 * grouping fields the key is the same for all batches, and they form a single group.
 */
const keyOf = ({ groupBy }: Labels, props: Props): string =>
  JSON.stringify(Object.fromEntries(groupBy.map((name) => [name, props[name]])));

function rowsWithInfos(lines: readonly string[], errors: readonly ClaimsError[]) {
  const errorsByRow = new Map<number, ClaimsError[]>();
  for (const error of errors) {
    // An error that names no row cannot be shown at one. It remains in the errors of the batch.
    if (typeof error.row !== "number") continue;
    const known = errorsByRow.get(error.row);
    if (known) known.push(error);
    else errorsByRow.set(error.row, [error]);
  }
  const rowInfos = new Map<number, RowInfo>();
  const rows = lines.map((line, index) => {
    const [reference = "", ...values] = line.split("|");
    // The first piece of a line is a reference and not a shown value: "s2/A@P/1" means visit s2
    // with the flag 1, hence hasRep. Errors count rows from 1, so index 0 takes the errors of row
    // 1.
    const [sessionId, , flag] = reference.split("/");
    rowInfos.set(
      index,
      rowInfoOf(sessionId || undefined, Number(flag) > 0, errorsByRow.get(index + 1) ?? []),
    );
    return values;
  });
  return { rows, rowInfos };
}

/** The lines of any other batch name an insurer, too: the first patient's. */
const isForInsurer = ({ groupBy }: Labels): boolean => groupBy.includes("zp");

function toBatch(report: ClaimsReport, file: ClaimsFile, labels: Labels, doctors: Doctors): Batch {
  const { reportKey, fileName, errors = [] } = report;
  const lines = report.content
    .join("\n")
    .split(/\r?\n/)
    .filter((line) => line !== "");
  const [identity, header] = [valuesOf(lines[0]), valuesOf(lines[1])];
  const props: Props = Object.fromEntries([
    ...propsOf(labels.identityDef, identity),
    ...propsOf(labels.headerDef, header),
  ]);
  const { "lekar-kod": lekarKod = "", "pzs-kod": pzsKod = "" } = props;
  // Tries the code as a key first. Keys may also join doctor and practice, so the fallback
  // compares both codes in the values.
  const doctor =
    doctors[lekarKod] ?? Object.values(doctors).find(({ code, pzs }) => code === lekarKod && pzs === pzsKod);
  const title = isForInsurer(labels) ? "" : (file.title ?? "");
  // A doctor without a short name goes by the code, and a batch without a code by the title of its
  // kind.
  const lekarName = doctor?.shortName ?? (lekarKod || title);
  const label = `${lekarName} typ ${identity[0] ?? ""}${errors.length ? ` [chyby: ${errors.length}]` : ""}`;
  // A payment belongs to a batch if one of its sources names it. One with two sources counts in
  // full for both: with 10.10 for a, and 0.2 for a and b, the sums are 10.30 and 0.20.
  const paid = (file.money ?? []).filter(({ src }) => src?.some((one) => one.reportKey === reportKey));
  return {
    reportKey,
    fileName,
    props,
    heading: title || `${getZpInfo(props["zp"]).label} (${props["zp"]}) ${label}`,
    lekarKod,
    pzsKod,
    lekarName,
    label,
    identity,
    header,
    ...rowsWithInfos(lines.slice(2), errors),
    errors,
    sumaFa: amountText(sumAmounts(paid.map(({ r }) => r?.total))),
    group: keyOf(labels, props),
  };
}

/**
 * Lets a file without labels be read as well: its rows are kept, but it has no named values and a
 * single group.
 */
const noLabels: Labels = { identity: [], header: [], data: [], groupBy: [], identityDef: [], headerDef: [] };

/** Nothing for an invoice, and for a kind of which there is no file this month. */
export function toPage(file: ClaimsFile, doctors: Doctors): BatchPage | undefined {
  if (file.type === "fa0" || !file.reports?.length) return undefined;
  const labels = file.columnLabels ?? noLabels;
  // Turns the order round, so that the last report comes first. Groups and their members follow
  // this order.
  const batches = file.reports.map((report) => toBatch(report, file, labels, doctors)).reverse();
  const groups = new Map<string, Group>();
  for (const batch of batches) {
    const { group: key, props } = batch;
    const label = labels.groupBy.map((name) => groupWord(name, props[name] ?? "")).join(" ");
    // The first batch with a key creates the group and thereby sets its label and insurer; later
    // ones join it.
    const group = groups.get(key) ?? {
      key,
      label,
      zp: isForInsurer(labels) ? props["zp"] : undefined,
      members: [],
    };
    group.members.push(batch);
    groups.set(key, group);
  }
  return { title: file.title ?? "", labels, globalErrors: file.globalErrors ?? [], batches, groups };
}

/** Two doctors of one name are told apart by their codes. */
export function memberName({ lekarName, lekarKod, pzsKod }: Batch, members: readonly Batch[]): string {
  // The batch itself is among the members, so a count of one means that nobody else has this name.
  const isUnique = members.filter((member) => member.lekarName === lekarName).length < 2;
  if (isUnique || lekarName.includes("[")) return lekarName;
  // For A1020 and P90001020101 the addition is [A020@P101]: the first letter and last three
  // characters of the doctor, and the last three of the practice.
  return `${lekarName} [${lekarKod.slice(0, 1)}${lekarKod.slice(-3)}@P${pzsKod.slice(-3)}]`;
}

/** One for each message and visit; the last one counts. Without a visit the comment says whom it is about. */
export const distinctErrors = (errors: readonly ClaimsError[]): ClaimsError[] => [
  ...new Map(
    errors.map((error) => [`${error.message}\n${error.sessionId ?? error.comment ?? ""}`, error]),
  ).values(),
];

/**
 * In characters, without the number in front.
 */
const LONGEST = 12;

/** "[3]" in front of a label is its number. */
export function toColumn(label: ClaimsLabel): GridColumn {
  const [shown, hint] = typeof label === "string" ? [label, undefined] : label;
  // "[3] výkon" gives the number 3 and the title "výkon"; without brackets the whole label is the
  // title. Both parts are optional, so the pattern fits any text.
  const [, number, title = ""] = /^(?:\[(\d+)\]\s*)?(.*)$/s.exec(shown) ?? [];
  // A long title is cut only if the label brings no hint, since the full title then becomes the
  // hint: "meno poistenca" is shown as "meno poisten..". A label with its own hint keeps its whole
  // title.
  const isLong = hint === undefined && title.length > LONGEST;
  return {
    title: isLong ? `${title.slice(0, LONGEST)}..` : title,
    ...(isLong ? { hint: title } : hint !== undefined && { hint }),
    ...(number && { number }),
  };
}
