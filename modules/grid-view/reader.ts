import * as files from "node:fs/promises";
import { SheetToGrid } from "../../shared/sheet-to-grid.ts";
import type { ReadAnswer, ReadRequest } from "./index.ts";

/** Who leafs through a file goes on within that time; then the memory is given back. */
const REST = 5 * 60_000;

const converter = new SheetToGrid(files);
const end = (): never => process.exit(0);
let rest = setTimeout(end, REST);

process.on("message", async ({ id, file, sheet }: ReadRequest) => {
  clearTimeout(rest);
  const answer = await converter.convert(file, sheet).catch((error: Error) => ({ err: error.message }));
  process.send?.({ id, answer } satisfies ReadAnswer);
  clearTimeout(rest);
  rest = setTimeout(end, REST);
});
process.on("disconnect", end);
