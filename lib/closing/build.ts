import { mkdir, rm } from "node:fs/promises";
import { createLogger } from "../logger.ts";
import { type HxError, makeHxError } from "../utils.ts";
import { postProcFinish } from "./jobs.ts";
import type { BuildNote, UzavierkyIndex } from "./month-index.ts";
import { digestRecords } from "./month-records.ts";
import { takeBackNumbers } from "./numbering.ts";
import { buildOverview } from "./overview.ts";
import { buildContext } from "./plan.ts";
import { variablesOf } from "./price-variables.ts";
import { buildOptionsOf, changedOptions, type FaOpts } from "./request.ts";
import type { ClosingOptions, FileMap, MasterState } from "./types.ts";

const log = createLogger("uzavierka");

/** Whether an earlier run has built the month. Numbers that were given away are never built over. */
export async function isBuilt({ company, monthId }: MasterState, index: UzavierkyIndex): Promise<boolean> {
  const register = await index.readSequenceIndex(monthId);
  if (!register) return false;
  if (register.list.some(({ _final }) => _final)) return true;
  const { month } = company.app.models;
  return (await month.find({ where: { ref: { month: monthId } }, limit: 1 })).length > 0;
}

/** Removes all that a build leaves, so that the next one can't add to it. */
async function clear({ company, monthId }: MasterState, index: UzavierkyIndex): Promise<void> {
  const { month, doklad } = company.app.models;
  try {
    // Without its register the folder counts for nothing, whatever interrupts the rest.
    await index.removeSequenceIndex(monthId);
    await month.destroyAll({ ref: { month: monthId } });
    for (const invoice of await doklad.find({ where: { ref: { month: monthId } } }))
      if (company.ownsInvoice(invoice)) await doklad.deleteById(invoice.id);
    await rm(index.pathMonth(monthId), { recursive: true, force: true });
    await mkdir(index.pathMonth(monthId), { recursive: true });
  } catch (error) {
    throw makeHxError(error as Error);
  }
}

async function readPriceLists({ company }: MasterState, lekarId: string | undefined): Promise<void> {
  const only = lekarId?.includes("@") ? lekarId : undefined;
  try {
    await company.configHelper.warmupPriceBuilders(only);
  } catch (error) {
    throw makeHxError(`Chyba v cenníkoch! ${(error as HxError).message}`);
  }
}

const indented = (value: unknown): string => JSON.stringify(value, null, 2);

/** Builds the month with all its contexts into an empty folder. The register comes last: it says that the folder is whole. */
export async function buildMonth(
  masterState: MasterState,
  index: UzavierkyIndex,
  contextId: string,
  title: string,
  options: ClosingOptions,
): Promise<void> {
  const { company, monthId } = masterState;
  await clear(masterState, index);
  await takeBackNumbers(masterState, index);
  masterState.sequenceRegister = index.emptySequenceIndex();
  await readPriceLists(masterState, options.lekarId);

  // What changes from now on is noticed when the month is closed.
  const records = await digestRecords(masterState).catch((error) => {
    log.error({ err: error }, "the records of %s can't be compared later", monthId);
    masterState.dropped.push("súpis dekurzov");
  });
  const main = await buildContext(contextId, masterState, options);
  const { files, postproc }: FileMap = { files: { ...main.files.files }, postproc: [...main.files.postproc] };
  for (const { files: more } of main.collected.values()) {
    Object.assign(files, more.files);
    postproc.push(...more.postproc);
  }
  if (Object.keys(files).length === 0) throw makeHxError("uzávierka je prázdna.");

  const { facts, dropped } = masterState;
  const money = facts.getAll().filter(({ type }) => type === "money");
  const note: BuildNote = {
    ...(records && { records }),
    dropped,
    options: buildOptionsOf(options),
    variables: await variablesOf(company),
    money,
  };
  Object.assign(files, {
    "facts.json": await facts.dump(),
    "_overview.json": indented(await buildOverview(masterState, options.lekarId)),
    "_index.json": indented(masterState.filesIndex),
    "_build.json": indented(note),
  });
  const folder = index.pathMonth(monthId);
  const dest = `${company.ico}/${monthId.replace("/", "")}`;
  const script = postProcFinish(postproc, "0", title, dest);
  await company.app.models.attachment.makeUzavierkaBundle(masterState.bundleName, folder, {
    files,
    script,
  });
  await index.writeSequenceIndex(monthId, masterState.sequenceRegister);
}

/** By then the claims viewer has closed. */
const howToRecalculate = 'Spustite znova "Uzatvorenie mesiaca" s voľbou "Prepočítať?" áno.';

/** Refuses to close a month whose claims are not whole, or no longer those of its records and of what the user asks. */
export async function checkBuild(
  masterState: MasterState,
  index: UzavierkyIndex,
  faOpts: FaOpts | undefined,
): Promise<void> {
  const { monthId } = masterState;
  const note = await index.readBuildNote(monthId);
  if (note && note.dropped.length > 0) {
    throw makeHxError(
      `Mesiac ${monthId} nie je možné uzavrieť, lebo časť údajov sa nepodarilo načítať: ${note.dropped.join(", ")}. Je potrebné ho prepočítať. ${howToRecalculate}`,
    );
  }
  const changed = note?.options ? changedOptions(note.options, faOpts) : [];
  if (changed.length > 0) {
    throw makeHxError(
      `Mesiac ${monthId} bol vypočítaný s iným údajom: ${changed.join(", ")}. Pred uzavretím je potrebné ho prepočítať. ${howToRecalculate}`,
    );
  }
  if (note?.records === (await digestRecords(masterState))) return;
  throw makeHxError(
    `Údaje mesiaca ${monthId} sa od posledného výpočtu zmenili. Pred uzavretím je potrebné ho prepočítať. ${howToRecalculate}`,
  );
}

/** The contexts of the month were built to be closed. */
export async function noteClosing({ company, monthId }: MasterState): Promise<void> {
  const { month } = company.app.models;
  const dateDavkaProper = new Date().toISOString();
  for (const { id } of await month.find({ where: { ref: { month: monthId } } }))
    await month.updateAttributes(id, { dateDavkaProper });
}
