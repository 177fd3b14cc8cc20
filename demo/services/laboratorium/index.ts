/** Plays the server on which a laboratory leaves its results: SFTP with a password. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import type { Server as NetServer } from "node:net";
import { join } from "node:path";
import JSON5 from "json5";
import ssh2 from "ssh2";
import { installedCast } from "../../install.ts";
import { listen, play } from "../stand-in.ts";
import { serveFiles } from "./files.ts";
import { messageOf, type Report } from "./message.ts";
import { demoReports } from "./results.ts";

export type LaboratoryDeeds = {
  /** How a practice reaches it: an entry of `config.lab-sync`. */
  service(): { host: string; port: number; protocol: "sftp"; user: string; pass: string };
  deliver(name: string, reports: Report[]): void;
  /** Lists these names too, as no honest server would. */
  pretend(names: string[]): void;
};

const doctor = "config-pzs/P90001020101-A90001020.json";
const settingsIn = (path: string) => JSON5.parse(readFileSync(path, "utf8"));
const { udolie: entry } = settingsIn(join(import.meta.dirname, "../..", doctor)).config["lab-sync"];

/** Its port is known only now. A practice that was installed before there was a laboratory gets the whole entry. */
function enter(path: string, port: number): void {
  if (!existsSync(path)) return;
  const settings = settingsIn(path);
  const labs = settings.config["lab-sync"];
  settings.config["lab-sync"] = { ...labs, udolie: { ...(labs?.udolie ?? entry), port } };
  writeFileSync(path, JSON.stringify(settings, null, 2));
}

await play("laboratorium", async ({ root, folder }) => {
  const key = join(folder, "host-key");
  if (!existsSync(key))
    writeFileSync(key, ssh2.utils.generateKeyPairSync("ed25519").private, { mode: 0o600 });
  const results = join(folder, "vysledky");
  const deliver = (name: string, reports: Report[]) => writeFileSync(join(results, name), messageOf(reports));
  if (!existsSync(results)) {
    mkdirSync(results);
    for (const [name, report] of Object.entries(demoReports(installedCast(root)))) deliver(name, [report]);
  }
  let pretended: string[] = [];

  const server = new ssh2.Server({ hostKeys: [readFileSync(key)] }, (client) => {
    client.on("error", () => {});
    client.on("authentication", (login) => {
      const isRight =
        login.method === "password" && login.username === entry.user && login.password === entry.pass;
      if (isRight) login.accept();
      else login.reject(["password"]);
    });
    client.on("session", (accept) => {
      accept().on("sftp", (accept) => serveFiles(accept(), results, () => pretended));
    });
  });
  const port = await listen(server as unknown as NetServer, folder);
  enter(join(root, doctor), port);

  const deeds: LaboratoryDeeds = {
    service: () => ({ ...entry, port }),
    deliver,
    pretend: (names) => {
      pretended = names;
    },
  };
  // Who has just logged in hears of what waits within a minute.
  const plugin = { hxIsProduction: true, delayMin: 0.75 };
  return { settings: { hxplugins: { plugins: { "lab-sync": plugin } } }, deeds };
});
