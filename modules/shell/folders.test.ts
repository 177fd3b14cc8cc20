/** Another system's disks, on a folder of this one. */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join, win32 } from "node:path";
import { afterAll, expect, it } from "vitest";
import { Folders, Refusal } from "./folders.ts";

const root = mkdtempSync(join(tmpdir(), "olva-folders-"));
afterAll(() => rmSync(root, { recursive: true }));
// `$Recycle.Bin` is there to be left out of the lists, `zz` to stay empty while names are refused,
// and `E` to be a second drive.
for (const folder of ["C/Users/Eva/Uzávierky", "C/$Recycle.Bin", "C/zz", "E"])
  mkdirSync(join(root, folder), { recursive: true });
writeFileSync(join(root, "C/Users/Eva/fa.pdf"), "");
/**
 * `C:\Users\Eva` lies at `C/Users/Eva` under `root`: the colon goes and the backslashes turn.
 */
const folders = new Folders(win32, (path) => join(root, path.replace(":", "").replaceAll("\\", "/")));

it("goes through the drives of Windows", async () => {
  // The user's own folders are looked for under `root` as well, where they don't exist, so the
  // drives alone remain.
  expect(await folders.places()).toEqual([
    { name: "C:", path: "C:\\" },
    { name: "E:", path: "E:\\" },
  ]);
  const drive = {
    path: "C:\\",
    parent: "C:\\",
    folders: [
      { name: "Users", path: "C:\\Users" },
      { name: "zz", path: "C:\\zz" },
    ],
  };
  expect(await folders.open("C:\\")).toEqual(drive);
  // Climbs from `C:\gone\2026` over `C:\gone` to `C:\`, the first one that exists.
  expect(await folders.openNearest("C:\\gone\\2026")).toEqual(drive);
  expect(await folders.make("C:\\Users\\Eva\\Uzávierky", "2026")).toEqual({
    path: "C:\\Users\\Eva\\Uzávierky\\2026",
    parent: "C:\\Users\\Eva\\Uzávierky",
    folders: [],
  });
  expect(await folders.kindOf(folders.pathOf("C:\\Users\\Eva", "fa.pdf"))).toBe("file");
});

it("takes no name that leads elsewhere, or that Windows keeps for itself", async () => {
  for (const name of [
    "",
    ".",
    "..",
    "../a",
    "..\\a",
    "E:a",
    "E:\\a",
    "\\\\server\\a",
    "nul",
    "COM1.txt",
    "a.",
    "a ",
  ])
    await expect(folders.make("C:\\zz", name), name).rejects.toThrow(Refusal);
  // A refusal has to come before anything is made, whether in the folder itself, beside it or on
  // another drive.
  expect(readdirSync(root)).toEqual(["C", "E"]);
  expect(readdirSync(join(root, "C/zz"))).toEqual([]);
});
