/*
 * Routes to read, patch and replace the shared stack; the handlers pass on the body and leave the
 * work and its order to the model's operations.
 */
import type { Operation } from "fast-json-patch";
import { arg, badRequest, method } from "../../../lib/rest/index.ts";
import type { StackData } from "../../../shared/types/stack.ts";

export const getStackData = method({
  route: "GET /data",
  handler: (_args, { app }) => app.models.stack.getStackData(),
});

export const setStackData = method({
  route: "POST /data",
  accepts: { patch: arg.body<Operation[]>() },
  handler: ({ patch }, { app, options }) => {
    // A body that is no list is turned away here, before it takes a turn in the queue.
    if (!Array.isArray(patch)) throw badRequest("the body must be a list of patch operations");
    return app.models.stack.setStackData(patch, options);
  },
});

export const startNewStack = method({
  route: "POST /start-new",
  accepts: { data: arg.body<StackData>() },
  handler: ({ data }, { app, options }) => app.models.stack.startNewStack(data, options),
});
