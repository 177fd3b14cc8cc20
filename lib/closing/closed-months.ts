import { readFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { performanceBatches } from "../../shared/cs.ts";
import { createLogger } from "../logger.ts";
import type { UzavierkyIndex } from "./month-index.ts";
import type { PriceVariables } from "./price-variables.ts";
import type { DavkaData } from "./types.ts";

/** A line of a batch, and the visit that it claims. */
interface ClosedRow {
  visitId: string;
  /** The first is the reference of the row. */
  fields: string[];
}

/** The batches in which visits are claimed. */
const visitBatches = [...performanceBatches, "soc-poist"];

const log = createLogger("uzavierka");

async function closedIn(index: UzavierkyIndex): Promise<string[]> {
  return Object.entries(await index.listMonths())
    .filter(([, { isFinalized, seqIdx }]) => isFinalized && seqIdx.list.length > 0)
    .map(([monthId]) => monthId)
    .sort();
}

async function readRows(index: UzavierkyIndex, month: string, batch: string): Promise<ClosedRow[]> {
  const path = join(index.pathMonth(month), `print-mc-${batch}.json`);
  try {
    const { reports = [] }: Partial<DavkaData> = JSON.parse(await readFile(path, "utf8"));
    return reports.flatMap(({ content }) =>
      content.flatMap((line) => {
        const fields = line.split("|");
        const visitId = fields[0]?.split("/")[0];
        return visitId ? [{ visitId, fields }] : [];
      }),
    );
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT")
      log.error({ err: error }, "nobody knows what %s has claimed", path);
    return [];
  }
}

/** What closed months have claimed. Nothing in them changes any more, so a run reads each of them once. */
export class ClosedMonths {
  readonly #index: UzavierkyIndex;
  #months: Promise<string[]> | undefined;
  #visits: Promise<ReadonlyMap<string, string>> | undefined;
  readonly #rows = new Map<string, Promise<ClosedRow[]>>();

  constructor(index: UzavierkyIndex) {
    this.#index = index;
  }

  /** In their order. */
  months(): Promise<string[]> {
    this.#months ??= closedIn(this.#index);
    return this.#months;
  }

  /** By the id of each visit, the month for which it was claimed, also by another company: its practice may have changed. */
  visits(): Promise<ReadonlyMap<string, string>> {
    this.#visits ??= this.#readVisits();
    return this.#visits;
  }

  async #readVisits(): Promise<ReadonlyMap<string, string>> {
    const visits = new Map<string, string>();
    for (const index of await this.#index.everywhere()) {
      for (const month of await closedIn(index)) {
        for (const batch of visitBatches)
          for (const { visitId } of await readRows(index, month, batch)) visits.set(visitId, month);
      }
    }
    return visits;
  }

  /** The last one that was closed before a month. */
  async monthBefore(monthId: string): Promise<string | undefined> {
    return (await this.months()).findLast((closed) => closed < monthId);
  }

  /** With which the last closed month before was priced; older closings don't say. */
  async variablesBefore(
    monthId: string,
  ): Promise<{ month: string; variables: PriceVariables | undefined } | undefined> {
    const month = await this.monthBefore(monthId);
    return month ? { month, variables: (await this.#index.readBuildNote(month))?.variables } : undefined;
  }

  /** Doctors whose capitation another company has billed for the month, with its IČO: their practice may have changed. */
  async capitatedElsewhere(monthId: string): Promise<ReadonlyMap<string, string>> {
    const doctors = new Map<string, string>();
    for (const index of await this.#index.everywhere()) {
      if (index.pathRoot === this.#index.pathRoot || !(await index.isFinalized(monthId))) continue;
      for (const lekar of await index.capitatedIn(monthId)) doctors.set(lekar, basename(index.pathRoot));
    }
    return doctors;
  }

  /** Whether all that was closed was closed together with the practices that have another IČO since. */
  async isCommonWith(ico: string): Promise<boolean> {
    const last = (await this.months()).at(-1);
    if (!last) return true;
    const [own, other] = [this.#index, this.#index.under(ico)].map((index) => index.readSequenceIndex(last));
    return isDeepStrictEqual(await own, await other);
  }

  /** The rows of a batch as the claims viewer shows it. */
  rowsOf(month: string, batch: string): Promise<ClosedRow[]> {
    const key = `${month} ${batch}`;
    const rows = this.#rows.get(key) ?? readRows(this.#index, month, batch);
    this.#rows.set(key, rows);
    return rows;
  }
}
