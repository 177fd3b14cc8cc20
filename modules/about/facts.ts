/** What the about window tells of this program and the computer. */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { dataFolder, readSettings } from "../shell/settings.ts";

const applicationFolder = join(import.meta.dirname, "../..");
const systems: { [platform: string]: string } = { win32: "Windows", darwin: "macOS" };

/** An address may hold a login, as in "http://admin:password@host": the name stays. */
export const withoutPasswords = (text: string): string =>
  text.replace(/(^|[\s,;"']|\/\/)(?!\w+:\/\/)([^\s,;"'/:@]*):\S*@/g, "$1$2@");

/** By their names: a login alone has no form by which it could be known. */
const isSecret = (name: string): boolean => /login|passw|secret|token|key/i.test(name);

const settingsOfOlva = (): [string, string][] =>
  Object.entries(process.env)
    .filter(([name]) => /^olva/i.test(name))
    .map(([name, value = ""]) => [name, isSecret(name) ? "…" : withoutPasswords(value)]);

export type Row = [label: string, value: string, hint?: string];

export function facts(): { version: string; rows: Row[]; versions: string } {
  const { version } = JSON.parse(readFileSync(join(applicationFolder, "package.json"), "utf8"));
  const { server } = readSettings();
  const isServing = (globalThis as { qzHxStarting?: boolean }).qzHxStarting;
  const rows: Row[] = [
    ["Pribalený server:", `${version}${isServing ? "" : " (vypnuté)"}`],
    ["Pribalené UI:", existsSync(join(applicationFolder, "client")) ? "áno" : "nie"],
    ...(server ? [["Posledné pripojenie:", withoutPasswords(server)] as Row] : []),
    ["Operačný systém:", systems[process.platform] ?? "Linux"],
    ["Verzia prostredia:", process.versions.node, dataFolder()],
  ];
  const versions = [...Object.entries(process.versions), ...settingsOfOlva()];
  return { version, rows, versions: versions.map(([name, value]) => `${name}: ${value}`).join(", ") };
}
