import { spawn } from "node:child_process";
import { once } from "node:events";
import { cpSync, mkdtempSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { buildCast } from "../demo/cast.ts";
import { installDemo } from "../demo/install.ts";
import { demoTemplates } from "../demo/vzory.ts";
import { startLimit, startServer, type TestServer } from "../test/server.ts";

describe("a server over an empty data folder", () => {
  let server: TestServer;
  beforeAll(async () => {
    server = await startServer({ demo: true });
  });
  afterAll(() => server.remove());

  it("lets every account of the list in, and none with another password", async () => {
    expect(server.logins.length).toBeGreaterThan(4);
    for (const { username } of server.logins) expect((await server.login(username)).id).toBeTruthy();
    const refused = await fetch(`${server.url}/api/accounts/login`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ username: "admin", password: "Heslo" }),
    });
    expect(refused.status).toBe(401);
  });

  it("asks for a login before it shows accounts and templates, and keeps tokens out of its logs", async () => {
    const statusOf = async (path: string, authorization = "") =>
      (await fetch(server.url + path, { headers: { authorization } })).status;
    expect(await statusOf("/api/accounts")).toBe(401);
    // Also from this computer: a proxy may stand on it.
    expect(await statusOf("/db/amb-templates")).toBe(401);
    const { id } = await server.login("admin");
    expect([await statusOf("/db/amb-templates", id), await statusOf("/db/amb-users", id)]).toEqual([
      200, 403,
    ]);
    const post = async (path: string, body: object) => {
      const headers = { authorization: id, "content-type": "application/json" };
      return (await fetch(server.url + path, { method: "POST", headers, body: JSON.stringify(body) })).json();
    };
    const former = { username: "byvala", password: "heslo" };
    await post("/api/accounts", { ...former, email: "byvala@example.com" });
    const { id: withoutRole } = (await post("/api/accounts/login", former)) as { id: string };
    expect(await statusOf("/db/amb-templates", withoutRole)).toBe(401);
    const listed = await fetch(`${server.url}/api/accounts?access_token=${id}`);
    expect(listed.status).toBe(200);
    const accounts = (await listed.json()) as { username: string }[];
    expect(accounts.map(({ username }) => username)).toContain("plugin");
    const readLog = () => readFileSync(join(server.root, "log/access.log"), "utf8");
    await expect
      .poll(readLog)
      .toMatch(/^\S+Z 127\.0\.0\.1 200 \d+ [\d.]+ GET \/api\/accounts\?access_token=\*\*\*$/m);
    expect(readLog() + server.output()).not.toContain(id);
  });

  it("has the patients of the demo practice with their records, and its templates", async () => {
    const { id } = await server.login("doktor");
    const get = async (path: string) =>
      (await fetch(`${server.url}/api/${path}`, { headers: { authorization: id } })).json() as Promise<
        { [field: string]: string }[]
      >;
    const patients = await get("patients");
    expect(patients).toHaveLength(buildCast().length);
    const old = patients.find(({ lastName }) => lastName === "Dubový");
    expect((await get(`patients/${old?.["id"]}/hrs`)).length).toBeGreaterThan(80);
    expect((await get("appointments")).length).toBeGreaterThan(5);
    const view = `${server.dbUrl}/amb-templates/_design/template/_view/byTitle`;
    const templates = await fetch(view, { headers: { authorization: id } });
    expect(await templates.json()).toMatchObject({ total_rows: demoTemplates.length });
    expect(server.output()).not.toContain("is passed over");
  });

  it("keeps no password in its files, and accounts and passwords over a restart", async () => {
    const file = join(server.root, "config-pzs/_init-accounts.json");
    if (process.platform !== "win32") expect(statSync(join(file, "..")).mode & 0o007).toBe(0);
    expect(readFileSync(file, "utf8")).toContain("doktor");
    expect(readFileSync(file, "utf8")).not.toContain("heslo");
    await server.stop("SIGKILL");

    const items: object[] = JSON.parse(readFileSync(file, "utf8"));
    const added = [
      { username: "sestra", __delete: 0 },
      { username: "doktor", email: "doktor@example.com", display: "Nové meno", __update: false },
    ];
    writeFileSync(file, JSON.stringify([...items, ...added]));
    server = await startServer({ root: server.root });
    await expect(server.login("sestra")).rejects.toThrow("401");
    const { id, userId } = await server.login("doktor");
    const own = await fetch(`${server.url}/api/accounts/${userId}?access_token=${id}`);
    expect(await own.json()).toMatchObject({
      username: "doktor",
      display: "Nové meno",
      prefs: { hr_close_confirm: 1 },
    });
    expect(JSON.parse(readFileSync(file, "utf8")).slice(-2)).toEqual([
      { username: "sestra", __delete: 0 },
      { username: "doktor", email: "doktor@example.com", display: "Nové meno" },
    ]);
  });

  it("starts whatever its list of accounts says, names what it could not take, and takes it once it is mended", async () => {
    const file = join(server.root, "config-pzs/_init-accounts.json");
    const taken = { email: "doktor@example.com", password: "tretie" };
    const restart = async (items: object) => {
      await server.stop();
      writeFileSync(file, JSON.stringify(items));
      server = await startServer({ root: server.root });
      return JSON.parse(readFileSync(file, "utf8"));
    };
    const mayLogIn = async (username: string, password: string) => {
      const answer = await fetch(`${server.url}/api/accounts/login`, {
        method: "POST",
        headers: { "content-type": "application/json" },
        body: JSON.stringify({ username, password }),
      });
      return answer.ok;
    };

    const kept = await restart([
      { username: "nova ", email: "nova@example.com", password: "prvé" },
      { username: "eva", ...taken },
      { username: "iva", password: "štvrté" },
      { username: 77, email: "ema@example.com", password: 24681012 },
      { username: "nova", password: "podruhé" },
      { username: "recepcia", ...taken, __update: true },
      { username: "doktor", password: "bez značky" },
    ]);
    expect(kept).toEqual([
      { username: "nova", email: "nova@example.com" },
      { username: "eva", ...taken },
      { username: "iva", password: "štvrté" },
      { username: "77", email: "ema@example.com" },
      { username: "nova", password: "podruhé" },
      { username: "recepcia", ...taken, __update: true },
      { username: "doktor", password: "bez značky" },
    ]);
    const told = /.*_init-accounts.* \[UI\]/.exec(server.output())?.[0];
    expect(told).toContain(
      "eva: e-mail doktor@example.com už má iné konto; iva: chýba e-mail; recepcia: e-mail doktor@example.com už má iné konto",
    );
    expect(told).toMatch(/nova: .*"__update": true.*; doktor: .*"__update": true/);
    expect([await mayLogIn("nova", "prvé"), await mayLogIn("77", "24681012")]).toEqual([true, true]);

    const mended = kept.map((item: { username: string }) => ({
      ...item,
      email: `${item.username}@example.com`,
      ...(["doktor", "nova"].includes(item.username) && { __update: true }),
    }));
    expect(JSON.stringify(await restart(mended))).not.toContain("password");
    expect(server.output()).not.toContain("_init-accounts");
    const logins = {
      eva: "tretie",
      iva: "štvrté",
      recepcia: "tretie",
      doktor: "bez značky",
      nova: "podruhé",
    };
    for (const [name, password] of Object.entries(logins))
      expect([name, await mayLogIn(name, password)]).toEqual([name, true]);

    const alone = { username: "sama", email: "sama@example.com", password: "x" };
    expect(await restart(alone)).toEqual(alone);
    expect(server.output()).toMatch(/_init-accounts.json sa nepoužil.*\[UI\]/);
  });
});

describe("a server that can't start ends", () => {
  it.each([
    ["a configuration that says nothing of the e-health system", { ezdravie: null }, "ezdravie"],
    ["a port that another program has", {}, "EADDRINUSE"],
  ])("%s", async (_name, settings, complaint) => {
    const taken = createServer().listen(0, "127.0.0.1");
    await once(taken, "listening");
    const { port } = taken.address() as { port: number };
    try {
      const start = startServer({ settings: complaint === "EADDRINUSE" ? { port } : settings });
      await expect(start).rejects.toThrow(new RegExp(`ended with 1:[\\s\\S]*${complaint}`));
    } finally {
      taken.close();
    }
  });
});

it("an error that nobody caught is logged and does not end the process", async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-uncaught-"));
  const script = join(folder, "main.mjs");
  const server = pathToFileURL(join(import.meta.dirname, "server.ts")).href;
  writeFileSync(
    script,
    `import { surviveUncaughtErrors } from "${server}";
    surviveUncaughtErrors();
    setTimeout(() => { throw new Error("thrown"); }, 1);
    setTimeout(() => Promise.reject(new Error("rejected")), 2);
    setTimeout(() => { console.log("still here"); process.exit(0); }, 200);`,
  );
  const child = spawn(process.execPath, ["--import", import.meta.resolve("tsx"), script]);
  let output = "";
  child.stdout.on("data", (chunk) => {
    output += chunk;
  });
  const [code] = await once(child, "close");
  expect(code).toBe(0);
  expect(output).toMatch(/thrown[\s\S]*rejected[\s\S]*still here/);
});

it(
  "tells a new practice what it lacks to write, prescribe and close a month, and the demo practice nothing",
  async () => {
    const practice = "config-pzs/P90001020101.json";
    const said = async (soap: object, prepare: (root: string) => void) => {
      const root = join(mkdtempSync(join(tmpdir(), "olva-lacks-")), "data");
      prepare(root);
      const server = await startServer({
        root,
        settings: { hxplugins: { plugins: { "blo-predpis": { soap } } } },
      });
      // It is the last thing that is looked for.
      await expect.poll(server.output, { timeout: startLimit }).toMatch(/s: Cenníky .*\[UI\]/);
      await server.remove();
      return server.output().match(/(Recepty|Opisy|Prázdne|Cenníky) .*(?= \[UI\])/g);
    };
    const own = await said({}, (root) => {
      cpSync(join(import.meta.dirname, "../demo/config-pzs"), join(root, "config-pzs"), { recursive: true });
      // As after the made-up logins were taken out; another doctor keeps one insurer.
      for (const [doctor, insurers] of [
        ["P90001020101-A90001020", /"(blo|vszp|union)": .*/g],
        ["P90001020101-A90002001", /"(vszp|union)": .*/g],
      ] as const) {
        const file = join(root, "config-pzs", `${doctor}.json`);
        writeFileSync(file, readFileSync(file, "utf8").replace(insurers, ""));
      }
    });
    const unreachable = "chýbajúci cenník, nastavenie gitHosts nemá adresu služby github";
    expect(own).toEqual([
      "Recepty sa neposielajú, žiadna poisťovňa nie je zapnutá: MUDr. Katarína Lipová",
      expect.stringContaining("hxIsProduction"),
      expect.stringMatching(/^Opisy .*: blo$/),
      expect.stringMatching(/^Prázdne číselníky: .*diagnoza, vykon/),
      `Cenníky 24, 25, 27, soc: ${unreachable}`,
    ]);
    const demo = await said({ endpoint: "http://127.0.0.1:1/" }, (root) => {
      installDemo(root);
      const text = readFileSync(join(root, practice), "utf8");
      writeFileSync(join(root, practice), text.replace("demo/cenniky#/soc", "nikto/cenniky#/soc"));
    });
    expect(demo).toEqual([`Cenníky soc: ${unreachable}`]);
  },
  3 * startLimit,
);
