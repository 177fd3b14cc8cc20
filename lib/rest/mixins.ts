import { createLogger } from "../logger.ts";
import type { Changeset, HookContext } from "./types.ts";

const same = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);

/** What the save changes of the watched properties; nothing for new records. Call it before the write. */
export function findChanges<T>(ctx: HookContext<T>): Changeset<T> | undefined {
  const { changed } = ctx.model.definition;
  const { currentInstance: old, options } = ctx;
  const incoming = (ctx.instance ?? ctx.data) as Partial<T> | undefined;
  if (!changed || !old || !incoming || options.skipChanged) return undefined;
  const names = changed.properties.filter(
    (name) => (name in incoming || ctx.instance) && !same(incoming[name], old[name]),
  );
  if (names.length === 0) return undefined;
  return {
    oldValues: { [old.id]: Object.fromEntries(names.map((name) => [name, old[name]])) as Partial<T> },
    newRecord: { [old.id]: { ...old, ...incoming } },
    ...(options.identity === undefined ? {} : { identity: options.identity }),
    ...(options.sparkId === undefined ? {} : { sparkId: options.sparkId }),
  };
}

/** The record is saved whatever its watcher answers: a refusal reaches the windows by another way. */
export async function tellChanges<T>(ctx: HookContext<T>, changes: Changeset<T> | undefined): Promise<void> {
  const { changed, name } = ctx.model.definition;
  if (!changed || !changes) return;
  try {
    const answer = await changed.onChanged(changes, ctx);
    if (changed.when === "before" && answer !== undefined) ctx.state["dataForAfterSave"] = answer;
  } catch (error) {
    createLogger("rest").warn({ err: error }, "%s: change not handled", name);
  }
}

export function stampTime<T>(ctx: HookContext<T>): void {
  if (!ctx.model.definition.timeStampOnChange) return;
  const target = (ctx.instance ?? ctx.data) as { ts?: string };
  target.ts = new Date().toISOString();
}

/** Call it before the changes are looked for: whoever hears of them reads the stamp too. */
export function keepFirstStamp<T>(ctx: HookContext<T>): void {
  const { timeStampOnCreate } = ctx.model.definition;
  if (!timeStampOnCreate) return;
  const target = (ctx.instance ?? ctx.data) as { ts?: string };
  const ts = ctx.isNewInstance ? timeStampOnCreate(ctx) : (ctx.currentInstance as { ts?: string }).ts;
  if (ts === undefined) delete target.ts;
  else target.ts = ts;
}
