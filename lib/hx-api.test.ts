/*
 * Runs the REST client against an app started for these tests, and a forked script against the log
 * of its parent. The `echo` method answers with the arguments, identity and address it received,
 * so the tests compare what the client really sent. The address of the server is set once for the
 * whole process, before the first call.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { hello } from "../common/models/hello/model.ts";
import { startRestApp, type TestRestApp } from "../test/rest-app.ts";
import { attachLogToChildProcess } from "./child-process-log.ts";
import { alterHr, del, get, HxApiError, loginToHx, patch, post, setHxApiUrl } from "./hx-api.ts";
import type { PzsConfig } from "./practice/types.ts";
import { arg, defineModel, method } from "./rest/index.ts";

/**
 * One route for each HTTP method that the client offers, so a single handler serves all its calls.
 */
const echo = method({
  route: ["GET /", "POST /alter", "PATCH /", "DELETE /"],
  accepts: { bulkPayload: arg.any().optional(), where: arg.object().optional() },
  handler: (args, { options, req }) => ({ ...args, identity: options.identity, url: req.url }),
});
const hrs = defineModel({ name: "hr", plural: "hrs", methods: { echo } });
const doctor = "A11111020@P22222333444";

let rest: TestRestApp;
beforeAll(async () => {
  rest = await startRestApp({
    models: [hello, hrs],
    withAccounts: true,
    settings: {
      pzsConfig: { [doctor]: {}, getSafeIdentity: () => ({ config: {} }) } as unknown as PzsConfig,
      pzsAccount: { lekar: { [doctor]: { roles: ["lekar"] } } },
    },
  });
  // The blanks check that the address is trimmed before paths are appended to it.
  setHxApiUrl(` ${rest.url} `);
});
afterAll(() => rest.close());

describe("the client of the REST API", () => {
  it("logs in and sends token, user and identity with every request", async () => {
    await rest.loginAs("lekar");
    const { token, userId, identity, userData } = await loginToHx("lekar", "lekar-heslo");
    expect([identity, userData.userName]).toEqual([doctor, "lekar"]);
    const tasks = [
      { hrId: "1", action: "a" },
      { hrId: "2", action: "b" },
    ];
    // In the order in which `queryOf` puts them: token first, then user.
    const url = `access_token=${token}&user_id=${userId}`;
    expect(await alterHr(tasks, token, userId, identity)).toEqual({
      bulkPayload: tasks,
      identity: doctor,
      url: `/api/hrs/alter?${url}`,
    });
    // Without a user id the query carries the token alone.
    expect(await get("hrs", { bulkPayload: 1 }, token)).toMatchObject({ bulkPayload: 1 });
    // "ž" is one character but two bytes in UTF-8: a content length counted in characters would
    // cut the body short.
    expect(await patch("hrs", { bulkPayload: "ž" }, token)).toMatchObject({ bulkPayload: "ž" });
    // The nested object travels as JSON in the query; unless escaped, its "&" would end the
    // parameter early.
    expect(await del("hrs", { where: { a: { b: "&" } } }, token)).toMatchObject({ where: { a: { b: "&" } } });
  });

  it("escapes what goes into the query, and fails with the server's answer", async () => {
    // Unescaped, this token would split into a token "a" and a second `user_id`. A call that
    // succeeds gives no `HxApiError` either, so the next line fails the test in both cases.
    const refused = await post("hrs/alter", {}, "a&user_id=b", "c").catch((error: unknown) => error);
    if (!(refused instanceof HxApiError)) throw refused;
    expect([refused.status, JSON.parse(refused.body).error.statusCode]).toEqual([401, 401]);
    // Refused before anything is sent, with the name of the empty member in the message.
    await expect(del("hrs", { where: undefined })).rejects.toThrow("where");
    await expect(loginToHx("lekar", "x")).rejects.toMatchObject({ status: 401 });
  });
});

it("brings the lines of a child process into its parent's log", async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-child-"));
  const script = join(folder, "child.ts");
  // An import in the script needs a file URL, because a Windows path with a drive letter is no
  // valid specifier.
  const library = pathToFileURL(join(import.meta.dirname, "child-process-log.ts"));
  writeFileSync(
    script,
    `import { logFromChildProcess as log } from "${library}";
     log("error", "lab-download", new TypeError("cut"), 5);
     process.send({ type: "verbose", text: "x" });
     process.send(null);
     log("info", "end");
     process.disconnect();`,
  );
  const lines: string[][] = [];
  const write = (level: string) => (text: string) => lines.push([level, text]);
  const levels = ["trace", "debug", "info", "warn", "error", "fatal"] as const;
  // The script lies in a temporary folder, so tsx, which lets it load TypeScript, is resolved from
  // here.
  const child = fork(script, { execArgv: ["--import", import.meta.resolve("tsx")] });
  attachLogToChildProcess(child, Object.fromEntries(levels.map((level) => [level, write(level)])) as never);
  // "close" comes after the process has ended and its streams are closed.
  await once(child, "close");
  rmSync(folder, { recursive: true });
  // The two messages sent by hand, one with a level outside `levels` and one null, must leave no
  // line and must not stop the later "end".
  expect(lines).toEqual([
    ["error", "lab-download; TypeError: cut; 5"],
    ["info", "end"],
  ]);
});
