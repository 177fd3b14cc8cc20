import { Readable } from "node:stream";
import type { ServerApp } from "../../../lib/application.ts";
import { readRecords } from "../../../lib/info/load.ts";
import { relationMethods } from "../../../lib/rest/generic.ts";
import { arg, type Call, FileAnswer, method } from "../../../lib/rest/index.ts";
import { jsonBytes } from "../../../lib/rest/json.ts";
import { hrTypes } from "../../../shared/cs.ts";
import type { Hr } from "../../../shared/types/record.ts";

const isAccounting = ({ type }: Hr): boolean => type === hrTypes.accountingDocument;

/** All records of a patient; accounting documents only for doctors and administrators. */
export const getRecords = method({
  route: "GET /:id/hrs",
  accepts: { id: arg.string(), filter: arg.object<{ fields?: string | string[] }>().optional() },
  handler: async ({ id, filter }, call) => {
    const { app } = call;
    const isVisible = (await maySeeAccounting(call)) ? () => true : (record: Hr) => !isAccounting(record);
    if (!filter) {
      await app.models.patient.getById(id);
      const json = Readable.from(asJson(app, id, isVisible));
      return new FileAnswer(json, { type: "application/json; charset=utf-8" });
    }
    // Without its type nobody could tell which record is to be hidden.
    const { fields } = filter;
    const complete = { ...filter, ...(fields?.length && { fields: [fields, "type"].flat() }) };
    const find = relationMethods(app.models.patient as never, "hrs")["__get__hrs"];
    const records = (await find?.handler({ id, filter: complete }, call)) as Hr[];
    return records.filter(isVisible);
  },
});

/** A portion at a time: thousands of records in one piece would hold up every other window. */
async function* asJson(app: ServerApp, patientId: string, isVisible: (record: Hr) => boolean) {
  let separator = "[";
  for await (const page of readRecords(app, [patientId])) {
    const records = page.filter(isVisible);
    if (records.length === 0) continue;
    yield separator;
    yield jsonBytes(records).subarray(1, -1);
    separator = ",";
  }
  yield separator === "[" ? "[]" : "]";
}

async function maySeeAccounting({ app, options }: Call): Promise<boolean> {
  const userId = options.accessToken?.userId;
  // The access control is off: a call of the server's own tools.
  if (!userId) return true;
  const { account } = app.models;
  if (!options.identity) return account.hasRole(userId, "admin");
  return account.hasAnyRole(await account.getById(userId), options.identity, ["admin", "lekar"]);
}
