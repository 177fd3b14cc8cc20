import type { ServerApp } from "../../../lib/application.ts";
import { openDatabase } from "../../../lib/db/client.ts";
import { openToWorkstations } from "../../../lib/db/guard.ts";
import type { Database } from "../../../lib/db/pouch.ts";
import { quickViewBuilder, viewsOf } from "../../../lib/db/view-builder.ts";
import { whileViewsRest } from "../../../lib/db/view-gate.ts";
import { Notifier } from "../../../lib/notifier.ts";
import type { Model, Request } from "../../../lib/rest/index.ts";
import { deliverTo } from "../../../lib/utils.ts";

let running: Promise<void> | undefined;

/** Makes the views of all models anew. Who asks while it runs waits for the same end. */
export function rebuildViews(app: ServerApp, req?: Request): Promise<void> {
  running ??= rebuild(app, req).finally(() => {
    running = undefined;
  });
  return running;
}

async function rebuild(app: ServerApp, req: Request | undefined): Promise<void> {
  const notifier = new Notifier(req && app, "rebuild-views", req, deliverTo.onlyForEmitter);
  notifier.print({ text: "Obnovujem views", severity: 0 });
  const models = Object.values(app.models) as Model<unknown>[];
  const names = new Set(models.flatMap(({ definition }) => definition.database ?? []));
  // Workstations keep copies of the templates with their views: those would vanish there too.
  names.delete(openToWorkstations);
  for (const name of names) {
    const db = openDatabase(name);
    await whileViewsRest(db, () => (db.adapter === "http" ? rebuildRemote(db) : quickViewBuilder(db, true)));
  }
  notifier.print({ text: "Obnovujem views. Hotovo.", severity: 1 });
}

/** A server of its own drops the indexes of design documents that are gone. */
async function rebuildRemote(db: Database): Promise<void> {
  const { rows } = await db.allDocs({ startkey: "_design/", endkey: "_design/\uffff", include_docs: true });
  const designs = rows.flatMap(({ doc }) => doc ?? []);
  try {
    for (const { _id, _rev = "" } of designs) await db.remove(_id, _rev);
    await db.viewCleanup();
  } finally {
    await db.bulkDocs(designs.map(({ _rev, ...design }) => design));
  }
  for (const view of await viewsOf(db)) await db.query(view, { limit: 0 });
}
