import jsonPatch, { type Operation } from "fast-json-patch";
import { createLogger } from "../../../lib/logger.ts";
import { OneAfterAnother } from "../../../lib/one-after-another.ts";
import type { CallOptions, Instance, Model } from "../../../lib/rest/index.ts";
import { deliverTo, makeHxError } from "../../../lib/utils.ts";
import { getQueryIdForPerson } from "../../../shared/clever-data.ts";
import type { StackData } from "../../../shared/types/stack.ts";
import type { Stack } from "./model.ts";

export interface StackOperations {
  getStackData(): Promise<StackData>;
  /** Applies a JSON Patch and passes it on to the other windows; one that does not fit changes nothing (422). */
  setStackData(patch: Operation[], options: CallOptions): Promise<void>;
  startNewStack(data: StackData, options: CallOptions): Promise<void>;
  /** A patient has another code: his line finds him by it, and keeps its turn and reason. */
  moveEntry(oldCode: string, code: string): Promise<void>;
}

const log = createLogger("stack");

export function stackOperations(model: Model<Stack>): StackOperations {
  const turns = new OneAfterAnother();
  // Windows must get the changes in the order in which they were applied, so they are told within the turn.
  const inTurn = (job: () => Promise<void>) => turns.run("stack", job);
  const tellOthers = (type: string, payload: unknown, { sparkId, identity }: CallOptions) =>
    model.app.get("hxToUI")(type, payload, { spark: sparkId, identity }, deliverTo.toAllExceptEmitter);

  const store = async (current: Instance<Stack> | undefined, patch: Operation[], options: CallOptions) => {
    const { patientsList, pastPatientsList, ...stackData } = patched(current?.stackData, patch);
    if (current) await model.updateAttributes(current.id, { stackData }, options);
    else await model.create({ date: newDate(), stackData }, options);
  };

  return {
    getStackData: async () => (await findCurrent(model))?.stackData ?? {},

    setStackData: (patch, options) =>
      inTurn(async () => {
        await store(await findCurrent(model), patch, options);
        tellOthers("STACK_APPLY_UPDATES", patch, options);
      }),

    startNewStack: (stackData, options) =>
      inTurn(async () => {
        const old = await model.find();
        // The old day goes last: a failure between the two leaves a waiting room, not an empty one.
        await model.create({ date: newDate(old), stackData }, options);
        for (const { id } of old) await model.deleteById(id, options);
        tellOthers("STACK_SET_DATA", stackData, options);
      }),

    moveEntry: (oldCode, code) =>
      inTurn(async () => {
        const current = await findCurrent(model);
        const old = getQueryIdForPerson({ code: oldCode });
        if (!current?.stackData.patients?.[old]) return;
        const query = getQueryIdForPerson({ code });
        const path = pathOf(query);
        // Moved, not made anew: what a window has written into the line meanwhile goes along.
        const patch: Operation[] = [
          { op: "move", from: pathOf(old), path },
          { op: "add", path: `${path}/code`, value: code },
          { op: "add", path: `${path}/query`, value: query },
        ];
        await store(current, patch, {});
        model.app.get("hxToUI")("STACK_APPLY_UPDATES", patch);
      }),
  };
}

const pathOf = (query: string): string => `/patients/${jsonPatch.escapePathComponent(query)}`;

const byDate = (a: Stack, b: Stack): number => Number(a.date) - Number(b.date);

/** The first one stored counts. */
async function findCurrent(model: Model<Stack>): Promise<Instance<Stack> | undefined> {
  return (await model.find()).sort(byDate)[0];
}

/** The time in milliseconds, later than that of every stored stack. */
function newDate(stored: Stack[] = []): string {
  return String(Math.max(Date.now(), ...stored.map(({ date }) => Number(date) + 1)));
}

/** All of the patch or nothing, on a copy. */
function patched(data: StackData = { patients: {} }, patch: Operation[]): StackData {
  try {
    if (patch.some(leadsToPrototype)) throw new Error("a path leads to a prototype");
    // Windows send none, and a few copies of copies fill the memory.
    if (patch.some(({ op }) => op === "copy")) throw new Error("the operation copy is not taken");
    return jsonPatch.applyPatch(data, patch, true, false, true).newDocument;
  } catch (error) {
    const { name, message } = error as Error;
    log.warn(
      "Invalid patch: %s",
      name.startsWith("JsonPatch") || name === "Error" ? message.split("\n")[0] : name,
    );
    throw makeHxError("Invalid patch");
  }
}

function leadsToPrototype(operation: Operation): boolean {
  const { path, from } = operation as { path?: unknown; from?: unknown };
  const steps = [path, from].flatMap((pointer) => String(pointer ?? "").split("/"));
  return steps.includes("__proto__") || steps.includes("constructor");
}
