/** Changes of stored data: one by one as `patch.json` asks for them, or once for each database with a new version. */
import { existsSync, readFileSync, rmSync } from "node:fs";
import { parse } from "yaml";
import type { ServerApp } from "../lib/application.ts";
import { createLogger } from "../lib/logger.ts";
import { ExitError } from "./backup/exit-error.ts";

type Params = { [name: string]: unknown };

export interface Patch {
  cmd: string;
  params?: Params;
}

/** `upgrade.yml`: an upgrade's place in history is its place in the list plus `removed`. */
export interface UpgradeList {
  removed: number;
  patches: Patch[];
}

const UPGRADE_FAILED = 676;
const DAY = 86_400_000;

const log = createLogger("patch");

export const readUpgrades = (path: string): UpgradeList => parse(readFileSync(path, "utf8"));

const maintenance =
  (...commands: string[]) =>
  async ({ models }: ServerApp) => {
    for (const command of commands) await models.custom.runMaintenance(command);
  };

const bulkProcedure =
  (name: string) =>
  ({ models }: ServerApp, { dFrom, dUntil }: Params) => {
    if (!dFrom) throw new Error("chýba parameter dFrom");
    const examinedUntil = String(dUntil ?? new Date(Date.now() + DAY).toISOString());
    return models.hr.testHrs({ examinedFrom: String(dFrom), examinedUntil }, name, true);
  };

/** What counts as applied after `upgrade-set`: all upgrades, those up to a number, or nothing that is known. */
function counterOf({ lastApplied }: Params, { removed, patches }: UpgradeList): number | null {
  if (lastApplied === undefined) return removed + patches.length - 1;
  return lastApplied ? Number(lastApplied) - 1 : null;
}

const commands: {
  [cmd: string]: (app: ServerApp, params: Params, upgrades: UpgradeList) => Promise<unknown>;
} = {
  "rebuild-index-patient": maintenance("rebuild-index-patient"),
  "rebuild-views": maintenance("rebuild-views"),
  "rebuild-info": async (app, { rebuildView = true }) => {
    await maintenance("rebuild-info")(app);
    if (rebuildView) await maintenance("rebuild-views")(app);
  },
  patchHrPropProp: async (app, params) => bulkProcedure("patchHrPropProp")(app, params),
  patchPlPayoffNull: async (app, params) => bulkProcedure("patchPlPayoffNull")(app, params),
  noteSectionTimes: ({ models }) => models.appointment.noteSectionTimes(),
  "post-restore": maintenance("rebuild-views", "rebuild-index-patient", "rebuild-info"),
  "upgrade-set": (app, params, upgrades) =>
    app.models.custom.setPatchLastApplied(counterOf(params, upgrades)),
};

/** Gives the error of a failure. A command that nobody knows changes nothing. */
export async function applyPatch(
  app: ServerApp,
  { cmd, params }: Patch,
  upgrades: UpgradeList,
): Promise<unknown> {
  app.forUI(`aplikujem patch: ${cmd}`);
  try {
    return Object.hasOwn(commands, cmd) ? await commands[cmd]?.(app, params ?? {}, upgrades) : undefined;
  } catch (error) {
    return error instanceof Error ? error : new Error(String(error));
  }
}

/** Applies what `config-pzs/patch.json` lists, as after a restore. What fails there stops nothing. */
export async function applyOnce(app: ServerApp, upgrades: UpgradeList): Promise<void> {
  const path = app.olvaPath("config-pzs", "patch.json");
  if (!existsSync(path)) return;
  log.warn("apply temporary patches from %s", path);
  app.forUI("aplikujem jednorázový patch");
  try {
    const { patches } = JSON.parse(readFileSync(path, "utf8")) as { patches: Patch[] };
    for (const patch of patches) {
      const result = await applyPatch(app, patch, upgrades);
      if (result instanceof Error) log.error({ err: result, patch }, "error in temporary patch");
    }
    rmSync(path);
  } catch (error) {
    log.error({ err: error }, "%s", path);
    app.forUI("chyba jednorázového patchu");
  }
}

/** Applies the upgrades that the database lacks, or ends the start: the data would not be what this version expects. */
export async function applyUpgrades(app: ServerApp, { removed, patches }: UpgradeList): Promise<void> {
  const { custom } = app.models;
  const fail = (number: number, error: unknown): never => {
    log.fatal({ err: error }, "upgrade %d failed", number);
    const text = "CHYBA pri inicializácii novej verzie. Kontaktujte podporu.";
    app.forUI(text);
    throw new ExitError(text, UPGRADE_FAILED, { cause: error });
  };
  const last = removed + patches.length - 1;
  const applied = await custom.getPatchLastApplied().catch((error) => fail(removed + 1, error));
  if (applied === null) return custom.setPatchLastApplied(last);
  if (!Number.isInteger(applied)) fail(removed + 1, new Error(`the counter of upgrades is "${applied}"`));

  const start = applied - removed;
  if (applied >= last) return;
  app.forUI(`aplikujem upgrade.yml od pozicie ${start} po ${patches.length - 1}`);
  for (let place = applied + 1; place <= last; place++) {
    app.forUI(`aplikujem zmenu #${place}...`);
    const patch = patches[place - removed];
    const result = patch
      ? await applyPatch(app, patch, { removed, patches })
      : new Error(`this version can't upgrade data that lack upgrade ${place + 1}`);
    if (result instanceof Error) fail(place + 1, result);
    await custom.setPatchLastApplied(place);
    app.forUI(`patch #${place + 1} done.`);
  }
}
