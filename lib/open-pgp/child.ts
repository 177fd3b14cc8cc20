/** Started by `index.ts`: reads its task, writes the text and ends. */
import { text } from "node:stream/consumers";
import { runOpenPgp } from "../../shared/open-pgp.ts";

const task = JSON.parse(await text(process.stdin));
process.stdout.write(JSON.stringify(await runOpenPgp(task).catch(() => null)));
