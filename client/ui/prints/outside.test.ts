/** Entries that hand something to an outside service: what they send, as the desktop and the plugins get it. */
import { afterEach, expect, it, vi } from "vitest";
import type { PrintData } from "../../../shared/types/print.ts";
import { hr, patient, section, vd } from "../../../test/builders.ts";
import { Store } from "../features/store-adaptor.ts";
import { listOfPrints } from "./index.ts";

// The rest of the module stays real. Only the lookup of the service's configuration is replaced,
// so that these two values can be recognised in what is sent.
vi.mock("../reducers/current-user.ts", async (original) => ({
  ...(await original<object>()),
  selConfigSectionIfEnabled: () => ({ username: "lipa", passkey: "tajne" }),
}));
const send = vi.fn();
// Vitest lifts `vi.mock` above the imports, yet `send` is read only when `desktop()` is called,
// and by then the constant has its value.
vi.mock("../libs/environment.ts", async (original) => ({
  ...(await original<object>()),
  desktop: () => ({ send }),
}));
const dispatch = vi.fn();
Store.configure({ store: { dispatch, getState: () => ({}) } as never });
// The mocks are shared by all tests here. Without this, `not.toHaveBeenCalled` and `lastCall`
// would see the calls of the test before.
afterEach(() => vi.clearAllMocks());

const u = { ci: "A1@P1", ispzsInstallId: "1234567", identity: { config: { alphalab: { enable: 1 } } } };
const p = patient({ address: "Lipová 4" } as object);
/**
 * Finds the entry by its title and runs it without waiting for the result, so tests of entries
 * that first read the saved form have to poll. An unknown title does nothing at all, and shows
 * only in the expectations that follow.
 */
function run(title: string, data: PrintData, saved?: object): void {
  const definition = listOfPrints.find((entry) => entry.title === title);
  const _getConfigurator = () => ({ getConfigJson: async () => ({ value: saved ?? null }) });
  definition?.executeReport?.({ displayName: title, _data: data, _getConfigurator } as never);
}

it("a laboratory gets the request with its diagnoses, in plain text", () => {
  const title = `alphalab.example - Žiadanka`;
  run(title, { u, p, s: hr(section("z-lab", { code: "" })) });
  // A request without a diagnosis must not leave: the doctor gets a message of severity 5 instead.
  expect(send).not.toHaveBeenCalled();
  expect(dispatch.mock.lastCall?.[0].payload).toMatchObject({
    severity: 5,
    text: `Chyba diagnoza pre žiadanku alphalab.example`,
  });
  // The HTML entity in the code must arrive decoded, as "A&B". Below, the visit is given another
  // birth number than the patient has, and the patient's 7602161237 is the one expected.
  const visit = hr(section("z-lab", { code: "A&amp;B" }), vd("I10"), vd("E11"));
  // His birth number was corrected since.
  run(title, { u, p, s: { ...visit, code: "7602161248" } });
  run(title, { u, p, s: { ...hr(section("z-lab", { code: "" }), vd("I10")), billTo: "0" } });
  // Only the two accepted requests are here, in the order in which they were run. The refused one
  // left no call.
  const [[channel, first], [, second]] = send.mock.calls as [[string, object], [string, object]];
  expect([channel, first]).toMatchObject([
    "ui-alphalab-fill",
    {
      username: "lipa",
      password: "tajne",
      templateId: "A&B",
      data: {
        pzs: "P98765",
        lekar: "P12345020",
        code: "7602161237",
        priezvisko: "Novák",
        ulica: "Lipová 4",
        zp: "25",
        dgs: ["I10", "E11"],
      },
    },
  ]);
  // An empty code falls back to template 4, and `billTo` "0" leaves the insurer undefined.
  expect(second).toMatchObject({ templateId: 4, data: { zp: undefined } });
});

it("a portal shows what there is of the patient", () => {
  run(`synlab.example - Pôvodné žiadanky pacienta`, { u, p });
  expect(send).toHaveBeenCalledWith("ui-synlab-fill", {
    username: "lipa",
    password: "tajne",
    listZiadanky: true,
    data: { pzs: "P1", lekar: "A1", rc: "760216/1237", code: "7602161237" },
  });
});

it("the national system is asked by what the form says, and refuses a short note", async () => {
  const title = "eVyšetrenie - vyhľadanie záznamov vyšetrenia";
  // Builds a saved form in which only the note differs between the runs. Each field has the text
  // shown and, in `props`, the value behind it, and the two can disagree.
  const filled = (note: string) => ({
    filter: [
      {
        order: 0,
        props: { type: "filter" },
        value: {
          IDVymennehoListku: { value: note, props: {} },
          DatumOd: { value: "12.03.2026", props: { propValue: "2026-03-11T23:00:00.000Z" } },
          DatumVysetreniaOd: { value: "12.03.2026", props: { propValue: "2026-03-12T09:30:00.000Z" } },
          DatumVysetreniaDo: { value: "12.03.2026", props: { propValue: "2026-03-11T23:00:00.000Z" } },
          ZdravotnickaOdbornost: { value: "VLD", props: { idEzid: "1.2.3@4" } },
          PoskytovatelZS: { value: "Lipa", props: { id: "P1", idIco: "99" } },
          ZAZNAM_PREPUSTACIA_SPRAVA: { value: "", props: { propValue: 0 } },
          page: { value: "2", props: {} },
        },
      },
    ],
  });
  // Five characters, one short of the six that the message asks for.
  run(title, { u, p, s: hr() }, filled("12345"));
  await expect.poll(() => JSON.stringify(dispatch.mock.calls)).toContain("zadajte minimálne 6 znakov");
  // Otherwise the refusal would already satisfy the poll for the next run.
  dispatch.mockClear();
  run(title, { u, p, s: hr() }, filled("123456"));
  await expect.poll(() => dispatch.mock.calls.length).toBeGreaterThan(0);
  // The days are those of a clock one hour ahead of UTC: 09:30Z lies in the day that begins at
  // 23:00Z the evening before and ends at 22:59:59.999Z. `DatumOd` goes out as a plain local date.
  // From "1.2.3@4" the part before the "@" is sent, and `idIco` is preferred to `id`. The type
  // switched off with 0 is missing from `TypVysetrenia`, and the other two are asked for.
  expect(dispatch.mock.lastCall?.[0].payload).toMatchObject({
    msg: "UI_CALL_EVYSETRENIE",
    data: {
      patient: p,
      filter: {
        // All of that day, whatever the time at which it was chosen.
        DatumVysetreniaOd: "2026-03-11T23:00:00.000Z",
        DatumVysetreniaDo: "2026-03-12T22:59:59.999Z",
        DatumOd: "2026-03-12",
        ZdravotnickaOdbornost: "1.2.3",
        PoskytovatelZS: "99",
        TypVysetrenia: ["ZAZNAM_O_ODBORNOM_VYSETRENI", "ZAZNAM_O_ZOBRAZOVACOM_VYSETRENI"],
        page: "2",
      },
    },
  });
  run("eVyšetrenie - opis môjho záznamu", { u, p, s: { ...hr(), ts: "2026-03-12T08:05:00.000Z" } });
  // Here the number is made for the doctor's own visit: the installation's 1234567 stands before
  // the last eleven digits. There is no poll, so this entry has to dispatch before `run` returns.
  expect(dispatch.mock.lastCall?.[0].payload.data.filter.IDZaznamuVysetrenia).toMatch(/^027001234567\d{11}$/);
});

it("the medication card is asked for since the month that the form means today", async () => {
  // Returns the polling assertion still open, so that each caller adds what it expects.
  const since = (value: string, props: object) => {
    const saved = { epoch: [{ order: 0, props: { type: "epoch" }, value: { term: { value, props } } }] };
    run("Lieková karta, Prehľad interakcií (služby ZP - VšZP, Dôvera)", { u, p, s: hr() }, saved);
    return expect.poll(() => JSON.stringify(dispatch.mock.lastCall));
  };
  // 23:00Z on the 4th is already the 5th on the local clock; the request keeps only year and
  // month, 202003.
  await since("05.03.2020", { propValue: "2020-03-04T23:00:00.000Z" }).toContain('{"Obdobie":"202003"}');
  // The Swedish locale writes a date as 2026-03-12, of which "202603" remains.
  const month = new Date().toLocaleDateString("sv").slice(0, 7).replace("-", "");
  // The expression "=dnes" outweighs the day saved with it, so an old form still asks from the
  // current month.
  await since("05.03.2020", { propValue: "2020-03-04T23:00:00.000Z", expr: "=dnes" }).toContain(
    `{"Obdobie":"${month}"}`,
  );
  // A text that gave no date must be reported to the doctor.
  await since("vlani", { propValue: null }).toContain("nie je dátum");
});
