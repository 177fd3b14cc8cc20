import { Readable } from "node:stream";
import type { ServerApp } from "../../../lib/application.ts";
import { pAllJson, pQueryView } from "../../../lib/model-helper.ts";
import { relationMethods } from "../../../lib/rest/generic.ts";
import { arg, type Call, FileAnswer, method } from "../../../lib/rest/index.ts";
import { joinBytes } from "../../../lib/rest/json.ts";
import { hrTypes } from "../../../shared/cs.ts";
import type { Hr } from "../../../shared/types/record.ts";

const RECORDS = 100;

const isAccounting = ({ type }: Hr): boolean => type === hrTypes.accountingDocument;
/** Sections have types too, so a record that holds the word is looked at. */
const isAccountingJson = (json: Buffer): boolean =>
  json.includes(`"type":"${hrTypes.accountingDocument}"`) && isAccounting(JSON.parse(json.toString()));

/** All records of a patient; accounting documents only for doctors and administrators. */
export const getRecords = method({
  route: "GET /:id/hrs",
  accepts: { id: arg.string(), filter: arg.object<{ fields?: string | string[] }>().optional() },
  handler: async ({ id, filter }, call) => {
    const { app } = call;
    const seesAll = await maySeeAccounting(call);
    if (!filter) {
      await app.models.patient.getById(id);
      const json = Readable.from(asJson(app, id, seesAll));
      return new FileAnswer(json, { type: "application/json; charset=utf-8" });
    }
    // Without its type nobody could tell which record is to be hidden.
    const { fields } = filter;
    const complete = { ...filter, ...(fields?.length && { fields: [fields, "type"].flat() }) };
    const find = relationMethods(app.models.patient as never, "hrs")["__get__hrs"];
    const records = (await find?.handler({ id, filter: complete }, call)) as Hr[];
    return seesAll ? records : records.filter((record) => !isAccounting(record));
  },
});

/**
 * The records as they are stored, a portion at a time: thousands of them in one piece would hold up every other window,
 * and so would decoding and encoding each.
 */
async function* asJson({ models }: ServerApp, patientId: string, seesAll: boolean) {
  const { rows } = await pQueryView(models.hr, "byPatientId", { key: patientId });
  let separator = "[";
  for (let start = 0; start < rows.length; start += RECORDS) {
    const ids = rows.slice(start, start + RECORDS).map(({ id }) => id);
    const parts: (string | Buffer)[] = [];
    for (const [index, record] of (await pAllJson(models.hr, ids)).entries()) {
      if (!record || (!seesAll && isAccountingJson(record))) continue;
      parts.push(separator, record.subarray(0, -1), `,"id":${JSON.stringify(ids[index])}}`);
      separator = ",";
    }
    if (parts.length > 0) yield joinBytes(parts);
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
