/**
 * `npm run carets 500` lets a hand with a mouse write into so many visits, none of which was tried before; a second
 * number is the first seed, so that a fault can be seen again.
 */
import { openCarets } from "../test/random-carets.ts";

process.env["TZ"] = "Europe/Bratislava";

const [count = 100, first = Date.now() % 1_000_000_000] = process.argv.slice(2).map(Number);
const sums = { rows: 0, faults: 0 };
const end = (): void => {
  console.table([sums]);
  process.exit();
};
process.on("SIGTERM", end);

const carets = await openCarets();
for (let seed = first; seed < first + count; seed++) {
  const { row, faults } = await carets.run(seed);
  sums.rows++;
  if (!faults.length) continue;
  sums.faults++;
  console.log(`\nseed ${seed}: ${row}\n  ${faults.join("\n  ")}`);
}
await carets.close();
end();
