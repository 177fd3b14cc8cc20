import { BlobReader, TextWriter, ZipReader } from "@zip.js/zip.js";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { BatchError, DavkaData } from "../../../lib/closing/types.ts";
import { section, td, vd, vv } from "../../../test/builders.ts";
import { javor, lipova, person, visit } from "../../../test/claims.ts";
import { type ClosingApp, startClosing } from "../../../test/closing.ts";

const gastanova = "A90003008@P90002008201";

const novak = person("Novák", "Ján");
const mala = person("Malá Veľká", "Ľudmila & Eva", {
  gender: "female",
  rc: "545216/1232",
  code: "5452161232",
});
const breza = person("Breza", "Emil", { rc: "800505/1238", code: "8005051238", billTo: "24" });
const huber = person("Huber", "Anna", { code: "1234567890-AT", rc: "", gender: "female", billTo: "27" });
const tulak = person("Neznámy", "Fero", { code: "BE4711", rc: "", billTo: "24" });
/** Eleven months old on the last day of March, and a year on the day of the closing. */
const dieta = person("Malinová", "Ema", {
  code: "2504011233",
  rc: "255401/1233",
  birthDate: "2025-04-01",
  gender: "female",
});

const kp = (day: string) => section("kp", { date: [day, { propValue: day }] });
const drug = section("pl", { id: ["[0006] Diklofenak", { id: "0006", propSpUhr: "A" }], qty: "2" });
const sick = [
  section("pn", { id: "A123456", vyziadane_datum: ["", { propValue: "2026-03-05T08:00:00Z" }] }),
  vv("71.DPN", { propType: "soc", propBody: 130 }),
];
const followed = td("E11.9", {
  from: ["", { propValue: "2026-03-12T00:00:00Z" }],
  dispenzarizacia: ["áno", { propValue: 1 }],
  ok: ["Mesiac", { propValue: "M" }],
  frekvencia: ["3", { propValue: 3 }],
  dlzka: ["0", { propValue: 0 }],
});

/** A month in which everything happens. */
const visits = [
  visit("2. 8:00", novak, [kp("2020-01-15T09:00:00Z"), vd("I10"), vv("1", {}, 1)]),
  visit("31. 23:50", novak, [vd("Z00.0"), vv("160", {}, 1), vd("I10"), vv("5702", {}, 1), drug]),
  visit("3. 8:00", mala, [vd("J06.9"), vv("60", {}, 1), ...sick], { billTo: "25" }),
  // He changed his insurer between two visits.
  visit("4. 8:00", breza, [kp("2026-03-04T08:00:00Z"), vd("I10"), vv("60", {}, 1)], {
    billTo: "25",
  }),
  visit("20. 8:00", breza, [kp("2026-03-20T08:00:00Z"), vd("I10"), vv("62", {}, 2)]),
  visit("5. 8:00", huber, [vd("S93.4"), vv("60", {}, 1)]),
  visit("6. 8:00", tulak, [vd("T14"), vv("60", {}, 1)]),
  visit("7. 8:00", huber, [vd("T14"), vv("1", {}, 1)], { billTo: "0" }),
  visit(
    "12. 8:00",
    novak,
    [section("od", { reason: ["K", { propValue: "K" }] }), vd("E11.9"), vv("5702", {}, 1), followed],
    {
      ownerId: javor,
    },
  ),
  // Neither a cancelled visit nor one that is not finished is paid.
  visit("13. 8:00", mala, [kp("2026-03-13T08:00:00Z"), vd("I10"), vv("160", {}, 1)], {
    state: 2,
  }),
  visit("14. 8:00", mala, [vd("I10"), vv("160", {}, 1)], { state: 0 }),
  // Claimed before; what was amended since is claimed once more.
  visit("15. 8:00", mala, [vd("I10"), vv("1", {}, 1)], { timeReportProper: "2026-04-02" }),
  visit("16. 8:00", mala, [vd("I10"), vv("1", {}, 1)], { timeReportProper: "2026-04-02" }),
  visit("1. 0:00", novak, [vd("I10"), vv("1", {}, 9)], { time: "2026-03-31T22:00:00.000Z" }),
  visit("17. 8:00", dieta, [kp("2026-03-17T08:00:00Z"), vd("Z00.1"), vv("2", {}, 1)], {
    ownerId: gastanova,
  }),
];

let rest: ClosingApp;
beforeAll(async () => {
  vi.useFakeTimers({ now: new Date(2026, 3, 2, 0, 30), toFake: ["Date"] });
  rest = await startClosing();
  await rest.store(visits);
  await rest.models.hrReporting.create({
    originHrId: "Malá Veľká16",
    patientId: "Malá Veľká",
    type: "session",
    time: "2026-03-16T08:00:00Z",
    ownerId: lipova,
    mode: "rAmend",
    data: visit("16. 8:00", mala, [vd("J00"), vv("63", {}, 1)]).hr.data,
  });
});
afterAll(async () => {
  await rest.close();
  vi.useRealTimers();
});

const asked = {
  contextId: "auto",
  refDate: "2026/03",
  config: { faOpts: { datumOdoslania: "05.04.2026", dniSplatnosti: 14 } },
};

const close = async (identity: string): Promise<Map<string, string>> => {
  const request = { ...asked, reset: true, close: true, serveBundle: true };
  const { body } = await rest.post("/months/finishContext", request, { headers: { identity } });
  const entries = await new ZipReader(new BlobReader(await (await fetch(body.zipUrl)).blob())).getEntries();
  const texts = entries.map(async (entry) => [
    entry.filename,
    entry.directory ? "" : await entry.getData(new TextWriter()),
  ]);
  return new Map((await Promise.all(texts)) as [string, string][]);
};

const findings = (text: string): string => {
  const { globalErrors, reports }: DavkaData = JSON.parse(text);
  const lineOf = ({ message, comment, row }: BatchError) =>
    [message, comment, row].filter(Boolean).join(" | ");
  return [...globalErrors, ...reports.flatMap(({ errors }) => errors)].map(lineOf).join("\n");
};

/** All files in one text; of those for the viewer only what was found wrong. Carriage returns are seen. */
const shown = (files: Map<string, string>): string =>
  [...files]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(
      ([name, text]) =>
        `=== ${name}\n${name.startsWith("print-") ? findings(text) : text.replaceAll("\r", "␍")}\n`,
    )
    .join("\n");

it("what can't be read is told, the rest is claimed, and the month is not closed", async () => {
  const { patient, hr } = rest.models;
  const patients = vi.spyOn(patient, "batchLoadPatientData").mockRejectedValueOnce(new Error("disk error"));
  const read = hr.batchLoadHrReporting;
  const copies = vi.spyOn(hr, "batchLoadHrReporting");
  copies.mockImplementationOnce(read).mockRejectedValueOnce(new Error("disk error"));
  const { body } = await rest.post("/months/makeContext", asked);
  patients.mockRestore();
  copies.mockRestore();
  const batches: DavkaData[] = body.files.filter(({ title }: Partial<DavkaData>) => title);
  const left = ["pacienti 1 až 6", "dekurzy od 02.03.2026 do 31.03.2026 (11)"];
  const told = batches.flatMap(({ title, globalErrors }) =>
    globalErrors.map(({ message }) => [title, message]),
  );
  expect(told).toEqual([
    ["Kapitácie", `${left[0]}: údaje sa nepodarilo načítať (disk error)`],
    ["Sociálna poisťovňa", `${left[1]}: údaje sa nepodarilo načítať (disk error)`],
  ]);
  expect(batches.find(({ title }) => title === "Výkony")?.reports).toHaveLength(6);

  const refused = await rest.post("/months/finishContext", { ...asked, close: true });
  expect([refused.status, refused.body.error.message]).toEqual([
    422,
    `Mesiac 2026/03 nie je možné uzavrieť, lebo časť údajov sa nepodarilo načítať: ${left.join(", ")}. Je potrebné ho prepočítať.`,
  ]);
});

it("a month's visits become the batches and invoices of each company, to the byte", async () => {
  await expect(shown(await close(lipova))).toMatchFileSnapshot("golden/lipa.txt");
  await expect(shown(await close(gastanova))).toMatchFileSnapshot("golden/gastan.txt");
});
