/**
 * Closes March 2026 over a data folder and prints the answer, as a process of its own: `closing-process.ts <folder>`.
 * With a number behind it, a power cut comes before that step: a step is each change of the closing's files, of its
 * documents and of the counter of the invoices.
 */
import { promises as fs } from "node:fs";
import { syncBuiltinESMExports } from "node:module";
import { startClosing } from "./closing.ts";

const [folder = "", cut = "0", first] = process.argv.slice(2);
let steps = 0;

type Deed = (...args: unknown[]) => unknown;
function isStep(holder: object, names: string[], counts: (...args: unknown[]) => boolean = () => true): void {
  const deeds = holder as { [name: string]: Deed };
  for (const name of names) {
    const deed = deeds[name] as Deed;
    deeds[name] = (...args) => {
      if (counts(...args) && ++steps === Number(cut)) process.kill(process.pid, "SIGKILL");
      return deed.apply(holder, args);
    };
  }
}

isStep(fs, ["rm", "mkdir", "writeFile", "open", "rename", "copyFile"], (path) =>
  String(path).includes("uzavierka"),
);
syncBuiltinESMExports();
const rest = await startClosing({ folder });
const { month, doklad, sequence } = rest.models;
isStep(month, ["create", "destroyAll", "updateAttributes"]);
isStep(doklad, ["create", "deleteById"]);
isStep(sequence, ["create", "updateAttributes"]);

const faOpts = { datumOdoslania: "05.04.2026", ...(first && { setSequence: first }) };
const asked = { contextId: "auto", refDate: "2026/03", close: true, config: { faOpts } };
const { status, body } = await rest.post("/months/finishContext", asked);
process.send?.({ status, steps, message: body.error?.message });
await rest.close();
process.exit(0);
