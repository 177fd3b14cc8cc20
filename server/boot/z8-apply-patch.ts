/**
 * Needs the databases, the seeded practice and `upgrade.yml`.
 * Provides a database brought up to this version, and what a restore has left to do.
 */
import { join } from "node:path";
import type { ServerApp } from "../../lib/application.ts";
import { applyOnce, applyUpgrades, readUpgrades } from "../patches.ts";

export default async function (app: ServerApp): Promise<void> {
  const upgrades = readUpgrades(join(import.meta.dirname, "../upgrade.yml"));
  await applyOnce(app, upgrades);
  await applyUpgrades(app, upgrades);
}
