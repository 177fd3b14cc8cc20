import { randomInt } from "node:crypto";
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Downloader } from "../lib/practice/git-sources.ts";
import { createInstance, NAME_SUMAR } from "../lib/practice/remote-configs.ts";
import { buildCast, type DemoPatient } from "./cast.ts";
import { installCodeLists } from "./code-lists.ts";
import { staff } from "./staff.ts";
import { summaryGroups } from "./sumar.ts";
import { demoTemplates } from "./vzory.ts";

export interface Login {
  username: string;
  password: string;
  display: string;
  what: string;
}

const patientFolder = "demo-patients";
const loginFile = "demo-logins.json";

/** Without the letters and digits that look alike. */
const alphabet = "abcdefghjkmnpqrstuvwxyz23456789";
const newPassword = () => Array.from({ length: 8 }, () => alphabet[randomInt(alphabet.length)]).join("");

/** Where the server keeps its copy of a source. What lies there serves although no hosting service is configured. */
const copyOf = (root: string, kind: "cenniky" | "vzory", source: string): string =>
  new Downloader(join(root, "tmp", kind)).addSource(source).target;

/** The price lists and templates that `config-pzs` names, and the groups of the patient's summary. */
function installSources(root: string): void {
  createInstance(join(root, "tmp")).setCachedConfig(NAME_SUMAR, { csv: false, data: summaryGroups });
  for (const folder of ["zp", "soc"])
    cpSync(join(import.meta.dirname, "cenniky", folder), copyOf(root, "cenniky", `demo/cenniky#/${folder}`), {
      recursive: true,
    });
  const templates = copyOf(root, "vzory", "demo/vzory#/");
  mkdirSync(templates, { recursive: true });
  for (const template of demoTemplates)
    writeFileSync(join(templates, `${template.shortcut}.json`), JSON.stringify(template, null, 2));
}

const isEmpty = (folder: string): boolean =>
  !existsSync(folder) || readdirSync(folder).every((name) => name === "log");

/**
 * Puts the demo practice into a data folder, unless something lies there already: a practice of one's own is never
 * touched. The first start imports the patients with the setting of `demoSettings`.
 */
export function installDemo(
  root: string,
  { today = new Date(), password }: { today?: Date; password?: string } = {},
): boolean {
  if (!isEmpty(root)) return false;
  const accounts = staff.map(({ username, display }) => ({
    username,
    display,
    email: `${username}@example.com`,
    password: password ?? newPassword(),
  }));
  const logins = accounts.map(
    (account, place): Login => ({
      username: account.username,
      password: account.password,
      display: account.display,
      what: staff[place]?.what ?? "",
    }),
  );

  const patients = join(root, patientFolder);
  mkdirSync(patients, { recursive: true });
  for (const patient of buildCast(today))
    writeFileSync(join(patients, `${patient.code}.json`), JSON.stringify(patient, null, 2));
  installCodeLists(join(root, "olva-data"));
  installSources(root);
  cpSync(join(import.meta.dirname, "config-pzs"), join(root, "config-pzs"), { recursive: true });
  writeFileSync(join(root, "config-pzs/_init-accounts.json"), JSON.stringify(accounts, null, 2), {
    mode: 0o600,
  });
  writeFileSync(join(root, loginFile), JSON.stringify(logins, null, 2), { mode: 0o600 });
  return true;
}

/** The cast as it was on the day of the installation; of a data folder without a demo practice, as it is today. */
export function installedCast(root: string): DemoPatient[] {
  const folder = join(root, patientFolder);
  if (!existsSync(folder)) return buildCast();
  return readdirSync(folder).map((name) => JSON.parse(readFileSync(join(folder, name), "utf8")));
}

/** The logins with which a data folder was made; none when it is no demo practice. */
export function demoLogins(root: string): Login[] {
  const path = join(root, loginFile);
  return existsSync(path) ? JSON.parse(readFileSync(path, "utf8")) : [];
}

/** Server settings over those of the configuration: code lists come in, and the patients while there are none. */
export function demoSettings(root: string): { qz: { [key: string]: unknown } } {
  const source = join(root, patientFolder);
  return { qz: existsSync(source) ? { patientImport: { when: 1, source }, updateDataOnBoot: true } : {} };
}
