/** The backup tool as a process of its own, which outlives the server that started it. */
import { runCmd } from "../backup/command.ts";

/** The log is written out, and the parent has heard how it went. */
const LAST_WORDS = 600;

// A server that has gone leaves broken pipes behind.
for (const stream of [process.stdout, process.stderr]) stream.on("error", () => {});

const exitCode = await runCmd();
setTimeout(() => process.exit(exitCode), LAST_WORDS);
