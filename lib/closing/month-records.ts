import { createHash } from "node:crypto";
import { hrStates } from "../../shared/cs.ts";
import type { Hr } from "../../shared/types/record.ts";
import { giveWay } from "../give-way.ts";
import type { Instance } from "../rest/index.ts";
import type { Company } from "./types.ts";

/** Sections of which the logs of the patients consist. They count as soon as they are written. */
const logSections = ["kp", "xkp", "td", "xtd"];
const CHUNK = 1000;

/** What the claims take of a record, as a text that changes with it; nothing when they take nothing. */
function claimedOf({ _id, _rev, state, data, time, billTo, ownerId }: Instance<Hr>): string | undefined {
  if (state === hrStates.closed) return `${_id} ${_rev}`;
  const logged = logSections.filter((code) => data?.[code]?.length);
  if (state === hrStates.canceled || logged.length === 0) return undefined;
  return JSON.stringify([_id, time, billTo, ownerId, logged.map((code) => data?.[code])]);
}

/** A digest of the month's records and their reporting copies: another one means that the claims have to be built anew. */
export async function digestRecords(company: Company, monthId: string): Promise<string> {
  const { hr } = company.app.models;
  const lines: string[] = [];
  for await (const chunk of hr.streamFind({ where: { month: monthId } }, CHUNK)) {
    const own = chunk.filter(({ hr }: { hr: Hr }) => company.owns(hr.ownerId));
    for (const { hr: record, hrRep = [] } of await hr.batchLoadHrReporting(own)) {
      const claimed = claimedOf(record);
      if (claimed) lines.push(claimed, ...hrRep.map(({ _id, _rev }) => `${_id} ${_rev}`));
      await giveWay();
    }
  }
  return createHash("sha256").update(lines.sort().join("\n")).digest("hex");
}
