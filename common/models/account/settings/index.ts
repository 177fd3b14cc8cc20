import type { ServerApp } from "../../../../lib/application.ts";
import { companyOf } from "../../../../lib/closing/company.ts";
import { keepClosedMonths } from "../../../../lib/closing/former-ico.ts";
import { noteVariables } from "../../../../lib/closing/price-variables.ts";
import { OneAfterAnother } from "../../../../lib/one-after-another.ts";
import type { CallOptions } from "../../../../lib/rest/index.ts";
import type { DekurzJSON } from "../../../../shared/types/record.ts";
import { hasAnyRole } from "../identities.ts";
import { saveSettings } from "./config-files.ts";
import { readSettings } from "./content.ts";
import { checkIco, checkPriceLists } from "./practice.ts";
import { accountChanges } from "./preferences.ts";
import { isAdminOf, readPractices } from "./read.ts";

const turns = new OneAfterAnother();

export async function getSettings(app: ServerApp, id: string): Promise<{ [pzsId: string]: object }> {
  const { username } = await app.models.account.getById(id);
  return readPractices(app, username);
}

/** Saves what the user may change of a settings form; only what arrives changes. */
export async function saveAllSettings(
  app: ServerApp,
  id: string,
  content: DekurzJSON,
  options: CallOptions,
): Promise<void> {
  const { account } = app.models;
  const { own, groups } = readSettings(content);
  const pzsConfig = app.get("pzsConfig") ?? {};
  for (const sections of groups.values()) {
    checkPriceLists(sections);
    checkIco(sections, pzsConfig);
  }
  // The page and a quick switch save at the same time: each finds what the other stored.
  const { username } = await turns.run(id, async () => {
    const stored = await account.getById(id);
    const changes = accountChanges(stored, own);
    if (Object.keys(changes).length > 0) await account.updateAttributes(id, changes, options);
    return stored;
  });
  // Before the company gets another IČO: its closed months stand below the old one until all is saved.
  for (const key of groups.keys())
    if (key.includes("@") && Object.hasOwn(pzsConfig, key)) await noteVariables(companyOf(app, key));
  for (const [key, sections] of groups) {
    const mayChange = key.includes("@")
      ? hasAnyRole(app, username, key, ["admin"])
      : Object.hasOwn(pzsConfig, key) && isAdminOf(pzsConfig[key], username);
    if (mayChange) await saveSettings(app, key, sections);
  }
  if (groups.size > 0) await keepClosedMonths(app);
}
