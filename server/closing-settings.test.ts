import { readFile, rename, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { Field } from "../lib/qzeditors/fields/index.ts";
import { dateToMonthId } from "../shared/month.ts";
import { content, vd, vv } from "../test/builders.ts";
import { type ServerProcess, startServerProcess, type UserWindow } from "../test/server-process.ts";
import { settingsForm } from "../test/settings-form.ts";

const lipa = "P90001020101";
const gastan = "P90002008201";

let server: ServerProcess;
beforeAll(async () => {
  server = await startServerProcess();
});
afterAll(() => server.remove());

/** The middle of a past month. */
function monthsAgo(count: number): string {
  const now = new Date();
  return new Date(now.getFullYear(), now.getMonth() - count, 15, 12).toISOString();
}

const save = (window: UserWindow, group: string, code: string, values: { [name: string]: string }) => {
  const fields = Object.entries(values).map(([name, value]) => new Field(name).setDefault(value));
  const form = settingsForm([{ code: `g-${group}` }, { code, fields }]);
  return window.call("POST", `/accounts/${window.user.id}/settings`, form);
};

async function examine(window: UserWindow, time: string, billTo = "25"): Promise<void> {
  const [patient] = await window.call("GET", `/patients?filter[where][billTo]=${billTo}`);
  const { id: patientId, code } = patient;
  const visit = { patientId, code, billTo, time, type: "session", state: 1, ownerId: window.user.ci };
  await window.call("POST", "/hrs", { ...visit, data: content(vd("Z00.0"), vv("160", {}, 1)) });
}

const preview = (window: UserWindow, refDate: string) =>
  window.call("POST", "/months/makeContext", { contextId: "auto", refDate, reset: true });
const close = (window: UserWindow, refDate: string) =>
  window.call("POST", "/months/finishContext", { contextId: "auto", refDate, close: true, reset: true });

interface Batch {
  globalErrors?: { message: string; comment?: string }[];
  reports?: { content: string[] }[];
}
const foundIn = (files: Batch[]): string[] =>
  files.flatMap(({ globalErrors = [] }) =>
    globalErrors.map(({ message, comment }) => `${message} | ${comment}`),
  );

async function closedMonths(window: UserWindow): Promise<string[]> {
  const months: { [month: string]: { isFinalized: boolean } } = await window.call("GET", "/months/list");
  return Object.keys(months).filter((month) => months[month]?.isFinalized);
}

it("a closed month stays closed when the IČO is written with blanks, or corrected", async () => {
  const [first, second] = [monthsAgo(3), monthsAgo(2)];
  const doctor = await server.openWindow("doktor");
  const pediatrician = await server.openWindow("pediater");
  for (const window of [doctor, pediatrician]) {
    await examine(window, first);
    await close(window, first);
  }
  const isStillClosed = async (window: UserWindow) => {
    expect(await closedMonths(window)).toEqual([dateToMonthId(first)]);
    await expect(close(window, first)).rejects.toThrow("už uzavretý");
  };
  for (const ico of ["90 001 020", "90001028", "90&nbsp;001&nbsp;029"]) {
    await save(doctor, lipa, lipa, { ico });
    await isStillClosed(doctor);
  }
  await isStillClosed(pediatrician);
  for (const ico of ["9000102", "90001020/01"])
    await expect(save(doctor, lipa, lipa, { ico })).rejects.toThrow("nemá osem číslic");

  await examine(doctor, second);
  const { files } = await preview(doctor, second);
  const lines = files.flatMap(({ reports = [] }: Batch) => reports.map(({ content }) => content[0]));
  expect(lines).toContainEqual(expect.stringMatching(/^\|?N\|751a\|90001029\|/));
  // Who has become another company with the new month claims the old one as before.
  expect(foundIn(files)).toContain(
    `nové IČO: 90001020 → 90001029. Ak platí až neskôr, vráťte staré, uzavrite, zadajte nové. | oproti mesiacu ${dateToMonthId(first)}`,
  );

  // Her invoices are hers under either number: the other company builds the same month anew.
  await examine(pediatrician, second);
  await close(pediatrician, second);
  await save(pediatrician, gastan, gastan, { ico: "90002009" });
  const issuers = async () => {
    const invoices: { ref: { month: string }; header: { from: { ico: string } } }[] = await doctor.call(
      "GET",
      "/doklads",
    );
    return new Set(
      invoices.filter(({ ref }) => ref.month === dateToMonthId(second)).map(({ header }) => header.from.ico),
    );
  };
  await preview(doctor, second);
  expect(await issuers()).toEqual(new Set(["90001029", "90002008"]));

  // She leaves a company that goes on without her.
  const both = [first, second].map((time) => dateToMonthId(time));
  await close(doctor, second);
  await save(doctor, lipa, lipa, { ico: "90002009" });
  await save(pediatrician, gastan, gastan, { ico: "90002010" });
  const third = monthsAgo(1);
  await examine(doctor, third);
  // He may have forgotten to correct his own: each would be closed without the other, for good.
  const missing = async (window: UserWindow) =>
    foundIn((await preview(window, third)).files).filter((message) => message.includes("chýba prax"));
  const advice = "má iné IČO. Ak sem patrí, opravte ho v Nastaveniach pred uzavretím.";
  expect(await missing(doctor)).toEqual([`chýba prax "Gaštan", ${advice} | 90002010`]);
  expect(await missing(pediatrician)).toEqual([`chýba prax "Lipa", ${advice} | 90002009`]);
  await close(doctor, third);
  await save(pediatrician, gastan, gastan, { name: "Gaštan" });
  expect(await closedMonths(pediatrician)).toEqual(both);
  expect(await closedMonths(doctor)).toEqual([...both, dateToMonthId(third)]);
  await examine(doctor, monthsAgo(0));
  expect(foundIn((await preview(doctor, monthsAgo(0))).files).join()).not.toContain("chýba prax");
  await save(doctor, lipa, lipa, { ico: "90001029" });
});

it("prices that were changed since the last closed month are told, and none when they are put back", async () => {
  const doctor = await server.openWindow("doktor");
  const { ci } = doctor.user;
  // The page sends all that was changed at once.
  const variables = async (params: string, ico: string) => {
    const form = settingsForm([
      { code: `g-${lipa}` },
      { code: lipa, fields: [new Field("ico").setDefault(ico)] },
      { code: `g-${ci}` },
      { code: `${ci}ceny_25`, fields: [new Field("params").setDefault(params)] },
    ]);
    await doctor.call("POST", `/accounts/${doctor.user.id}/settings`, form);
    const { files } = await preview(doctor, monthsAgo(0));
    return foundIn(files).filter((message) => message.includes("nové ceny"));
  };
  await examine(doctor, monthsAgo(0));
  // The last month was closed before the update.
  const note = join(
    server.root,
    "uzavierka/90001029",
    `${dateToMonthId(monthsAgo(1))}`.replace("/", ""),
    "_build.json",
  );
  const { variables: _, ...old } = JSON.parse(await readFile(note, "utf8"));
  await writeFile(note, JSON.stringify(old));
  expect(await variables("kapitaciaDospely=3,10", "90001028")).toEqual([
    `nové ceny: kapitaciaDospely 2,6 → 3,1. Ak platia až neskôr, vráťte staré, uzavrite, zadajte nové. | ZP 25, oproti mesiacu ${dateToMonthId(monthsAgo(1))}`,
  ]);
  expect(await variables("kapitaciaDospely=2,60", "90001029")).toEqual([]);
});

it("a practice whose IČO was stored with blanks keeps its closed months", async () => {
  const file = join(server.root, "config-pzs", `${lipa}.json`);
  await server.stop();
  const { formerIcos: _, ...stored } = JSON.parse(await readFile(file, "utf8"));
  await writeFile(file, JSON.stringify({ ...stored, ico: "90 001 029" }));
  await rename(join(server.root, "uzavierka/90001029"), join(server.root, "uzavierka/90 001 029"));
  server = await startServerProcess({ root: server.root });
  expect(await closedMonths(await server.openWindow("doktor"))).toEqual(
    [3, 2, 1].map((count) => dateToMonthId(monthsAgo(count))),
  );
});
