import { answerTo } from "../../../lib/callback.ts";
import type { Callback } from "../../../lib/db/client.ts";
import { createLogger } from "../../../lib/logger.ts";
import { defineModel, type HookContext, type Model } from "../../../lib/rest/index.ts";

/** That a document was deleted, when and by whom. */
export interface Deletion {
  docId: string;
  /** The model's name. */
  model: string;
  time: string;
  /** Absent when the server itself deleted it. */
  userId?: string;
  username?: string;
  /** The doctor identity in which the user worked. */
  identity?: string;
}

// biome-ignore lint/suspicious/noExplicitAny: hooks of all models
type AnyContext = HookContext<any>;

export interface DeleteLogOperations {
  /** Notes the document that the context's `where.id` names. The document is gone by then, so this never fails. */
  logDeletion(ctx: AnyContext, cb?: Callback): Promise<void>;
}

declare module "../../../lib/application.ts" {
  interface Models {
    deleteLog: Model<Deletion> & DeleteLogOperations;
  }
}

/** Kept off the network: nobody may tidy up the traces. */
export const deleteLog = defineModel<Deletion, DeleteLogOperations>({
  name: "deleteLog",
  database: "amb-info",
  tag: "del-log",
  operations: (log) => ({
    logDeletion: async (ctx, cb) => {
      await answerTo(cb, note(log, ctx));
    },
  }),
});

async function note(log: Model<Deletion>, { app, model, where, options }: AnyContext): Promise<void> {
  const docId = where?.["id"];
  if (typeof docId !== "string") return;
  const { identity, accessToken } = options;
  try {
    const account = accessToken && (await app.models.account.findById(accessToken.userId));
    await log.create({
      docId,
      model: model.name,
      time: new Date().toISOString(),
      ...(accessToken && { userId: accessToken.userId }),
      ...(account && { username: account.username }),
      ...(identity && { identity }),
    });
  } catch (error) {
    createLogger("rest").error({ err: error }, "the deletion of %s %s is not noted", model.name, docId);
  }
}
