import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { json } from "node:stream/consumers";
import { messageOf } from "../../demo/services/laboratorium/message.ts";
import type { Patient } from "../../shared/types/record.ts";
import { serverFlags, startServer } from "../../test/server.ts";
import { installPractice } from "./install.ts";
import { withOtherWindow } from "./other-window.ts";
import { practice } from "./practice.ts";
import { seconds, untilQuiet } from "./tools.ts";

const FILES = 1000;
const VALUES = 20;

/** A morning's results of one patient, as they lie in the laboratory's folder. */
const fileOf = ({ code = "", lastName = "" }: Patient, day: string) =>
  messageOf([
    {
      patientCode: code,
      lastName,
      taken: `${day}T07:00:00`,
      values: Array.from({ length: VALUES }, (_, place) => ({
        code: `T${place}`,
        name: `Vyšetrenie ${place}`,
        value: String(place + 1),
        min: "3,5",
        max: "12",
        unit: "mmol/l",
      })),
    },
  ]);

/** Imports a folder as the plugin does it, in a process of its own. */
async function importFolder(folder: string, url: string): Promise<void> {
  const program = fork(join(import.meta.dirname, "../../hx-plugins/lab-sync/child-import.ts"), {
    execArgv: [...serverFlags],
  });
  program.on("message", (line) => line && console.error(line));
  program.send({
    targetPath: folder,
    def: { host: "lab", user: "lab" },
    hxLogin: { login: "doktor", password: "heslo", url },
  });
  await once(program, "exit");
}

/** What the import sends for the files of a folder. */
async function bodiesOf(folder: string): Promise<object[]> {
  const bodies: object[] = [];
  const server = createServer(async (request, response) => {
    if (request.url?.includes("byPatientCode")) bodies.push((await json(request)) as object);
    response.end("{}");
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
  await importFolder(folder, `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/`);
  server.close();
  return bodies;
}

/** The import of a laboratory's files beside the mere posts of their records, each with another window at work. */
export async function benchLaboratory(): Promise<{
  [figure: string]: { import: number; "mere posts": number };
}> {
  const home = mkdtempSync(join(tmpdir(), "olva-bench-"));
  const root = join(home, "data");
  const docs = [...practice({ patients: FILES, records: 10 * FILES })];
  await installPractice(root, docs);
  const patients = docs.filter(({ loopbackModel }) => loopbackModel === "patient") as Patient[];
  const deliver = (day: string): string => {
    const folder = join(home, day, "lab");
    mkdirSync(folder, { recursive: true });
    for (const [place, patient] of patients.entries())
      writeFileSync(join(folder, `${place}.xml`), fileOf(patient, day));
    return folder;
  };
  const bodies = await bodiesOf(deliver("2026-03-03"));
  if (bodies.length !== FILES) throw new Error(`${bodies.length} records of ${FILES} files`);

  const server = await startServer({ root });
  try {
    await untilQuiet(server.process.pid);
    const { id: token } = await server.login("doktor");
    const headers = { authorization: token, "content-type": "application/json" };
    const post = async () => {
      for (const body of bodies) {
        const answer = await fetch(`${server.url}/api/hrs/byPatientCode`, {
          method: "POST",
          headers,
          body: JSON.stringify(body),
        });
        if (!answer.ok) throw new Error(await answer.text());
        await answer.text();
      }
    };
    const measure = (work: () => Promise<void>) =>
      withOtherWindow(`${server.url}/api/hello`, () => seconds(work));
    const [posted, postWaits] = await measure(post);
    await untilQuiet(server.process.pid);
    const folder = deliver("2026-03-04");
    const [imported, importWaits] = await measure(() => importFolder(folder, `${server.url}/api/`));
    return {
      [`${FILES} files (s)`]: {
        import: Number(imported.toFixed(1)),
        "mere posts": Number(posted.toFixed(1)),
      },
      "longest wait of another window (ms)": {
        import: importWaits.longestMs,
        "mere posts": postWaits.longestMs,
      },
    };
  } finally {
    await server.stop();
    rmSync(home, { recursive: true, force: true });
  }
}
