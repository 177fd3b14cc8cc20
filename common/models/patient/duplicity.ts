import { pBulkDocs } from "../../../lib/model-helper.ts";
import type { OneAfterAnother } from "../../../lib/one-after-another.ts";
import { writesInTurn } from "../../../lib/one-after-another.ts";
import type { CallOptions, HookContext, Model, Where } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import type { StoredPatient } from "./model.ts";

/** Fails when another patient than `docId` has the code. */
export async function checkForDuplicity(
  model: Model<StoredPatient>,
  code: string | null | undefined,
  docId?: string,
): Promise<void> {
  if (model.app.get("importMode")) return;
  if (!code) throw makeHxError("Kód pacienta je nutný údaj!");
  const found = await model.find({ where: { code }, fields: ["code"] });
  if (found.some(({ id }) => id !== docId)) throw makeHxError(`Duplicitný kód pacienta ${code}`);
}

/** Takes a save back that gave two patients one code: a new patient goes, a known one gets its old content again. */
export async function takeBack({
  model,
  instance,
  currentInstance,
}: HookContext<StoredPatient>): Promise<void> {
  if (!instance) return;
  const { _id, _rev } = instance;
  const { id: _, ...previous } = currentInstance ?? { id: _id, _deleted: true };
  await pBulkDocs(model, [{ ...previous, _id, _rev }]);
}

/** Writes of one patient, and saves that give a patient the same code, run one after another. */
export function writesOfPatients(model: Model<StoredPatient>, turns: OneAfterAnother) {
  const create = model.create.bind(model);
  const writes = writesInTurn(model, turns);
  const inTurn = <R>({ code }: Partial<StoredPatient>, write: () => Promise<R>): Promise<R> =>
    code ? turns.run(`code ${code}`, write) : write();
  return {
    create: (data: Partial<StoredPatient> & { id?: string }, options?: CallOptions) =>
      inTurn(data, () => create(data, options)),
    updateAttributes: (id: string, data: Partial<StoredPatient>, options?: CallOptions) =>
      inTurn(data, () => writes.updateAttributes(id, data, options)),
    replaceById: (id: string, data: Partial<StoredPatient>, options?: CallOptions) =>
      inTurn(data, () => writes.replaceById(id, data, options)),
    upsert: (data: Partial<StoredPatient> & { id?: string }, options?: CallOptions) =>
      inTurn(data, () => writes.upsert(data, options)),
    deleteById: writes.deleteById,
    /** Each by himself: his summaries and his place in the search go with him. */
    async destroyAll(where?: Where, options: CallOptions = {}): Promise<number> {
      let count = 0;
      for (const { id } of await model.find(where ? { where } : {}, options))
        if (await writes.deleteById(id, options)) count++;
      return count;
    },
  };
}
