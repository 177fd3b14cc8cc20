/*
 * Serves the monthly closing over REST. Two of the calls run a closing from the same arguments:
 * they lift `faOpts` out of `config` and hand it to `finish` with the request. The others read
 * what earlier runs left, from the stored month documents or from the month index of the caller's
 * company.
 */
import { companyOf } from "../../../lib/closing/company.ts";
import { UzavierkyIndex } from "../../../lib/closing/month-index.ts";
import { readMonth } from "../../../lib/closing/request.ts";
import { type ClosingRequest, finishContext as finish } from "../../../lib/closing/run.ts";
import { arg, badRequest, method } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";

/** A closing takes its time; the window that asked for it waits. */
const PATIENCE = 9_999_999;

const asked = {
  contextId: arg.string(),
  refDate: arg.string(),
  reset: arg.boolean().default(false),
  close: arg.boolean().default(false),
  config: arg.object<{ faOpts?: ClosingRequest["faOpts"] }>().optional(),
  serveBundle: arg.boolean().default(false),
};

/** The closings of the company in which the caller works. */
export const getList = method({
  route: "GET /list",
  handler: (_args, { app, options }) => new UzavierkyIndex(companyOf(app, options.identity)).listMonths(),
});

export const getLast = method({
  route: "GET /last",
  accepts: { context: arg.string() },
  handler: async ({ context }, { app }) => {
    const months = await app.models.month.find({ where: { ref: { context } } });
    const closed = months.filter(({ dateDavkaProper }) => dateDavkaProper).map(({ month }) => month);
    // Months are texts like "2026/03", so plain sorting is sorting by time. With none closed this
    // is undefined.
    return closed.sort().at(-1);
  },
});

/** A simulation, whatever `close` says. */
export const makeContext = method({
  route: "POST /makeContext",
  timeout: PATIENCE,
  accepts: asked,
  // `close: false` stands behind the spread and so wins over the caller's value.
  handler: ({ config, ...request }, { app, req }) =>
    finish(app, { ...request, faOpts: config?.faOpts, close: false }, req),
});

export const finishContext = method({
  route: "POST /finishContext",
  timeout: PATIENCE,
  accepts: asked,
  // Here `close` is passed on as asked; left out, it is false.
  handler: ({ config, ...request }, { app, req }) => finish(app, { ...request, faOpts: config?.faOpts }, req),
});

const actions = ["validate", "send", "check"];

/** Lists the batch files of an insurer. Nothing is sent yet. */
export const remoteDavka = method({
  route: "POST /remoteDavka",
  timeout: PATIENCE,
  accepts: {
    zp: arg.string(),
    refDate: arg.string(),
    action: arg.string(),
    config: arg.object().default({}),
  },
  handler: async ({ zp, refDate, action }, { app, options }) => {
    // The action becomes a key of the answer below, so an unchecked "ico" or "zp" would collide
    // with the fields there.
    if (!actions.includes(action)) throw badRequest(`${action} is none of ${actions.join(", ")}`);
    const monthId = readMonth(refDate);
    const company = companyOf(app, options.identity);
    const index = new UzavierkyIndex(company);
    // Without a sequence index there has been no calculation, so there are no files to list.
    if (!(await index.existSequenceIndex(monthId))) {
      throw makeHxError(
        `za dané obdobie "${monthId}" ešte nie je urobená uzávierka. nie je možné pokračovať, kým tak neurobíte.`,
      );
    }
    return { ico: company.ico, zp, [action]: {}, files: await index.listFilesForZp(monthId, zp) };
  },
});
