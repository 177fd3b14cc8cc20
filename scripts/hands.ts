/**
 * `npm run hands 500` lets quick hands do so many rows of steps, none of which was tried before; a second number is the
 * first seed, so that a fault can be seen again. In each fourth row, reports take the keys for a moment: there, only what
 * stands in a wrong place counts. One row in eight has a hand that hunts for each letter, and another one stops between
 * the digits of a number. With OLVA_PAUSE=3000 they wait between the steps.
 */
import { openHands } from "../test/random-hands.ts";

process.env["TZ"] = "Europe/Bratislava";

const [count = 100, first = Date.now() % 1_000_000_000] = process.argv.slice(2).map(Number);
const pause = process.env["OLVA_PAUSE"] ? { pause: Number(process.env["OLVA_PAUSE"]) } : {};
const sums = { rows: 0, marks: 0, lost: 0, prints: 0, lostPrints: 0, faults: 0 };

const end = (): void => {
  console.table([sums]);
  process.exit();
};
process.on("SIGTERM", end);

const hands = await openHands();
for (let seed = first; seed < first + count; seed++) {
  const outcome = await hands.run(seed, pause);
  const { marks, prints, hasReports, faults, keys } = outcome;
  const [lost, lostPrints] = hasReports ? [0, 0] : [outcome.lost, outcome.lostPrints];
  sums.rows++;
  sums.marks += marks;
  sums.lost += lost;
  sums.prints += prints;
  sums.lostPrints += lostPrints;
  sums.faults += faults.length > 0 ? 1 : 0;
  if (faults.length || lost || lostPrints) {
    console.log(`\nseed ${seed}: ${lost} of ${marks} texts lost, ${lostPrints} of ${prints} prints`);
    console.log([...faults, keys].join("\n"));
  }
}
await hands.close();
end();
