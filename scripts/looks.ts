/**
 * Every page of the demo practice in all its states, before and now side by side: `npm run looks [-- page ...]`.
 * The pictures and a sheet for each page lie in `test/screenshots`; `--keep` makes the present ones the "before".
 * With names of sizes, such as `notebook`, only these are taken.
 */
import { cpSync, existsSync, mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { escapeHtml } from "../shared/html-text.ts";
import { photograph, type Shot, type Size, sizes } from "./looks/camera.ts";
import { pages } from "./looks/pages/index.ts";

const target = join(import.meta.dirname, "../test/screenshots");
const names = process.argv.slice(2).filter((argument) => !argument.startsWith("--"));
const isSize = (name: string): name is Size => Object.hasOwn(sizes, name);
const asked = names.filter((name) => !isSize(name));
const wantedSizes = names.some(isSize) ? names.filter(isSize) : (Object.keys(sizes) as Size[]);
const keeps = process.argv.includes("--keep");
const unknown = asked.filter((name) => !Object.hasOwn(pages, name));
if (unknown.length > 0) {
  console.error(`no page ${unknown.join(", ")}; there are ${Object.keys(pages).join(", ")}`);
  process.exit(1);
}
const wanted = asked.length > 0 ? asked : Object.keys(pages);

if (keeps) {
  for (const page of wanted) {
    if (!existsSync(join(target, "now", page))) continue;
    rmSync(join(target, "before", page), { recursive: true, force: true });
    cpSync(join(target, "now", page), join(target, "before", page), { recursive: true });
  }
  console.log(`${wanted.join(", ")}: the present pictures are the "before"`);
  process.exit(0);
}

const style = `body { margin: 16px; font: 14px sans-serif; background: #888 } h2 { margin: 24px 0 4px }
  div { display: flex; gap: 12px } img { width: 50%; background: #bbb }`;

/** Before at the left, now at the right. */
function writeSheet(page: string, shots: readonly Shot[]): void {
  const rows = shots.map(({ scene, size }) => {
    const file = `${page}/${scene}.${size}.png`;
    const picture = (when: string) =>
      existsSync(join(target, when, file))
        ? `<img src="${escapeHtml(encodeURI(`${when}/${file}`))}">`
        : "<p>–</p>";
    return `<h2>${escapeHtml(`${scene}, ${size}`)}</h2><div>${picture("before")}${picture("now")}</div>`;
  });
  const title = `<title>${escapeHtml(page)}</title>`;
  writeFileSync(
    join(target, `${page}.html`),
    `<!doctype html><meta charset="utf-8">${title}<style>${style}</style>${rows.join("")}`,
  );
}

// A closed month is handed over together with a page of the built interface.
if (wanted.includes("viewers")) {
  const { buildInterface } = await import(new URL("prepare.mjs", import.meta.url).href);
  buildInterface();
}
mkdirSync(target, { recursive: true });
if (!names.some(isSize))
  for (const name of wanted) rmSync(join(target, "now", name), { recursive: true, force: true });
const chosen = Object.fromEntries(wanted.map((name) => [name, pages[name]!]));
const bySize = await Promise.all(wantedSizes.map((size) => photograph(chosen, size, join(target, "now"))));
let unreadable = 0;
for (const name of wanted) {
  const shots = bySize.flatMap((all) => all[name] ?? []);
  writeSheet(name, shots);
  console.log(`${name}: ${shots.length} pictures, ${join(target, `${name}.html`)}`);
  const seen = new Set<string>();
  for (const { scene, size, faults } of shots) {
    for (const fault of faults) {
      if (seen.has(fault)) continue;
      seen.add(fault);
      console.log(`  ${scene}, ${size}: ${fault}`);
    }
  }
  unreadable += seen.size;
}
console.log(unreadable ? `${unreadable} texts can't be read well` : "All texts can be read");
process.exit(0);
