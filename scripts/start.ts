/** Starts the data server: with the practice's own configuration where there is one, else with the demo practice. */
import { existsSync, readdirSync } from "node:fs";
import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { demoLogins, demoSettings, installDemo } from "../demo/install.ts";
import { standIns, startStandIn } from "../demo/services/start.ts";
import { verifyPassword } from "../lib/passwords.ts";
import { exitCodeOf } from "../server/backup/exit-error.ts";
import { merge } from "../server/merge.ts";
import { loadServer, surviveUncaughtErrors } from "../server/server.ts";

const repository = join(import.meta.dirname, "..");

const hasOwnConfiguration = (): boolean =>
  process.env.NODE_ENV === "production" ||
  process.env.OLVA_CONFIG_OVERRIDE !== undefined ||
  existsSync(join(homedir(), ".olva/olva-hx.config")) ||
  existsSync(join(process.env.programdata ?? "/var/lib", "olva/olva-hx.config")) ||
  readdirSync(join(repository, "server")).some((name) => name.startsWith("config.local.override."));

/** Beside it the outside services are played: everything works, and nothing leaves this computer. */
const demoPractice = async () => {
  // Its visits and texts have Slovak times, also where a container keeps another one.
  process.env.TZ ??= "Europe/Bratislava";
  const root = resolve(process.env.OLVA_PATH_ROOT ?? join(repository, ".olva"));
  installDemo(root);
  const port = Number(process.env.SERVER_PORT ?? 3000);
  const settings = {
    host: process.env.SERVER_HOST ?? "127.0.0.1",
    port,
    // The databases lie beside the server's own port when that one was moved, so that two can run side by side.
    ...(process.env.SERVER_PORT && { pouchdb: { port: port + 1 } }),
    qz: {
      ...demoSettings(root).qz,
      olvaPathMap: { root },
      // Only into its file: the address and the logins stay in sight. `--log-pretty-print` shows it here, too.
      initialStreams: [{ type: "rotating-file" }],
    },
  };
  // Requests of a real practice must never end at a stand-in.
  const isDemo = demoLogins(root).length > 0;
  const services = await Promise.all(isDemo ? standIns.map((name) => startStandIn(name, root)) : []);
  return {
    root,
    settings: services.reduce((all, service) => merge(all, service.settings), settings as unknown),
  };
};

/** The databases and the server have a port each. */
function adviceFor(port: number | undefined, databasePort: number | undefined): string {
  if (!hasOwnConfiguration()) return "Name another one: SERVER_PORT=3100 npm start";
  const setting =
    port === databasePort
      ? 'the setting "pouchdb: { port: … }"'
      : process.env.NODE_ENV === "production"
        ? "the variable SERVER_PORT"
        : 'the setting "port"';
  return `Olva may be running already. If it isn't, name another port in ${setting}.`;
}

surviveUncaughtErrors();
let databasePort: number | undefined;
try {
  const demo = hasOwnConfiguration() ? undefined : await demoPractice();
  const { app, booted } = await loadServer({ listen: true, overrides: demo?.settings });
  databasePort = app.get("pouchdb").port;
  await booted;
  console.log(`\n  Olva: ${app.get("url")}\n`);
  const logins = demo ? demoLogins(demo.root) : [];
  for (const { username, password, what } of logins) {
    const account = await app.models.account.findOne({ where: { username } });
    // Whoever has changed a password must not take the old one for the result.
    const isValid = account && (await verifyPassword(password, account.password));
    console.log(`  ${username.padEnd(10)} ${(isValid ? password : "(changed)").padEnd(10)} ${what}`);
  }
  if (demo) console.log(`\n  The demo practice lies in ${demo.root}`);
} catch (error) {
  const { code, port } = error as { code?: string; port?: number };
  if (code === "EADDRINUSE") console.error(`Port ${port} is taken. ${adviceFor(port, databasePort)}`);
  else console.error(error);
  process.exit(exitCodeOf(error));
}
