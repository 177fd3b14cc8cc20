import { randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import { basename, join } from "node:path";
import type { ServerApp } from "../application.ts";
import { createLogger } from "../logger.ts";
import type { Request } from "../rest/index.ts";
import { deliverTo, getIdentityFromReq, getSparkFromReq, makeHxError } from "../utils.ts";
import { buildMonth, checkBuild, isBuilt, noteClosing } from "./build.ts";
import { companyOf } from "./company.ts";
import { UzavierkyIndex } from "./month-index.ts";
import { type NextNumber, numberInvoices, numbersFrom, previewNumber } from "./numbering.ts";
import { resolveContextId } from "./plan.ts";
import { readShown, renderCopy, renderFolder, type Shown } from "./render.ts";
import { type FaOpts, readFaOpts, readMonth } from "./request.ts";
import { allTaken, numbersOfMonths } from "./taken-numbers.ts";
import type { ClosingOptions } from "./types.ts";

export interface ClosingRequest {
  /** "auto": the practice's own batches. */
  contextId: string;
  /** A month "2026/03", or an ISO date in it. */
  refDate: string;
  /** Forgets what was built for the month. */
  reset: boolean;
  /** Numbers the invoices for good; without it the run is a simulation. */
  close: boolean;
  /** Answers with the address of an archive in place of the preview. */
  serveBundle: boolean;
  faOpts?: FaOpts | undefined;
}

export interface BundleAnswer {
  zipFn: string;
  zipUrl: string;
}

/** What the claims viewer shows. */
export interface ClosingPreview extends Shown {
  monthId: string;
  _faSequence: string;
  /** Whether the month is closed. */
  _final: boolean;
  _nextSequence: string | false;
  _nextSequenceInfo?: NextNumber["_nextSequenceInfo"];
}

const log = createLogger("uzavierka");

/** A closing has all claims of a month in hand: there is one at a time. */
let underWay: Promise<unknown> | undefined;

/** Until then nobody knows whether the month that is being closed becomes so. */
export const closingEnds = async (): Promise<void> => void (await underWay?.catch(() => {}));

/** Builds the claims of a month, or takes up those that an earlier run has built, and numbers their invoices. */
export async function finishContext(
  app: ServerApp,
  asked: ClosingRequest,
  req: Request,
): Promise<ClosingPreview | BundleAnswer> {
  const monthId = readMonth(asked.refDate);
  const identity = getIdentityFromReq(req);
  const options = { ...readFaOpts(asked.faOpts), close: asked.close, identity };
  const index = new UzavierkyIndex(companyOf(app, identity));
  if (underWay) throw makeHxError("Uzatvorenie mesiaca už prebieha");
  const closing = run(index, monthId, asked, options, req);
  underWay = closing;
  try {
    return await closing;
  } catch (error) {
    log.error({ err: error }, "the closing of %s failed", monthId);
    throw error;
  } finally {
    await rm(join(index.pathMonth(monthId), renderFolder), { recursive: true, force: true }).catch(() => {});
    underWay = undefined;
  }
}

async function run(
  index: UzavierkyIndex,
  monthId: string,
  { contextId, reset, close, serveBundle, faOpts }: ClosingRequest,
  options: ClosingOptions,
  req: Request,
): Promise<ClosingPreview | BundleAnswer> {
  const { company } = index;
  const { ico, configHelper } = company;
  const context = resolveContextId(contextId, configHelper);
  if (!context) throw makeHxError(`neznámy kontext uzávierky '${contextId}'`);
  if (options.lekarId?.includes("@") && !company.owns(options.lekarId))
    throw makeHxError(`lekár ${options.lekarId} nepatrí subjektu s IČO "${ico}"`);
  if ((reset || close) && (await index.isFinalized(monthId)))
    throw makeHxError("Tento mesiac je už uzavretý. Nie je možné ho prepočítať.");
  const pattern = configHelper.getSequencePatternForIco(ico, "fa0");
  if (!pattern) throw makeHxError(`pre subjekt s IČO "${ico}" nie je zadaná sekvencia pre číslo faktúry`);
  const bundleName = `ico${ico}-${context}-${monthId.replace("/", "")}`;
  const masterState = await index.getMasterState(monthId, bundleName);

  const isNew = reset || !(await isBuilt(masterState, index));
  if (isNew) {
    const title = `Export ${contextId} pre IČO ${ico} za ${monthId}`;
    await buildMonth(masterState, index, context, title, options);
  }
  const taken = await (close ? allTaken(index) : numbersOfMonths(index));
  if (close) {
    await checkBuild(masterState, index, faOpts);
    const store = () => index.writeSequenceIndex(monthId, masterState.sequenceRegister);
    const given = await numbersFrom(options.setSequence, masterState, taken, store);
    if (isNew) await noteClosing(masterState);
    await numberInvoices(masterState, taken, given, store);
  } else await numberInvoices(masterState, taken);
  const copy = await renderCopy(masterState, index);
  if (serveBundle) return serve(company.app, copy, masterState.bundleName, req);
  const _final = await index.isFinalized(monthId);
  return {
    monthId,
    _faSequence: pattern,
    _final,
    ...(await readShown(masterState, index, copy)),
    ...(_final
      ? { _nextSequence: false }
      : await previewNumber(masterState, pattern, options.datumOdoslania, taken)),
  };
}

/** Packs the folder, and tells the window that asked where it may fetch it, once. */
async function serve(app: ServerApp, folder: string, name: string, req: Request): Promise<BundleAnswer> {
  const { fn, url: address } = (await app.models.attachment.zipFolder(folder, name, req))!;
  // A window takes each address once: the next run of the same month has another one.
  const url = `${address}&run=${randomUUID()}`;
  const [spark, identity] = [getSparkFromReq(req), getIdentityFromReq(req)];
  const window = { ...(spark && { spark }), ...(identity && { identity }) };
  app.get("hxToUI")("PROCESS_BUNDLE", { url }, window, deliverTo.onlyForEmitter);
  return { zipFn: basename(fn), zipUrl: url };
}
