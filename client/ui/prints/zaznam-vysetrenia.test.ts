/** What goes onto a patient's paper card, one patient after the other. */
import { beforeEach, expect, it, vi } from "vitest";
import { hrStates, hrTypes } from "../../../shared/cs.ts";
import type { CardOptions, PrintRecord } from "../../../shared/types/print.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { hr, section } from "../../../test/builders.ts";
import { Store } from "../features/store-adaptor.ts";
import { mergeValues } from "./print-configurator.ts";
import { zaznamVysetrenia } from "./zaznam-vysetrenia.ts";

const server = vi.hoisted(() => ({
  open: "",
  doctor: "A@P",
  /** By patient, as this doctor's cards are; an error while it is away. */
  infos: {} as { [code: string]: object },
  asked: [] as string[],
}));
vi.mock("../reducers/patient.ts", async (original) => ({
  ...(await original<object>()),
  selCurrentPatientId: () => server.open,
  selCurrentPatient: () => ({ code: server.open }),
  // What the store holds is older than the last print.
  selCurrentPatientInfo: () => ({ print: { "zaznam-vysetrenia": { posTop: 20 } } }),
}));
vi.mock("../reducers/current-user.ts", async (original) => ({
  ...(await original<object>()),
  selCurrentIdentity: () => server.doctor,
}));
vi.mock("../sagas/apis/hx-patient.ts", async (original) => ({
  ...(await original<object>()),
  hxFetchPatientInfo: async (code: string) => server.infos[code],
}));
vi.mock("../libs/prompt.ts", () => ({
  uiPrompt: async (text: string) => server.asked.push(text),
}));
Store.configure({ store: { dispatch: vi.fn(), getState: () => ({}) } as never });

const title = "Skrátené vyšetrenie do karty";
/** On the workstation, whoever the patient is. */
let saved: DekurzJSON | null = null;
beforeEach(() => {
  saved = null;
  server.asked = [];
});

const visit = (time: string, more: Partial<PrintRecord> = {}): PrintRecord => ({
  ...hr(section("s", { s: time })),
  time,
  ...more,
});

/** Opens the form and confirms it as it stands. */
async function printCard(code: string, sessions: PrintRecord[], ci = server.doctor) {
  server.open = code;
  const form = zaznamVysetrenia.setup?.editorDef(title);
  saved = (await form?.modifyValue?.(mergeValues(form.value ?? {}, saved))) ?? null;
  const item = { _getConfigurator: () => ({ getConfigJson: async () => ({ value: saved }) }) };
  const data = { u: { ci }, p: { id: code, code }, sessions };
  const options = await zaznamVysetrenia.payloadSlim?.mergeDataOnExecFn?.(item as never, data as never);
  return options && { ...(options as CardOptions), times: data.sessions.map(({ time }) => time) };
}

it("begins each card with the patient's oldest visit, and goes on behind the last one that is on it", async () => {
  const print = (posTop: number, lastFromTime: string) => ({
    print: { "zaznam-vysetrenia": { posTop, lastFromTime } },
  });
  server.infos = { begun: print(61.5, "2026-03-10T08:00:00.000Z"), new: {}, other: {} };
  const times = ["2019-05-02T07:00:00.000Z", "2026-03-10T08:00:00.000Z", "2026-03-12T08:00:00.000Z"];
  const visits = () => times.map((time) => visit(time));
  expect(await printCard("begun", visits())).toMatchObject({ posTop: 61.5, times: times.slice(2) });
  expect(await printCard("new", visits())).toMatchObject({ posTop: 0, times, lastTime: times[2] });
  expect(await printCard("other", visits())).toMatchObject({ posTop: 0, times });

  expect(await printCard("begun", visits().slice(0, 2))).toBe(false);
  expect(await printCard("new", [])).toBe(false);
  expect(server.asked).toEqual([
    "Na kartu nie je čo vytlačiť: od posledného záznamu na nej nepribudol žiadny ďalší.",
    "Na kartu nie je čo vytlačiť.",
  ]);
});

it("prints no card while nobody knows how far this doctor's is written", async () => {
  const visits = [visit("2026-03-12T08:00:00.000Z")];
  server.infos = { begun: { err: new TypeError("Failed to fetch") }, new: {} };
  await expect(printCard("begun", visits)).rejects.toThrow("Server neodpovedal");
  await expect(printCard("new", visits, "B@P")).rejects.toThrow("prepol lekár");
});

it("leaves out receipts", async () => {
  server.infos = { new: {} };
  const good = visit("2026-03-11T08:00:00.000Z", { state: hrStates.closed });
  const card = await printCard("new", [
    good,
    visit("2026-03-12T09:00:00.000Z", { type: hrTypes.accountingDocument }),
  ]);
  expect(card).toMatchObject({ times: [good.time], lastTime: good.time });
});
