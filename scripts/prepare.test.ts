import { execFileSync } from "node:child_process";
import { chmodSync, copyFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, it } from "vitest";

it("installs the packages in a folder of any name", () => {
  const root = mkdtempSync(join(tmpdir(), "Náš program 100% "));
  for (const folder of ["scripts", "bin"]) mkdirSync(join(root, folder));
  const program = join(root, "scripts/prepare.mjs");
  copyFileSync(join(import.meta.dirname, "prepare.mjs"), program);
  writeFileSync(join(root, "package-lock.json"), "{}");
  const npm = join(root, "bin/npm");
  writeFileSync(npm, "#!/bin/sh\nmkdir node_modules\n");
  chmodSync(npm, 0o700);

  const source = `import { installPackages } from ${JSON.stringify(pathToFileURL(program).href)}; installPackages();`;
  execFileSync(process.execPath, ["--input-type=module", "-e", source], {
    env: { ...process.env, PATH: `${join(root, "bin")}:${process.env["PATH"]}` },
  });
  expect(existsSync(join(root, "node_modules/.olva-installed"))).toBe(true);
  rmSync(root, { recursive: true });
});
