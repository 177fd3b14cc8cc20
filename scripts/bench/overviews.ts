/*
 * Times the building of a practice's overviews and the longest wait of another window meanwhile,
 * beside a bare read of the same documents. benchOverviews installs what visited yields in a
 * temporary folder, copies the database, starts a server on the original and then measures the
 * read, the build with force 2 and the one with force 1, one after another. visited takes the
 * documents of practice, moves the visits in time and gives them contents from writer. The numbers
 * behind both are seeded, so contents repeat from run to run while dates follow the clock.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { cp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createStorage } from "../../lib/db/pouch.ts";
import { ReaderPouchDb } from "../../lib/statistics/olva2sqlite.ts";
import { content, r, type SectionDraft, section, td, vd, vv } from "../../test/builders.ts";
import { quiet } from "../../test/overviews.ts";
import { startServer } from "../../test/server.ts";
import { installPractice } from "./install.ts";
import { withOtherWindow } from "./other-window.ts";
import { busyDay, type PracticeSize, practice, randomNumbers } from "./practice.ts";
import { seconds, untilQuiet } from "./tools.ts";

const diagnoses = ["I10", "I11.9", "I48.0", "E78.0", "E11.9", "J06.9", "J10.1", "M54.5", "K21.0"];
const procedures = ["1", "10", "60", "62", "63", "159z", "160", "252", "H0003", "H0004", "H0007", "3842a"];
const tests = ["GLU", "CHOL", "LDL", "HDL", "TAG", "KREA", "UREA", "K"];

/** What the overviews look for, as often as a practice writes it. */
function writer(): (time: string, isFirst: boolean) => SectionDraft[] {
  // A generator apart from the one in practice: more or fewer draws here don't change its patients
  // and times.
  const random = randomNumbers(3);
  const below = (count: number) => Math.floor(random() * count);
  const one = (list: string[]) => list[below(list.length)]!;
  const several = <T>(count: number, make: () => T): T[] => Array.from({ length: count }, make);
  return (time, isFirst) => {
    const date: [string, { propValue: string }] = ["", { propValue: time }];
    const lab = () => section("lv", { id: `[${one(tests)}] test`, value: String(below(20)), date });
    // below(n) is 0 once in n draws on average, so "oc" comes in one visit of twenty, and "b-lv"
    // with its eight "lv" in one of ten. All draws come from one sequence in the order of this
    // list: a section added or moved changes the contents of the later visits, too.
    return [
      ...(isFirst ? [section("kp", { date }), td(one(diagnoses), { from: date })] : []),
      section("t", {
        t: "Pacient prichádza na kontrolu, subjektívne bez ťažkostí.<br>".repeat(1 + below(6)),
      }),
      ...several(1 + below(2), () => vd(one(diagnoses))),
      ...several(1 + below(2), () => vv(one(procedures), { propBody: "210" }, 1)),
      ...several(below(4), () => r("Paralen 500", "1-0-1", { qty: "1" })),
      ...(below(20) ? [] : [section("oc", { id: ["[T] Tetanus", { id: "T" }], datum: date })]),
      ...(below(10) ? [] : [section("b-lv", { date }, { priority: below(50) ? 0 : 20 }), ...several(8, lab)]),
    ];
  };
}

function* visited(size: PracticeSize): Generator<object> {
  const write = writer();
  // Patients who had a visit already; the first one in the order of the records gets the
  // additional sections.
  const known = new Set<unknown>();
  // The overviews look back from today.
  const shift = Date.now() - (busyDay.from + 3650 * 86_400_000);
  for (const doc of practice(size)) {
    if ("time" in doc) {
      // Patients have no time and pass unchanged. The practice spans 7300 days and busyDay begins
      // after 3650 of them, so the shift puts the end of the span at this moment and all visits
      // before it.
      const time = new Date(Date.parse(String(doc.time)) + shift).toISOString();
      doc.time = time;
      doc.data = content(...write(time, !known.has(doc.patientId)));
      known.add(doc.patientId);
    }
    yield doc;
  }
}

interface Row {
  overviews: number;
  "reading alone"?: number;
}

/** The overviews of a large practice, built while its windows work, beside merely reading the same documents. */
export async function benchOverviews({ patients = 30_000, records = 200_000 } = {}): Promise<{
  [figure: string]: Row;
}> {
  const home = mkdtempSync(join(tmpdir(), "olva-bench-"));
  const root = join(home, "data");
  await installPractice(root, visited({ patients, records }));
  // Copied before the server starts, as LevelDB lets one process at a time open a database: the
  // reader below needs files of its own.
  await cp(join(root, "pouchdb/ambdata"), join(home, "copy/ambdata"), { recursive: true });
  const server = await startServer({ root });
  try {
    const { id: authorization } = await server.login("doktor");
    await untilQuiet(server.process.pid);
    const url = `${server.url}/api/hello`;
    const copy = new (createStorage(join(home, "copy"), "leveldb"))("ambdata");
    // Receives the documents and does nothing with them, so that the reading itself is what gets
    // timed.
    const nobody = { log: quiet, open() {}, close() {}, patient() {}, hr() {} };
    const [reading, readingWaits] = await withOtherWindow(url, () =>
      seconds(async () => {
        const reader = new ReaderPouchDb(copy, quiet);
        reader.open();
        await reader.run(nobody);
      }),
    );
    // fetch doesn't fail on an error status; without the check, a refusal would pass for a very
    // quick build.
    const build = async (force: number) => {
      const options = { headers: { authorization } };
      const answer = await fetch(`${server.url}/api/dashboard/xlsx-report?force=${force}`, options);
      if (answer.status !== 200) throw new Error(`The overviews answer ${answer.status}`);
    };
    const [whole, waits] = await withOtherWindow(url, () => seconds(() => build(2)));
    const workbooks = await seconds(() => build(1));
    const rounded = (figure: number) => Number(figure.toFixed(1));
    return {
      "export and workbooks (s)": { overviews: rounded(whole), "reading alone": rounded(reading) },
      "workbooks alone (s)": { overviews: rounded(workbooks) },
      "longest wait of another window (ms)": {
        overviews: waits.longestMs,
        "reading alone": readingWaits.longestMs,
      },
    };
  } finally {
    // The server has its data in this folder, so it must end before the folder is removed.
    await server.stop();
    rmSync(home, { recursive: true, force: true });
  }
}
