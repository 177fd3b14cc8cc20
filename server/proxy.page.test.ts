/** A practice behind a proxy with TLS, as `docs/practice.md` describes it: a real one, before the server's own port alone. */
import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Browser } from "playwright-core";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { formatDay } from "../shared/date-math.ts";
import { openBrowser, openContext } from "../test/browser.ts";
import { Keyboard } from "../test/keyboard.ts";
import { logIn } from "../test/login.ts";
import { freePort } from "../test/server.ts";
import { type ServerProcess, startServerProcess } from "../test/server-process.ts";

/**
 * Holds the certificate, the key, and all that nginx writes, so removing it leaves nothing behind.
 */
let folder: string;
let server: ServerProcess;
let browser: Browser;
let proxy: ChildProcess;
/** Of the proxy before the server, and of two that somebody has put before the databases. */
let port: number;
/**
 * Port of the proxy that passes on the client's address in X-Forwarded-For.
 */
let naming: number;
/**
 * Port of the proxy that adds no header about the client.
 */
let silent: number;

/** How many of them this workstation has. */
const templates = async (): Promise<number> => {
  const databases = await indexedDB.databases();
  const name = databases.find((database) => database.name?.includes("templates_"))?.name;
  // Opening a name that doesn't exist would create an empty database, so the count ends here with
  // 0.
  if (!name) return 0;
  const open = indexedDB.open(name);
  await new Promise((resolve) => {
    open.onsuccess = resolve;
  });
  const count = open.result.transaction("document-store").objectStore("document-store").count();
  await new Promise((resolve) => {
    count.onsuccess = resolve;
  });
  // A connection left open could block a later upgrade or deletion of the database by the page.
  open.result.close();
  return count.result;
};

const isListening = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(port, "127.0.0.1", () => resolve(true)).on("error", () => resolve(false));
    // The probe needs only the connection itself and gives it up at once.
    socket.on("connect", () => socket.destroy());
  });

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "olva-proxy-"));
  [server, browser] = await Promise.all([startServerProcess(), openBrowser()]);
  [port, naming, silent] = [await freePort(), await freePort(), await freePort()];
  const [certificate, key] = [join(folder, "olva.crt"), join(folder, "olva.key")];
  // Split at the spaces below, so no argument may contain one. The option -nodes leaves the key
  // without a passphrase, which nobody could enter when nginx starts.
  const request = "req -x509 -newkey rsa:2048 -nodes -days 2 -subj /CN=olva.example";
  execFileSync("openssl", [...request.split(" "), "-keyout", key, "-out", certificate], { stdio: "ignore" });

  const guide = readFileSync(join(import.meta.dirname, "../docs/practice.md"), "utf8");
  // Takes the first nginx block of the guide, so the test runs the very text that a practice would
  // copy. Without such a block nothing listens on the port, and the wait at the end of this setup
  // fails.
  const described = /```nginx\n(.*?)```/s.exec(guide)?.[1] ?? "";
  // Only ports, addresses and paths are exchanged. The server's address is replaced wherever it
  // occurs, the others at their first place.
  const here = described
    .replace("listen 443", `listen 127.0.0.1:${port}`)
    .replaceAll("http://127.0.0.1:3000", server.url)
    .replace("/etc/ssl/olva.crt", certificate)
    .replace("/etc/ssl/olva.key", key);
  // In the foreground, nginx stays the child process that is stopped at the end. Its pid file and
  // temporary folders lie in the test's own folder, so it needs no rights to those of the system.
  const configuration = `
    daemon off;
    pid ${folder}/nginx.pid;
    error_log stderr;
    events {}
    http {
      access_log off;
      client_body_temp_path ${folder}/body;
      proxy_temp_path ${folder}/proxy;
      fastcgi_temp_path ${folder}/fastcgi;
      uwsgi_temp_path ${folder}/uwsgi;
      scgi_temp_path ${folder}/scgi;
      ${here}
      server {
        listen 127.0.0.1:${silent};
        location / { proxy_pass ${server.dbUrl}; }
      }
      server {
        listen 127.0.0.1:${naming};
        location / {
          proxy_pass ${server.dbUrl};
          proxy_http_version 1.1;
          proxy_set_header X-Forwarded-For $proxy_add_x_forwarded_for;
        }
      }
    }`;
  const file = join(folder, "nginx.conf");
  writeFileSync(file, configuration);
  // Some systems keep nginx in /usr/sbin, which is often not in an ordinary user's PATH.
  const path = `${process.env["PATH"]}:/usr/sbin`;
  proxy = spawn("nginx", ["-p", folder, "-e", "stderr", "-c", file], {
    stdio: "inherit",
    env: { ...process.env, PATH: path },
  });
  // The spawn returns before nginx listens, so the port is tried until it answers, for up to 30
  // seconds.
  await vi.waitFor(async () => expect(await isListening(port)).toBe(true), 30_000);
});
afterAll(async () => {
  // The question marks and the condition below let the cleanup work when the setup failed halfway.
  await browser?.close();
  if (proxy) {
    proxy.kill();
    // Waits for the end of nginx, which still uses the folder that is removed below.
    await once(proxy, "close");
  }
  await server?.remove();
  rmSync(folder, { recursive: true, force: true });
});

it("gives a workstation everything: a visit, a template by its shortcut, the files of a month", async () => {
  // The certificate is signed by itself, so the browser would refuse the page without this option.
  const page = await (await openContext(browser, { ignoreHTTPSErrors: true })).newPage();
  // Listens before the page is opened, so that no socket is missed. It waits for a received frame,
  // because an address alone would not show that the proxy carries the traffic of the socket.
  const heard = new Promise<string>((resolve) => {
    page.on("websocket", (socket) => socket.on("framereceived", () => resolve(socket.url())));
  });
  await page.goto(`https://localhost:${port}/`);
  await logIn(page);
  expect(await heard).toContain(`wss://localhost:${port}/realtime`);
  await page.keyboard.press("Alt+h");
  // Keys typed before the search field has the focus would go elsewhere.
  await page.waitForFunction(() => document.activeElement?.ariaLabel === "Hľadať");
  await new Keyboard(page).type("Breza");
  await page.getByText("Breza Milan").first().waitFor();
  await page.keyboard.press("Enter");
  await page.waitForFunction(() => document.activeElement?.matches(".session .dekurz"));
  // The first replication may still run.
  await expect.poll(() => page.evaluate(templates)).toBeGreaterThan(5);
  // The shortcut is typed only after the templates have arrived, as it is their text that has to
  // replace it.
  await new Keyboard(page).type("Kontrola").press("Enter").type("an#");
  await page.getByText("Mandle zväčšené s čapmi").waitFor();
  const { call } = await server.openWindow("doktor");
  const [patient] = await call("GET", "/patients?filter[where][lastName]=Breza");
  const stored = async () => JSON.stringify(await call("GET", `/patients/${patient.id}/hrs`));
  // Asks the server and not the page: text on the screen may not be stored yet, hence the polling.
  await expect.poll(stored).toContain("Mandle zväčšené s čapmi");

  const now = new Date();
  // getMonth counts from 0, so a day in January 2026 gives "2026/01".
  const month = `${now.getFullYear()}/${String(now.getMonth() + 1).padStart(2, "0")}`;
  const faOpts = { datumOdoslania: formatDay(now), dniSplatnosti: "14", lekarId: null };
  await call("POST", "/months/makeContext", { contextId: "auto", refDate: month, config: { faOpts } });
  // Awaited only further down; if the wait began after the request, a quick download could be
  // missed.
  const download = page.waitForEvent("download");
  // As the window in which the claims are shown asks for them.
  await page.evaluate(
    (request) => {
      const { qzMsgPrint2Ui } = window as unknown as { qzMsgPrint2Ui(action: string, payload: object): void };
      qzMsgPrint2Ui("SAGA_UZAVIERKA_ZIP", request);
    },
    { contextId: "auto", obdobie: month, faOpts, serveBundle: true },
  );
  expect((await download).url()).toContain(`https://localhost:${port}/`);
  const file = readFileSync(await (await download).path());
  // A ZIP archive begins with these two letters, while an error page would not.
  expect(file.subarray(0, 2).toString()).toBe("PK");
});

it("opens the databases to nobody through a proxy before them", async () => {
  // A valid login, so the refusals below are not due to a missing token.
  const { id: token } = await server.login("doktor");
  for (const place of [silent, naming]) {
    const statusOf = async (path: string) =>
      (await fetch(`http://127.0.0.1:${place}${path}`, { headers: { authorization: token } })).status;
    const paths = ["/_all_dbs", "/amb-users/_all_docs?include_docs=true", "/ambdata/_all_docs", "/_utils/"];
    // The path stands beside the status so that a failure names the path it belongs to.
    for (const path of paths) expect([path, await statusOf(path)]).toEqual([path, 403]);
    // Shows that the proxy does reach the databases with this token, so each 403 above is a
    // refusal and not a broken route. The same path without a token gives 401.
    expect(await statusOf("/amb-templates")).toBe(200);
    expect((await fetch(`http://127.0.0.1:${place}/amb-templates`)).status).toBe(401);
  }
});
