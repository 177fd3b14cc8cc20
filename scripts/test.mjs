// npm test: everything that must hold before a change lands. Plain Node, since it installs the packages first.
import { spawn } from "node:child_process";
import { readFileSync, rmSync } from "node:fs";
import { buildInterface, installChromium, installPackages, installTestPrograms, root } from "./prepare.mjs";

// These come first because the checks below run programs out of `node_modules`.
installPackages();
installChromium();
installTestPrograms();

const bin = (name) => `${root}node_modules/.bin/${name}`;

/**
 * Resolves to true or false and doesn't reject on a failed check, so `Promise.all` waits for the
 * slower ones, too. The output is held back and printed in one piece after a failure; five
 * programs at once would mix their lines. A program ended by a signal has the code null, which
 * counts as failed.
 */
const run = (name, command, args, options = {}) =>
  new Promise((resolve) => {
    const start = Date.now();
    const child = spawn(command, args, { cwd: root, stdio: ["ignore", "pipe", "pipe"], ...options });
    let output = "";
    child.stdout?.on("data", (data) => (output += data));
    child.stderr?.on("data", (data) => (output += data));
    child.on("close", (code) => {
      const ok = code === 0;
      console.log(`${ok ? "✓" : "✗"} ${name} (${((Date.now() - start) / 1000).toFixed(1)} s)`);
      if (!ok) console.log(output);
      resolve(ok);
    });
  });

const checks = await Promise.all([
  run("types", bin("tsc"), ["-p", "tsconfig.json"]),
  run("types of the pure rules", bin("tsc"), ["-p", "shared/tsconfig.json"]),
  run("types of the user interface", bin("vue-tsc"), ["-p", "client/tsconfig.json"]),
  run("format and lint", bin("biome"), ["ci", "--colors=off", "--max-diagnostics=50"]),
  run("imports between rooms", process.execPath, ["--import", "tsx", "scripts/check-imports.ts"]),
]);
// By now each check has reported, so one run shows all their failures before it stops.
if (checks.includes(false)) process.exit(1);

buildInterface();

const report = `${root}node_modules/.cache/vitest-report.json`;
// If vitest ended before writing its report, an older one would be read below as the result of
// this run.
rmSync(report, { force: true });
const tests = spawn(
  bin("vitest"),
  [
    "run",
    "--reporter=default",
    "--reporter=json",
    `--outputFile.json=${report}`,
    "--reporter=./scripts/repeated-tests.ts",
  ],
  {
    cwd: root,
    stdio: ["ignore", "inherit", "inherit"],
  },
);
const code = await new Promise((resolve) => tests.on("close", resolve));
const { numPassedTests, numFailedTests, numPendingTests } = JSON.parse(readFileSync(report, "utf8"));
console.log(`\n${numPassedTests} passed, ${numFailedTests} failed, ${numPendingTests} skipped`);
// A run in which no test passed is a failure, even if vitest itself ends with 0.
process.exit(code === 0 && numPassedTests > 0 ? 0 : 1);
