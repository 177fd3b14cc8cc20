/** Pages of the host's own look like those of the user interface. */
import { readFileSync } from "node:fs";
import { join } from "node:path";

const shared = join(import.meta.dirname, "../../shared");
const looks = ["values.css", "controls.css"].map((name) => readFileSync(join(shared, name), "utf8")).join("");

/** The markup in `file`; its own rules follow the common ones. */
export const readOwnPage = (file: string): string =>
  readFileSync(file, "utf8").replace("<style>", () => `<style>\n${looks}`);
