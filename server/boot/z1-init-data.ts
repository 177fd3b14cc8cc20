/**
 * Needs the databases with their views, and the folder `config-pzs`.
 * Provides `pzsConfig`, `pzsAccount`, `systemAccounts`, and accounts that can log in.
 */
import { chmod, stat } from "node:fs/promises";
import { join } from "node:path";
import type { ServerApp } from "../../lib/application.ts";
import { keepClosedMonths } from "../../lib/closing/former-ico.ts";
import { createLogger } from "../../lib/logger.ts";
import { loadPzsData } from "../../lib/practice/pzs-data.ts";
import { createInstance } from "../../lib/practice/remote-configs.ts";
import { findUnmarked, readAccounts, tellRefused, writeWithoutPasswords } from "../listed-accounts.ts";
import { importPatients, syncTemplates } from "../practice-data.ts";
import {
  addUserToRole,
  importEntries,
  type Refusal,
  randomPassword,
  refreshAccount,
  type SeedItem,
  type SeedList,
  systemAccount,
  systemAccountItem,
} from "../seeding.ts";

declare module "../../lib/application.ts" {
  interface Settings {
    /** Passwords of the accounts that the server makes for itself. */
    systemAccounts: { [username: string]: string };
  }
}

const builtinUsers = ["admin", "lekar", "sestra", "recepcia"];
const log = createLogger("dbserver");

export default async function (app: ServerApp): Promise<void> {
  if (process.env["NODE_ENV"] === "test") return;
  const password = randomPassword();
  await closeToOthers(app.olvaPath("config-pzs"));
  await publishPractice(app);

  const accountFile = app.olvaPath("config-pzs", "_init-accounts.json");
  const listed = readAccounts(app, accountFile);
  app.set("systemAccounts", { [systemAccount]: password });
  await refreshAccount(app);
  const seeds: { [model: string]: SeedList } = {
    account: {
      findByView: "byUsername",
      findBy: "username",
      data: [...(listed ?? builtinAccounts(app)), systemAccountItem(password)],
      // The settings page shows it as switched on while nothing is stored, so it has to be.
      defaults: { prefs: { hr_close_confirm: 1 } },
    },
    Role: { findByView: "byName", findBy: "name", data: builtinUsers.map((name) => ({ name })) },
  };
  const refused: Refusal[] = [];
  for (const [model, list] of Object.entries(seeds)) {
    log.info(`loading initial data for: ${model}`);
    refused.push(...(await importEntries(app, model, list)));
  }
  if (listed) {
    const ofList = refused.filter(({ item }) => listed.includes(item));
    ofList.push(...(await findUnmarked(app, listed)));
    await writeWithoutPasswords(accountFile, listed, ofList);
    tellRefused(app, accountFile, ofList);
  }
  await warnWithoutAccounts(app, accountFile);

  await importPatients(app);
  await syncTemplates(app);
  await Promise.all([systemAccount, "admin"].map((username) => addUserToRole(app, username, "admin")));
}

/** It holds the passwords of the insurers. Its group may be one that looks after the server. Windows knows no such rights. */
async function closeToOthers(folder: string): Promise<void> {
  if (process.platform === "win32") return;
  try {
    const { mode } = await stat(folder);
    if (mode & 0o007) await chmod(folder, mode & 0o7770);
  } catch (error) {
    log.warn({ err: error }, "%s stays open to all users of this computer", folder);
  }
}

async function publishPractice(app: ServerApp): Promise<void> {
  const { remoteTables, gitHosts, labDefIdentity } = app.get("qz");
  const { config, accountMap } = await loadPzsData({
    folder: app.olvaPath("config-pzs"),
    defaultsFolder: join(import.meta.dirname, "../demo"),
    tables: createInstance(app.olvaPath("tmp"), remoteTables),
    priceListFolder: app.olvaPath("tmp", "cenniky"),
    ...(gitHosts && { hosts: gitHosts }),
    ...(labDefIdentity && { labDefIdentity }),
  });
  app.set("pzsConfig", config);
  app.set("pzsAccount", accountMap);
  await keepClosedMonths(app).catch((error) => {
    log.error({ err: error }, "months that were closed under a former IČO can't be found");
  });
}

/** Their e-mails and first passwords are settings: the program brings none of its own. */
function builtinAccounts(app: ServerApp): SeedItem[] {
  const { builtinAccounts: settings = {} } = app.get("qz");
  return builtinUsers.flatMap((username) => (settings[username] ? { username, ...settings[username] } : []));
}

/** A new practice would only find out at the login page. */
async function warnWithoutAccounts(app: ServerApp, accountFile: string): Promise<void> {
  const accounts = await app.models.account.find({ limit: 2 });
  if (accounts.some(({ username }) => username !== systemAccount)) return;
  const warning = `Nikto sa nemôže prihlásiť: prax nemá žiadne konto. Zapíšte kontá do súboru ${accountFile} a spustite server znova.`;
  app.forUI(warning);
  log.warn(warning);
}
