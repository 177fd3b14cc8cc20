/*
 * Drives the documents module without a browser: messages go straight to its handlers, and a small
 * object takes the place of the window. Files come from two temporary folders and links from a
 * local server, while `told`, `copied` and `said` gather the dialogs, the copied paths and what is
 * sent to the page. Those lists are emptied before each test, but the stored folders stay. The
 * order of the tests therefore matters: one of them expects exactly the patient folders that the
 * earlier ones have made.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { HostMessages, HostQuestions } from "../../shared/types/desktop.ts";
import { dialogs } from "../shell/dialogs.ts";
import { messages } from "../shell/messages.ts";
import type { DesktopWindow } from "../shell/window.ts";
import documents from "./index.ts";
import { findRoot } from "./root.ts";

/** Two drives, as far as this computer has them. */
const folder = mkdtempSync(join(tmpdir(), "olva-documents-"));
/**
 * On Linux this is a file system in memory. A hard link from there to a folder on a disk fails, so
 * move() has to copy.
 */
const otherDrive = mkdtempSync("/dev/shm/olva-documents-");
const root = join(folder, "karty/pacienti");
const told: string[] = [];
const copied: string[] = [];
const page = {
  name: "main",
  // Must return a promise, since the module attaches a catch to it.
  copy: async (text: string) => void copied.push(text),
  cookiesFor: async () => "",
} as unknown as DesktopWindow;
const said: unknown[] = [];

/** The page's side of the bridge. */
const send = <Channel extends keyof HostMessages>(channel: Channel, payload: HostMessages[Channel]) =>
  messages.take(page, channel, payload);
const ask = <Channel extends keyof HostQuestions>(
  channel: Channel,
  payload: HostQuestions[Channel]["payload"],
) => messages.take(page, channel, payload);

let server: Server;
const address = (path: string) => `http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`;

beforeAll(async () => {
  server = createServer((request, response) => {
    if (request.url?.startsWith("/gone")) return response.writeHead(404).end("");
    // Ten bytes are promised for each file. "/cut" sends five and then drops the connection, so
    // the download can tell that its file isn't whole.
    response.writeHead(200, { "content-length": 10 });
    if (!request.url?.startsWith("/cut")) return response.end("0123456789");
    response.write("01234", () => response.destroy());
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  vi.spyOn(dialogs, "message").mockImplementation(async (text, title) => void told.push(`${title}: ${text}`));
  vi.spyOn(messages, "send").mockImplementation((...words) => void said.push(words));
  // Has to precede documents(), which looks for the root once and keeps the answer for all its
  // handlers.
  vi.stubEnv("OLVA_DOCUMENTS_PATH", root);
  documents();
});
it("makes no folder where a share isn't mounted", async () => {
  vi.stubEnv("OLVA_DOCUMENTS_PATH", "/mnt/olva-test/pacienti");
  // Asked directly, because the module's own handlers hold on to the root found at the start.
  expect(await findRoot()).toBe(undefined);
  expect(existsSync("/mnt/olva-test")).toBe(false);
  vi.stubEnv("OLVA_DOCUMENTS_PATH", root);
});

beforeEach(() => {
  for (const list of [told, copied, said]) list.length = 0;
});
afterAll(() => {
  server.close();
  for (const path of [folder, otherDrive]) rmSync(path, { recursive: true });
  vi.unstubAllEnvs();
});

/**
 * Type 1 carries paths of files, type 2 addresses.
 */
const upload = (code: string, type: 1 | 2, move: boolean, ...data: string[]) =>
  send("documents-upload", { code, data, type, move });
const file = (path: string, text = "scan") => {
  writeFileSync(path, text);
  return path;
};
const old = new Date("2020-02-03T04:05:06Z");

it.each([
  ["the same drive", folder],
  ["another drive", otherDrive],
])("stores files from %s once, and never over another", async (_, from) => {
  // Gives A/true and A/false, so the two runs don't meet in one folder. It also shows that a code
  // may have a slash in it.
  const code = `A/${from === folder}`;
  // Two dots within a name are no step upwards and must be accepted.
  const scan = file(join(from, "scan..1.pdf"));
  utimesSync(scan, old, old);
  await upload(code, 1, false, scan);
  // The copy keeps the time of the scan, not that of the upload.
  expect(statSync(join(root, code, "scan..1.pdf")).mtime).toEqual(old);
  // From here the source differs from what is stored, so overwriting would show in the content.
  file(scan, "other");
  const letter = file(join(from, "list.txt"));
  await upload(code, 1, true, scan, letter);
  expect(readdirSync(join(root, code))).toEqual(["list.txt", "scan..1.pdf"]);
  expect(readFileSync(join(root, code, "scan..1.pdf"), "utf8")).toBe("scan");
  // The one that hit a name stays where it was.
  expect(readdirSync(from).filter((name) => name.includes("."))).toEqual(["scan..1.pdf"]);
  expect(told).toEqual([
    `Kopírovanie súborov pacienta: Chyby: ${scan} do ${join(root, code, "scan..1.pdf")}: súbor už existuje`,
  ]);
  expect(said.at(-1)).toEqual([
    "main",
    "re:documents-upload",
    { code, data: { count: 2, lastFile: expect.any(Number) } },
  ]);
});

it("takes whole folders, and what a link leads to", async () => {
  const source = join(otherDrive, "CT");
  mkdirSync(join(source, "serie"), { recursive: true });
  const slice = file(join(source, "serie/1.dcm"));
  symlinkSync(slice, join(otherDrive, "rez.dcm"));
  // The link is stored before the folder that holds its target; the other way round, the move of
  // CT would leave it leading nowhere.
  await upload("B", 1, true, join(otherDrive, "rez.dcm"), source);
  expect(told).toEqual([]);
  expect(readdirSync(join(root, "B"), { recursive: true }).sort()).toEqual([
    "CT",
    "CT/serie",
    "CT/serie/1.dcm",
    "rez.dcm",
  ]);
  // The link's target has left its old place by now, so the content can only come from a real
  // copy.
  expect(readFileSync(join(root, "B/rez.dcm"), "utf8")).toBe("scan");
  expect(readdirSync(otherDrive)).not.toContain("CT");
});

it("downloads links whole or not at all, and goes on behind a fault", async () => {
  // The first name decodes to nález.pdf, its query dropped, and the last one hits it. "folder/"
  // leaves an empty name, and "..%2Fx.pdf" decodes to one with a slash; both are refused.
  const names = ["n%C3%A1lez.pdf?x=1.y", "cut.pdf", "gone.pdf", "folder/", "..%2Fx.pdf", "n%C3%A1lez.pdf"];
  await upload("C", 2, true, "not an address", ...names.map(address), address("b.pdf"));
  // No part of cut.pdf is left, and b.pdf, the last in the list, arrived in spite of the faults
  // before it.
  expect(readdirSync(join(root, "C"))).toEqual(["b.pdf", "nález.pdf"]);
  // One upload gives one message, with its faults joined by semicolons.
  const [text = ""] = told;
  for (const fault of [
    "neplatné URL: not an address; ",
    `${address("gone.pdf")} do ${join(root, "C/gone.pdf")}: server odpovedal 404`,
    `neznámy názov súboru z URL: ${address("folder/")}; neznámy názov súboru z URL: ${address("..%2Fx.pdf")}`,
    "nález.pdf: súbor už existuje",
  ])
    expect(text).toContain(fault);
});

it("leaves the folder of a patient to himself", async () => {
  const scan = file(join(folder, "x.pdf"));
  // These lead out of the root, into a neighbour's folder, or to the root itself.
  for (const code of ["../../x", "C/../D", "..\\E", ".", "/"]) {
    await upload(code, 1, false, scan);
    expect(await ask("documents-copy-path", { code, unique: false })).toBeNull();
    expect(await ask("documents-get-info", { code })).toBeNull();
  }
  // One for each refused upload; the two questions answer null without a dialog.
  expect(told).toHaveLength(5);
  // The last part of this path is "..", which as a file name would mean the folder above the
  // patient's.
  await upload("C", 1, true, "/tmp/..");
  expect(told.at(-1)).toContain("„..“ vedie mimo");
  expect(readdirSync(root).sort()).toEqual(["A", "B", "C"]);
});

it("follows a patient who gets another code, and never over another's scan", async () => {
  const follow = (old: string, code: string) => send("documents-follow", { old, code });
  mkdirSync(join(root, "G/CT"), { recursive: true });
  file(join(root, "G/a.pdf"));
  await follow("G", "H");
  // The second time G is gone: the rename fails, an empty count ends the work, and the page still
  // gets the state of H. So it may go when another computer was faster.
  await follow("G", "H");
  expect(said).toEqual(
    Array(2).fill([
      "main",
      "re:documents-refresh",
      { code: "H", data: { count: 2, lastFile: expect.any(Number) } },
    ]),
  );
  // H already has files, so the folder can't simply be renamed. Its files go one by one: b.pdf
  // moves, while a.pdf hits a name and stays in I.
  mkdirSync(join(root, "I"));
  for (const name of ["a.pdf", "b.pdf"]) file(join(root, "I", name), "other");
  await follow("I", "H");
  expect([readdirSync(join(root, "H")), readdirSync(join(root, "I"))]).toEqual([
    ["CT", "a.pdf", "b.pdf"],
    ["a.pdf"],
  ]);
  expect(readFileSync(join(root, "H/a.pdf"), "utf8")).toBe("scan");
  expect(readdirSync(root)).not.toContain("G");
});

it("tells what a folder holds, and where it lies", async () => {
  expect(await ask("documents-is-active", undefined)).toBe(true);
  expect(await ask("documents-get-info", { code: "F" })).toEqual({ count: 0 });
  // Asking for the count must not make a folder.
  expect(readdirSync(root)).not.toContain("F");
  const today = new Date().toISOString().slice(2, 10).replaceAll("-", "");
  const path = `${join(root, "F")}/`;
  // Unlike that question, this makes the folder, so that a program can save under the path.
  expect(await ask("documents-copy-path", { code: "F", unique: false })).toBe(path);
  expect(await ask("documents-copy-path", { code: "F", unique: true })).toBe(`${path}${today}-`);
  expect(copied).toEqual([path, `${path}${today}-`]);
  await send("documents-refresh", { code: "F" });
  // A null for the last file means an empty folder; for the missing one above there was only the
  // count.
  expect(said).toEqual([["main", "re:documents-refresh", { code: "F", data: { count: 0, lastFile: null } }]]);
});
