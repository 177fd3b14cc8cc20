// npm start: plain Node, since it installs the packages first.
import { spawn } from "node:child_process";
import { fileURLToPath } from "node:url";
import { buildInterface, installPackages } from "./prepare.mjs";

installPackages();
buildInterface();

const child = spawn(
  process.execPath,
  ["--import", "tsx", fileURLToPath(new URL("start.ts", import.meta.url)), ...process.argv.slice(2)],
  { stdio: "inherit" },
);
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => child.kill(signal));
child.on("close", (code) => process.exit(code ?? 0));
