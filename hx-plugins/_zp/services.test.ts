/** What the insurers tell beside a visit, asked through all of their plugins at once. */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, describe, expect, it } from "vitest";
import type { Patient } from "../../shared/types/record.ts";
import type { UiMessagePayload } from "../../shared/types/ui-message.ts";
import { type FieldDraft, hr, r, type SectionDraft, section, vd } from "../../test/builders.ts";
import { InsuredPractice } from "../../test/insurers.ts";
import { startLimit } from "../../test/server.ts";
import type { UserWindow } from "../../test/server-process.ts";

/**
 * One practice and one window serve all the tests below, so what a test registers, pays or has
 * checked is still there for the next. The order of the tests is therefore part of their setup.
 */
let practice: InsuredPractice;
let doctor: UserWindow;

beforeAll(async () => {
  const families = ["pacient", "lieky", "poskytovatel", "predpis"];
  // Three insurers times four families make twelve plugins, from "blo-pacient" to "union-predpis",
  // each opened with empty settings.
  const keys = ["blo", "vszp", "union"].flatMap((insurer) =>
    families.map((family) => `${insurer}-${family}`),
  );
  practice = await InsuredPractice.open(Object.fromEntries(keys.map((key) => [key, {}])));
  doctor = await practice.server.openWindow("doktor");
  // Opening a window ends in three END frames. They are waited for here, or the first tell would
  // take one of them for the end of its own answer and return too early.
  await ended(3);
}, startLimit);
afterAll(() => practice.remove());
// Runs after a failed test too, so a fault set with behave doesn't reach the next one. Without a
// second argument behave sets the insurer back to normal.
afterEach(async () => {
  for (const insurer of ["blo", "vszp", "union"] as const) await practice.insurers.deeds.behave(insurer);
});

async function ended(count = 1): Promise<void> {
  for (let i = 0; i < count; i++) await doctor.next("END");
}

/** Sends a message and gives what the plugins show of it, in the order of arrival. */
async function tell(msg: string, payload?: unknown, from = doctor): Promise<UiMessagePayload[]> {
  // Noted before sending: the window keeps its frames from the start, and only those from here on
  // belong to this message.
  const first = from.frames.length;
  from.send(msg, payload, from.user.ci);
  await ended();
  // Frames of other types, such as END and STATUS, are dropped here; the login tests read the
  // frames themselves because they need the STATUS ones.
  return from.frames.slice(first).flatMap(({ type, payload }) => (type === "MESSAGE" ? [payload] : []));
}
/**
 * The number that opens each expected text below is the severity: "5 výpadok" is a message of
 * severity 5.
 */
const texts = (messages: UiMessagePayload[]) => messages.map(({ severity, text }) => `${severity} ${text}`);
/**
 * The changes lie over the stored patient for this one message, so { billTo: "2700" } asks another
 * insurer about the same person.
 */
const activate = (lastName: string, changes: object = {}) =>
  tell("UI_PATIENT_ACTIVATED", { patient: { ...practice.patient(lastName), ...changes } });

/** Picks a choice of the last message that offers any. */
async function pick(
  messages: UiMessagePayload[],
  title: string,
  _input?: object,
): Promise<UiMessagePayload[]> {
  // The first action with this title counts, whichever of the messages carries it.
  const action = messages.flatMap(({ actions = [] }) => actions).find((one) => one.title === title);
  if (!action) throw new Error(`nothing offers ${title}`);
  // The action's own payload goes back under its code, as a click would send it. The key _input is
  // left out altogether when nothing was filled in.
  return tell(action.code, { ...action.payload, ...(_input && { _input }) });
}
/**
 * Builds what a filled form sends: form("s_smscode", { smscode: "1" }) gives { s_smscode: [{
 * value: { smscode: { value: "1" } } }] }.
 */
const form = (code: string, fields: { [name: string]: string }) => ({
  [code]: [{ value: Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, { value }])) }],
});

describe("an opened patient", () => {
  it("is insured: his drugs and their interactions come as pages", async () => {
    const messages = await activate("Dubový");
    // Sorted, because the plugins answer side by side and the order of arrival isn't fixed.
    expect(texts(messages).sort()).toEqual(["0 interakcie", "0 lieková karta"]);
    expect(messages.find(({ text }) => text === "lieková karta")?.html).toContain("Perindopril");
    // Union has no interactions and no health cards, and sends its pages unpacked.
    const [card, ...others] = await activate("Malinová", { billTo: "2700" });
    // The empty rest is half of the check: the card must be the only message.
    expect([card?.html, others]).toEqual([expect.stringContaining("Azitromycín"), []]);
  });

  it("is insured elsewhere, or in another state", async () => {
    expect(texts(await activate("Lopúchová"))).toEqual(["10 Nie je poistencom VšZP."]);
    const [relation] = await activate("Nováková");
    expect(relation).toMatchObject({ text: "EU poistenec.", data: { dtStart: "2020-01-01" } });
  });

  it("owes, and pays at the doctor's", async () => {
    const opened = await activate("Jedľa");
    expect(texts(opened)).toContain("10 Nemá nárok na odkladnú ZS.");
    expect(opened.at(-1)).toMatchObject({ text: "Chce pacient riešiť úhradu dlhu?", dialog: {} });

    const debt = await pick(opened, "Áno");
    expect(texts(debt)).toEqual(["0 Informácie o dlhu: 187.40 EUR"]);
    const detail = await pick(debt, "Získať detailnú štruktúru dlhu poistenca");
    expect(detail).toMatchObject([{ autoOpen: true, download: { pdf: true, prefix: "BLO" } }]);
    // The file travels as base64 within the message; decoded, it must begin with the mark of a
    // PDF.
    expect(Buffer.from(String(detail[0]?.download?.content), "base64").toString()).toMatch(/^%PDF/);
    const symbols = await pick(detail, "Začať proces úhrady");
    expect(texts(symbols)).toEqual([
      expect.stringMatching(/^0 Úhrada Dlhu: VS: \d+, SS: 24, KS: 3558, Suma: 187.40$/),
    ]);

    const { actions = [] } = symbols[0] ?? {};
    const contact = form("contact_details", { mobile: "0900111222", email: "" });
    // Sent by its code instead of through pick, with the payload of the first action offered
    // beside the symbols. This one message both updates the contact and registers the payment, in
    // the order expected below.
    const paid = await tell("UI_PAYMENT_REGISTER_CONTACT_ACTUALIZATION", {
      ...actions[0]?.payload,
      _input: contact,
    });
    expect(texts(paid)).toEqual([
      "0 Údaje pacienta boli úspešne aktualizované u ZP",
      "0 true",
      "0 Úhrada bola úspešne zaevidovaná",
    ]);
    // His prescriptions say that he owes until the insurer himself says something else.
    const internist = await practice.server.openWindow("internista");
    // Each call writes and closes a new prescription, then reads the flag from the last one the
    // insurer registered. It works in a second window, so the END frames of closing don't mix with
    // those that tell waits for.
    const isDebtor = async () => {
      const drug = r("", "1-0-0", { id: ["Ibalin | tbl", { id: "0001", idClassid: "liek" }] });
      await practice.close(internist, await practice.write(internist, "Jedľa", vd("I10"), drug));
      return (await practice.insurers.deeds.registered("blo")).at(-1)?.record.Neplatic;
    };
    // The payment alone changes nothing here; the flag falls only after the activation below has
    // asked the insurer again.
    expect(await isDebtor()).toBe("true");
    expect(texts(await activate("Jedľa"))).not.toContain("10 Nemá nárok na odkladnú ZS.");
    // Polled, as the new answer may take effect after the activation's END. Each attempt registers
    // one more prescription.
    await expect.poll(isDebtor).toBe("false");
    // The symbols are used up.
    expect(texts(await pick(symbols, "Stornovať"))).toEqual(["5 Platobné symboly nie sú platné"]);
  });

  it("opens his health card with a code from his telephone", async () => {
    const offer = await activate("Cukor");
    expect(texts(offer)).toContain("5 ERR-227 Pre zobrazenie zdravotnej karty je potrebný SMS kód");
    const sent = await pick(offer, "Odoslať SMS kód");
    const submit = "Zadajte SMS kód pre získanie";
    expect(texts(await pick(sent, submit, form("s_smscode", { smscode: "1" })))).toEqual([
      "0 Vyžiadať kód pre zdravotnú kartu",
      "5 ERR-224 Nesprávny SMS kód",
    ]);
    // The simulated insurer keeps the codes he sent in his own file, which stands in for the
    // telephone. It can be read only after the code was requested.
    const { codes } = JSON.parse(readFileSync(join(practice.folder, "blo.json"), "utf8"));
    const [smscode] = Object.values(codes) as [string];
    // The action from the first sending is used again: a wrong code doesn't use it up.
    const opened = await pick(sent, submit, form("s_smscode", { smscode }));
    expect(opened.at(-1)).toMatchObject({ text: "zdravotná karta", html: expect.stringContaining("Cukor") });
  });
});

describe("what is being prescribed", () => {
  /** A change of the record's first section of the code. */
  const change = (patient: Patient, code: string, ...sections: SectionDraft[]) => {
    const session = { ...hr(...sections), billTo: patient.billTo as string };
    // The message names the changed section by its id, so the session is built first and the id
    // taken from it.
    const [{ id }] = session.data?.[code] ?? [{ id: "" }];
    return tell("UI_DOC_CHANGE", { action: 1, patient, session, section: { id, type: code } });
  };
  const drug = (id: string, fields: { [name: string]: FieldDraft } = {}, list = "liek") =>
    r("", "1-0-0", { id: ["", { id, idClassid: list }], ...fields });

  it("is known, has generics, and is checked for interactions once", async () => {
    const patient = practice.patient("Dubový");
    // 0001 is there twice, yet the interaction text expected below names it once.
    const messages = await change(patient, "r", drug("0001"), drug("0003"), drug("0001"));
    expect(texts(messages).sort()).toEqual([
      expect.stringMatching(/^1 Generiká pre 0001: \d+, /),
      "1 Overerenie interakcií pacienta s liekmi 0001, 0003",
      // An earlier warning is taken back.
      "5 true",
    ]);
    expect(messages.find(({ search }) => search)).toMatchObject({
      search: expect.stringMatching(/^@liek \d+ .* spoj=alebo hore=doplatok$/),
      field: "id",
      section: "s0",
    });
    // Keeps only the interaction texts, since a change also brings others, such as generics.
    const interactions = async (...sections: SectionDraft[]) =>
      texts(await change(patient, "r", ...sections)).filter((text) => text.includes("interakcií"));
    // The same two drugs in reverse order are no new question, so nothing is asked or shown.
    expect(await interactions(drug("0003"), drug("0001"))).toEqual([]);
    await practice.insurers.deeds.behave("vszp", { fault: "výpadok", only: ["OverInterakciePacienta"] });
    expect(texts(await change(patient, "r", drug("0002")))).toContain("5 výpadok");
    await practice.insurers.deeds.behave("vszp");
    // A failed check isn't remembered as done: the same drug is asked about again and now brings
    // its one answer.
    expect(await interactions(drug("0002"))).toHaveLength(1);
  });

  it("is unknown, or recommended by nobody whom the insurer knows", async () => {
    const recommendedBy: FieldDraft = ["MUDr. X", { id: "X00000000", idPzs: "P90001020101" }];
    expect(texts(await change(practice.patient("Breza"), "r", drug("77777", { recommendedBy })))).toEqual(
      expect.arrayContaining(["5 Liek 77777 nebol nájdený.", "0 NieJePlatny"]),
    );
    const food = texts(await change(practice.patient("Breza"), "r", drug("P1001", {}, "potravina")));
    expect(food).not.toContain("5 Liek P1001 nebol nájdený.");
  });

  it("is an aid, which needs a diagnosis", async () => {
    const aid = section("pp", { id: ["", { id: "A10001" }] });
    const patient = practice.patient("Dubový");
    expect(texts(await change(patient, "pp", aid))).toEqual(["5 Nie je povolený predpis pomôcky."]);
    // The same aid with a diagnosis before it passes in silence. The change still concerns the
    // aid, as the section is looked up by "pp".
    expect(texts(await change(patient, "pp", vd("I83.0"), aid))).toEqual([]);
  });

  it("names the doctor who referred the patient", async () => {
    const reason = (value: string, ids: object) =>
      section("od", { reason: ["", { propValue: value, ...ids }] });
    const patient = practice.patient("Dubový");
    expect(texts(await change(patient, "od", reason("O", { id: "X1", idPzs: "P1" })))).toEqual([
      "0 NieJePlatny",
    ]);
    // Without idPzs the text ends at the slash.
    expect(texts(await change(patient, "od", reason("O", { id: "A90002001" })))).toEqual([
      "0 nedá sa overiť PZS: A90002001/",
    ]);
  });
});

it("lists all prescriptions that an insurer has", async () => {
  const list = (lastName: string) => tell("UI_LIEKY_LIST", { patient: practice.patient(lastName) });
  expect(texts(await list("Breza"))).toEqual(["0 Nenašli sa žiadne preskripcne záznamy"]);
  const schedule: FieldDraft = ["1-0-1", { propType: "PEV1", propParts_morning: 1, propParts_evening: 1 }];
  // Union answers in a form of his own.
  for (const lastName of ["Breza", "Malinová"]) {
    const record = await practice.write(
      doctor,
      lastName,
      vd("I10"),
      r("", "", { id: ["", { id: "0001" }], schedule }),
    );
    await practice.close(doctor, record);
    // Closing in the doctor's window brings an END of its own, which must be taken before the list
    // is asked for.
    await ended();
    const [message] = await list(lastName);
    // The morning and evening parts become 1-0-1-0, in four places, while the text typed by the
    // doctor stays 1-0-1. The array must match in length, so exactly one prescription is listed.
    expect(message?.grid).toMatchObject({
      def: { label: "Preskripcne záznamy" },
      data: [
        {
          KodProduktPZSVykaz: "C0001",
          Davkovanie: "TypDavkovania: PEV, DenneDavkovanie1: 1-0-1-0, PrepisDavkovania: 1-0-1",
        },
      ],
    });
  }
});

describe("the insurer's portal", () => {
  it("opens with a token that serves once", async () => {
    const [patient, session] = [practice.patient("Dubový"), hr()];
    const page = { code: "EVIDUJNAVRH", title: "Evidovanie návrhu ZS", navrh: { typ: "KS", dg: "I10" } };
    const [message] = await tell("UI_ZP_LOGIN_TOKEN", { patient, session, page });
    expect(message?.text).toBe("Dôvera: Evidovanie návrhu ZS");
    expect((await fetch(String(message?.browser))).status).toBe(200);
    const login = (await practice.insurers.deeds.seen("blo")).at(-1)?.input as {
      Vstup: { Filter: { Polozka: { Parametre: { Parameter: { Kod: string; Hodnota: string }[] } } } };
    };
    // KS and I10 come from the page's navrh and RC from the patient; the last two parameters
    // aren't in the page that was sent.
    expect(
      login.Vstup.Filter.Polozka.Parametre.Parameter.map(({ Kod, Hodnota }) => `${Kod} ${Hodnota}`),
    ).toEqual([
      "TypNavrh KS",
      "Diagnoza I10",
      `RC ${patient.code}`,
      "KodNavrhujuciLekar A90001020",
      "KodNavrhujucaNZ P90001020101",
    ]);
    // The log masks what stands inside the element and keeps its tags, so the name is found but
    // the address isn't.
    const log = readFileSync(join(practice.server.root, "log/blo-req.log"), "utf8");
    expect(log).toContain("UrlOdkaz");
    expect(log).not.toContain(String(message?.browser));
  });
});

describe("a login", () => {
  const login = async () => {
    const window = await practice.server.openWindow("doktor");
    // The frames are read only after all three ENDs, when both announcements and states have
    // arrived.
    for (let i = 0; i < 3; i++) await window.next("END");
    const shown = window.frames.flatMap(({ type, payload }) => (type === "MESSAGE" ? [payload.text] : []));
    const states = window.frames.flatMap(({ type, payload }) => (type === "STATUS" ? [payload.text] : []));
    await window.close();
    return { shown, states };
  };

  it("shows the announcements, or why the insurer can't be used", async () => {
    await practice.insurers.deeds.behave("vszp", {
      fault: "wsse:FailedAuthentication",
      only: ["DajStavSystemu"],
    });
    expect(await login()).toEqual({
      shown: expect.arrayContaining([
        "oznamy Dôvera",
        "Server je nedostupný: Nesprávne prihlasovacie údaje.",
      ]),
      states: ["VšZP online nefunkčné"],
    });
    await practice.insurers.deeds.behave("vszp");
    // The state is asked anew at each login, so the earlier failure doesn't stick.
    expect((await login()).states).toEqual([true]);
  });

  it("keeps a payment's cancellation for an insurer who has gone", async () => {
    await practice.insurers.stop();
    const { billTo, ...patient } = practice.patient("Jedľa");
    const paymentSymbols = { VS: "1", KS: "2", SumaNaUhradu: "3.00" };
    const messages = await tell("UI_PAYMENT_CANCEL", { patient, billTo, paymentSymbols });
    expect(texts(messages)).toEqual(["5 Spojenie s poisťovňou Dôvera zlyhalo."]);
    const folder = join(practice.server.root, "blo-recovery");
    const [file = ""] = readdirSync(folder);
    // The record carries what a later recovery run needs: the action, by which it finds the
    // service, and the key of the login to send it with.
    expect(JSON.parse(readFileSync(join(folder, file), "utf8"))).toMatchObject({
      action: "StornoSymbolovPreUhradu",
      ttl: 30,
      identityKey: doctor.user.ci,
    });
    await practice.startInsurers();
  });
});
