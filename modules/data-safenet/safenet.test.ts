/*
 * Exercises the journal at three depths: `SafeNet` writing straight into a folder, `isTrusted`
 * judging folders by owner and mode, and `dataSafenet` hearing pages through `messages`. The
 * folders are real ones below a single temporary root, because modes, owners and failing writes
 * are what is tested. Results are read back from the disk, from `actions.log` and from the files
 * named by hash.
 */
import {
  chmodSync,
  chownSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it, vi } from "vitest";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";
import type { DesktopWindow } from "../shell/window.ts";
import { isTrusted } from "./folder.ts";
import dataSafenet from "./index.ts";
import { SafeNet } from "./safenet.ts";

const root = mkdtempSync(join(tmpdir(), "olva-safenet-"));
afterAll(() => rmSync(root, { recursive: true }));
/**
 * The mode is set by a second call because the umask would take bits such as 0o022 away from what
 * `mkdirSync` is given. A folder that exists already just gets the new mode.
 */
const made = (name: string, mode = 0o755): string => {
  mkdirSync(join(root, name), { recursive: true });
  chmodSync(join(root, name), mode);
  return join(root, name);
};
/**
 * Each line of the log ends with a line break, so the last element is an empty string: a start and
 * one event give three elements.
 */
const linesOf = (folder: string): string[] => readFileSync(join(folder, "actions.log"), "utf8").split("\n");
const filesIn = (folder: string): string[] =>
  (readdirSync(folder, { recursive: true }) as string[]).filter((path) =>
    statSync(join(folder, path)).isFile(),
  );

it("writes a line for each event, and the same data once", () => {
  const folder = made("journal");
  const journal = new SafeNet(folder);
  // SHA-1 of {"a":1}
  const hash = "9f89c740ceb46d7418c924a78ac57941d5e96520";
  journal.insert("hr", { a: 1 }, "id1");
  journal.insert("hr", { a: 1 }, "id1");
  journal.insert("hr", "čo\niné");
  // Another hash came between, so `lastHash` no longer holds this one back: `store` is called and
  // returns early because the file exists.
  journal.insert("hr", { a: 1 });
  // `JSON.stringify` gives undefined here and the hash refuses it, before `hash` is set: the line
  // becomes an error with an empty hash.
  journal.insert("trace", undefined, "id2");
  const [start, ...lines] = linesOf(folder);
  const when = "[A-Z][a-z]{2} [A-Z][a-z]{2} \\d\\d \\d{4} \\d\\d:\\d\\d:\\d\\d GMT[+-]\\d{4} \\(.+\\)";
  expect(start).toMatch(new RegExp(`^start: ${when}$`));
  expect(lines.map((line) => line.replace(new RegExp(`^${when}`), ""))).toEqual([
    `|hr|${hash}|id1`,
    `|hr|${hash}|id1`,
    expect.stringMatching(/^\|hr\|[0-9a-f]{40}\|$/),
    `|hr|${hash}|`,
    expect.stringMatching(/^\|e\|\|./),
    "",
  ]);
  // Forty hex digits make ten pieces of four: nine nested folders and the name of the file,
  // `9f89/c740/…/6520`.
  const path = hash.match(/.{4}/g)!.join("/");
  // The log itself, the object stored once for three events, and the string.
  expect(filesIn(folder)).toHaveLength(3);
  expect(readFileSync(join(folder, path), "utf8")).toBe('{"a":1}');
  // Patients' data are nobody else's business.
  expect(statSync(join(folder, path)).mode & 0o077).toBe(0);
});

it("tells when data could not be stored, and stores them the next time", () => {
  const folder = made("blocked");
  const journal = new SafeNet(folder);
  journal.insert("hr", { a: 1 });
  const [, line = ""] = linesOf(folder);
  const hash = line.split("|")[2]!;
  rmSync(join(folder, hash.slice(0, 4)), { recursive: true });
  // A plain file where the first folder of the path belongs makes `mkdirSync` fail, with a message
  // that begins with its E code.
  writeFileSync(join(folder, hash.slice(0, 4)), "in the way");
  // Other data in between change `lastHash`. Without them the next insert would skip `store` and
  // meet no error.
  journal.insert("hr", {});
  journal.insert("hr", { a: 1 });
  expect(linesOf(folder).at(-2)).toMatch(new RegExp(`\\|e\\|${hash}\\|E`));
  rmSync(join(folder, hash.slice(0, 4)));
  // The failure came before `lastHash` was set, so the same data are tried again now that the way
  // is free.
  journal.insert("hr", { a: 1 });
  expect(existsSync(join(folder, ...hash.match(/.{4}/g)!))).toBe(true);
});

// Just root may give a folder to another user. The sticky bit excuses a folder above, as /tmp or
// `shared` over `shared/own`, but not the journal's folder itself: `shared` alone is refused.
it.skipIf(process.getuid?.() !== 0)("trusts a folder that only its user and root can change", () => {
  const nobody = 65534;
  const cases: [boolean, string][] = [
    [true, made("own")],
    [false, made("open", 0o777)],
    [false, made("group", 0o775)],
    [false, made("shared", 0o1777)],
    [true, made("shared/own")],
    [false, made("open/own")],
  ];
  const foreign = made("foreign");
  chownSync(foreign, nobody, nobody);
  cases.push([false, foreign], [false, made("foreign/own")]);
  expect(cases.map(([, path]) => isTrusted(path))).toEqual(cases.map(([isGood]) => isGood));
});

it("keeps the journal in an existing folder, by a class of one's own when there is one", async () => {
  const page = { name: "main" } as DesktopWindow;
  const errors = vi.spyOn(log, "error").mockImplementation(() => {});
  const [usual, own, broken, open] = [made("usual"), made("own"), made("broken"), made("open", 0o777)];
  writeFileSync(
    join(own, "safenet.mjs"),
    `import { writeFileSync } from "node:fs";
    export default class { constructor(folder) { this.folder = folder; }
    insert(...words) { writeFileSync(this.folder + "/own.json", JSON.stringify(words)); } }`,
  );
  writeFileSync(join(broken, "safenet.mjs"), "throw new Error('broken')");
  // Each call adds a listener of its own to the same channel, so the single message below reaches
  // all five.
  for (const folder of [usual, own, broken, open, join(root, "missing")]) dataSafenet(folder);
  await messages.take(page, "data-safenet", { action: "hr", data: {}, id: null });
  expect([usual, broken].map((folder) => linesOf(folder).length)).toEqual([3, 3]);
  expect(readFileSync(join(own, "own.json"), "utf8")).toBe('["hr",{},null]');
  expect([readdirSync(open), existsSync(join(root, "missing"))]).toEqual([["own"], false]);
  // One for the replacement that throws while it loads, one for the open folder. A missing folder
  // is the normal case and is not reported.
  expect(errors.mock.calls).toHaveLength(2);
  // Somebody else has made the folder anew.
  rmSync(usual, { recursive: true });
  // The journal was opened while the folder was good. The check is made again for each message, so
  // nothing is written here.
  made("usual", 0o777);
  await messages.take(page, "data-safenet", { action: "hr", data: {}, id: null });
  expect(readdirSync(usual)).toEqual([]);
});
