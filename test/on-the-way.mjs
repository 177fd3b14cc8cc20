// Loaded into a process that a test starts. Before that makes a folder, reads or writes a file whose path holds `path`, and
// once it has started such a program, `command` runs in a shell whose parent it is. Only the first time, and the process
// waits: however quick or busy the computer is, it has come just so far.
import processes from "node:child_process";
import fs from "node:fs/promises";
import { syncBuiltinESMExports } from "node:module";

const { searchParams } = new URL(import.meta.url);
const part = searchParams.get("path");
const { execFileSync, spawn } = processes;
let isThere = false;
function comeTo(path) {
  if (isThere || !String(path).includes(part)) return;
  isThere = true;
  execFileSync("sh", ["-c", searchParams.get("command")]);
}

for (const name of ["mkdir", "readFile", "writeFile"]) {
  const deed = fs[name];
  fs[name] = (path, ...more) => {
    comeTo(path);
    return deed(path, ...more);
  };
}
processes.spawn = (program, ...more) => {
  const child = spawn(program, ...more);
  comeTo(program);
  return child;
};
syncBuiltinESMExports();
