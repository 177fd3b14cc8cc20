/*
 * Runs a copy of prepare.mjs in child processes. The script takes the folder above its own as the
 * root of the project, so a copy in a temporary folder works on that folder alone. Tiny programs
 * stand in for npm and vite and leave traces that the tests read.
 */
import { execFileSync } from "node:child_process";
import {
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, it } from "vitest";

it("installs the packages in a folder of any name", () => {
  // The spaces, the accented letter and the percent sign are all encoded in a file URL, so a root
  // that wasn't decoded would name a folder that doesn't exist.
  const root = mkdtempSync(join(tmpdir(), "Náš program 100% "));
  for (const folder of ["scripts", "bin"]) mkdirSync(join(root, folder));
  const program = join(root, "scripts/prepare.mjs");
  copyFileSync(join(import.meta.dirname, "prepare.mjs"), program);
  writeFileSync(join(root, "package-lock.json"), "{}");
  const npm = join(root, "bin/npm");
  // Without node_modules the stamp could not be written. Success here also keeps the script from
  // trying `npm install` after `npm ci`.
  writeFileSync(npm, "#!/bin/sh\nmkdir node_modules\n");
  chmodSync(npm, 0o700);

  const source = `import { installPackages } from ${JSON.stringify(pathToFileURL(program).href)}; installPackages();`;
  // The folder comes first, so this npm is found before a real one. The rest of PATH stays, as the
  // script looks there for make, g++ and python3.
  execFileSync(process.execPath, ["--input-type=module", "-e", source], {
    env: { ...process.env, PATH: `${join(root, "bin")}:${process.env["PATH"]}` },
  });
  expect(existsSync(join(root, "node_modules/.olva-installed"))).toBe(true);
  rmSync(root, { recursive: true });
});

it("builds the interface anew for other sources, also when these are older than the last build", () => {
  const root = mkdtempSync(join(tmpdir(), "olva-build-"));
  const write = (path: string, text: string) => {
    // join() resolves the "..", so "client/ui/app.vue" gives the folder client/ui.
    mkdirSync(join(root, path, ".."), { recursive: true });
    writeFileSync(join(root, path), text);
  };
  const program = join(root, "scripts/prepare.mjs");
  mkdirSync(join(program, ".."));
  copyFileSync(join(import.meta.dirname, "prepare.mjs"), program);
  // Adds one "x" for each build to a file in the working folder, which buildInterface sets to the
  // root. The length of the file is thus the number of builds.
  write("node_modules/vite/bin/vite.js", 'require("fs").appendFileSync("built", "x")');
  write("client/ui/vite.config.ts", "");
  const source = `import { buildInterface } from ${JSON.stringify(pathToFileURL(program).href)}; buildInterface();`;
  const builds = () => {
    execFileSync(process.execPath, ["--input-type=module", "-e", source]);
    return readFileSync(join(root, "built"), "utf8").length;
  };
  write("client/ui/app.vue", "old");
  // The first call builds and writes the stamp; the second finds the same hash and leaves the
  // count at 1.
  expect([builds(), builds()]).toEqual([1, 1]);
  write("client/ui/app.vue", "new");
  // One second after the start of 1970, far older than the stamp: only the changed content can
  // cause the second build.
  utimesSync(join(root, "client/ui/app.vue"), 1, 1);
  expect(builds()).toBe(2);
  rmSync(root, { recursive: true });
});
