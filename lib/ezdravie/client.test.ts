import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import * as grpc from "@grpc/grpc-js";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { buildCast } from "../../demo/cast.ts";
import type { EzdravieDeeds, Mood } from "../../demo/services/ezdravie/index.ts";
import { isSigned, signatureKey } from "../../demo/services/poistovne/signature.ts";
import { type StandIn, startStandIn } from "../../demo/services/start.ts";
import type { ExaminationFilter } from "../../shared/types/plugin.ts";
import { content, type FieldDraft, type SectionDraft, section } from "../../test/builders.ts";
import { startLimit } from "../../test/server.ts";
import { createLogger } from "../logger.ts";
import type { SafeIdentity } from "../practice/types.ts";
import { QzCache } from "../qzcache.ts";
import { textAt, type XmlElement } from "../xml.ts";
import { EzdravieClient, type EzdravieSettings, recordIdOf } from "./client.ts";
import { NzisError } from "./nzis-error.ts";
import { insurerRequest } from "./requests.ts";

const root = mkdtempSync(join(tmpdir(), "olva-ezdravie-"));
let gateway: StandIn<EzdravieDeeds>;
let client: EzdravieClient;
let cache: QzCache;

/**
 * The cache has to be set before a patient or provider is looked up, as those lookups go through
 * it. It is also kept in the outer variable, so that a test can close it before another opens the
 * same folder.
 */
async function connect(installId: string | number = 12345): Promise<EzdravieClient> {
  cache = new QzCache(root);
  await cache.init(false);
  const settings = gateway.settings["ezdravie"] as EzdravieSettings;
  const connected = new EzdravieClient(installId, settings, createLogger("test"));
  connected.setCache(cache);
  await connected.connect();
  return connected;
}

/**
 * Holds just the parts that `forIdentity` reads. The sensitivity is left out on purpose of the
 * default: the view then falls back to 3.
 */
const doctor = {
  eZdravie: {
    zdravotnyPracovnik: "20090001020",
    specializacia: "020",
    specializaciaText: "všeobecné lekárstvo",
  },
  pzs: { eZdravie: { odbornyUvar: "40001020101" } },
} as unknown as SafeIdentity;

const visit = {
  ts: "2026-03-05T06:05:00.000Z",
  time: "2026-03-05T06:01:00.000Z",
  data: content(section("o", { o: "Tlak 150/90 [[ESID]]" })),
};
/** All are as old as their traits say, so their birth numbers change from day to day. */
const codeOf = (lastName: string) => buildCast().find((one) => one.lastName === lastName)?.code ?? "";
/**
 * The registry tests each need somebody not looked up before: an identifier found earlier would
 * come from the shared cache folder, and the expected call or failure would not happen.
 */
const [dubovy, newborn, orech] = [codeOf("Dubový"), codeOf("Púpavová"), codeOf("Orech")];
const [lopuchova, cukor] = [codeOf("Lopúchová"), codeOf("Cukor")];

beforeAll(async () => {
  gateway = await startStandIn("ezdravie", root);
}, startLimit);
beforeEach(async () => {
  client = await connect();
});
// Works on whatever `gateway` holds by then, as one test replaces it. A mood left behind would
// make the next test's calls fail.
afterEach(async () => {
  await gateway.deeds.behave();
  await gateway.deeds.insertCard("20090001020");
});
afterAll(async () => {
  await gateway.stop();
  rmSync(root, { recursive: true });
});

/** What the gateway was asked meanwhile, national services by their names. */
async function asked(work: () => Promise<unknown>): Promise<string[]> {
  // The gateway's list is never emptied here, so only what was added after this count belongs to
  // `work`. Calls that `work` does not await may be missed.
  const before = (await gateway.deeds.seen()).length;
  await work();
  return (await gateway.deeds.seen()).slice(before).map(({ name }) => name);
}

// Longer identifiers keep their last five digits, shorter ones are filled with zeros on the left:
// "1234567" gives "34567", 7 gives "00007".
it.each([
  [7, "00007"],
  ["123", "00123"],
  ["1234567", "34567"],
])("takes five digits of the installation's identifier %s", async (given, digits) => {
  expect((await connect(given)).ispzsInstallId).toBe(digits);
});

describe("a patient's number", () => {
  it("is asked for once, and known after a restart", async () => {
    const find = () => client.patientRcToJruzId(dubovy);
    expect(await asked(find)).toEqual(["getJruzId"]);
    await cache.close();
    client = await connect();
    // With the doctor's card taken out, the registry can't be asked successfully, so the right
    // answer below must come from the cache.
    await gateway.deeds.insertCard("");
    expect(await find()).toBe(`1${dubovy}`);
  });

  it("is missing until the registry knows him, which is asked for anew only in doubt", async () => {
    const find = (isDoubted?: boolean) => client.patientRcToJruzId(newborn, isDoubted);
    // Even in doubt there is a single call: the "not registered" was fetched just now, so
    // `isFresh` prevents a second question.
    expect(await asked(() => find(true))).toEqual(["getJruzId"]);
    await gateway.deeds.register(newborn);
    // The registry knows the newborn by now, but without doubt the remembered false is believed.
    expect(await find()).toBe(false);
    await gateway.deeds.insertCard("");
    // Doubt forces a new question, which fails without the card. Null means that nobody could say,
    // and it must not replace what is known.
    expect(await find(true)).toBe(null);
    await gateway.deeds.insertCard("20090001020");
    // The order counts: the doubting call fetches and stores the identifier, which the plain call
    // after it then finds.
    expect([await find(true), await find()]).toEqual([`1${newborn}`, `1${newborn}`]);
  });

  it("that nobody could tell is asked for again", async () => {
    // Status 14 is gRPC's "unavailable". Neither this null nor the next may be remembered, or the
    // last lookup would not reach the recovered registry.
    await gateway.deeds.behave({ status: 14 });
    expect(await client.patientRcToJruzId(orech)).toBe(null);
    await gateway.deeds.behave({ nonsense: "" });
    expect(await client.patientRcToJruzId(orech)).toBe(null);
    await gateway.deeds.behave();
    expect(await client.patientRcToJruzId(orech)).toBe(`1${orech}`);
  });
});

it("finds out about doctors, departments and insurers", async () => {
  const view = client.forIdentity(doctor);
  const told = { displayName: "MUDr. Peter Javor, PhD.", code: "A90002001" };
  const id = (await view.lekarToJruzId("A90002001")) as string;
  expect(await asked(async () => expect(await view.przsUdaje(id)).toEqual(told))).toEqual(["DajZPr_v1"]);
  // A view is a shallow copy, so it shares the map of professionals with its client. What the view
  // learned costs the client no call.
  expect(await asked(async () => expect(await client.przsUdaje(id)).toEqual(told))).toEqual([]);
  const department = (await view.pzsToJruzId("P90002008201")) as string;
  expect(await view.pzsUdaje(department)).toMatchObject({ code: "P90002008201" });
  expect(await view.pzsToJruzId("P00000000000")).toBe(false);
  expect(await view.icoToJruzId("90002008")).toBe("30090002008");
  expect(await view.toJruzId("A90002001")).toBe(id);

  // A patient without an insurer gives false, which `jruzIdToZp` turns into the "žiadna" entry
  // instead of failing.
  const insurer = async (rc: string) => view.jruzIdToZp(await view.patientZP(`1${rc}`)).short;
  expect([await insurer(lopuchova), await insurer(orech)]).toEqual(["Union", "žiadna"]);
  expect(await view.zpToJruzId("27")).toBe("00020005740");
  expect(view.jruzIdToZp(false)).toEqual({ code: "0", v: "žiadna", zp: null, short: "žiadna" });
});

it("asks the patient's card who he is when nobody is named", async () => {
  const view = client.forIdentity(doctor);
  await expect(view.patientZP()).rejects.toMatchObject({ code: 1 });
  await gateway.deeds.insertCard(`1${lopuchova}`, "pacient");
  expect(await view.patientZP()).toBe("00020005740");
  expect(await asked(() => view.patientZapisSuhlas())).toEqual([
    "GetPatientIdentifier",
    "ZapisSuhlasOsobyPrePZS",
  ]);
  expect(textAt(await view.patientElIdentifikacnyPredmet(), "ElIdentifikacnyPredmet", "TypPredmetu")).toBe(
    "eID",
  );
  expect(await view.getPatientPresenceConfirmation(true)).toMatchObject({ is_present: true });
  await view.patientRequirePresenceFor(`1${lopuchova}`);
  await gateway.deeds.insertCard("", "pacient");
  // This method wraps failures of the gateway in an `NzisError`, so the class is checked and not
  // only the code.
  await expect(view.getPatientPresenceConfirmation()).rejects.toThrow(NzisError);
});

it("writes visits in the doctor's name, the same one in the same place", async () => {
  const view = client.forIdentity(doctor);
  expect(view.citlivostVysetrenia).toBe(3);
  const write = async () => recordIdOf(await view.zapisVysetrenie(`1${dubovy}`, visit));
  // Each write sends a fresh message id, so an equal record id shows that it depends on the visit
  // and not on the message.
  const id = await write();
  expect(await write()).toBe(id);
  await gateway.stop();
  gateway = await startStandIn("ezdravie", root);
  // The array must match in length too: two writes left one record, and it survived the restart.
  // Tests that write other records therefore have to come later.
  expect(await gateway.deeds.records()).toMatchObject([
    { id, patient: `1${dubovy}`, entry: expect.stringContaining("Tlak 150/90 &#91;[ESID]]") },
  ]);
  // The channel finds its way back to a gateway that was away.
  expect(await write()).toBe(id);
});

// The codes come from two sources: the refusal's from the answer, 14 and 4 from gRPC, where 4
// means that the deadline passed. Only the silent gateway needs the short patience of 300 ms; the
// default 30 000 is cut to the 25 000 that a write allows at most.
it.each<[string, Mood, object, number?]>([
  ["a refusal", { refusal: { code: "E900001", text: "Vyžaduje sa súhlas" } }, { code: "E900001" }],
  ["a gateway that is away", { status: 14 }, { code: 14 }],
  ["a gateway that stays silent", { stalls: true }, { code: 4 }, 300],
])("tells %s by its code", async (_what, mood, error, patience = 30_000) => {
  await gateway.deeds.behave(mood);
  const writing = client.forIdentity(doctor).within(patience).zapisVysetrenie(`1${dubovy}`, visit);
  await expect(writing).rejects.toMatchObject(error);
});

it("finds the answer to an exchange ticket, and pages of all that was written", async () => {
  const view = client.forIdentity(doctor);
  const patient = `1${cukor}`;
  const answers: string[] = [];
  // Identifiers are collected in the order of writing, which is day 3, 2, 1. `answers` thus runs
  // from the newest visit to the oldest, and the sorting checks below rely on that.
  const write = async (day: number, ...sections: SectionDraft[]) => {
    const time = `2026-04-0${day}T07:00:00.000Z`;
    const record = { ts: time, time, data: content(...sections) };
    const id = recordIdOf(await view.zapisVysetrenie(patient, record));
    answers.push(id);
    return id;
  };
  const found = async (filter: ExaminationFilter) =>
    (await view.convertEN13606(await view.zoznamVysetreni(patient, filter))).map((one) => one.get("RC ID"));

  const ticket = await write(3, section("vl", { text: "EKG" }));
  const reason: FieldDraft = ["na vyžiadanie", { propValue: "V" }];
  // A known ticket without an answer gives an empty list, an unknown one gives null further down.
  expect(await found({ IDVymennehoListku: ticket })).toEqual([]);
  const answer = await write(2, section("od", { reason, id: ticket }));
  expect(await found({ IDVymennehoListku: ticket })).toEqual([answer]);
  expect(await view.zoznamVysetreniPreVymennyListok(patient, "027009999926000000000")).toBe(null);
  await write(1);
  expect(await found({ sortField: "DatumVysetrenia", sortType: "ASC" })).toEqual(answers.toReversed());
  // Without a `sortType` the newest comes first, so the second page of two holds just the visit of
  // day 1.
  expect(await found({ sortField: "DatumVysetrenia", page: 2, pageSize: 2 })).toEqual(answers.slice(2));
  expect(
    await found({ DatumVysetreniaDo: "2026-04-02T09:00:00.000Z", ZdravotnickaOdbornost: "020" }),
  ).toHaveLength(2);
  expect(await found({ PoskytovatelZS: "90002008" })).toEqual([]);
});

// The calls are wrapped in functions because this table is built before `beforeEach` has set
// `client`.
it.each<[string, string, () => Promise<unknown>]>([
  [
    "elements out of order",
    "This element is not expected",
    () => {
      // `toReversed` copies, so the shared request constant keeps its order for other tests.
      const [name, elements, attributes] = insurerRequest;
      return client.send(
        "DajZP_PrZS_GW_v2",
        [name, (elements as XmlElement[]).toReversed(), attributes],
        `1${dubovy}`,
      );
    },
  ],
  ["a patient's call without him", "Chýba", () => client.send("DajZP_PrZS_GW_v2", insurerRequest)],
  [
    "a doctor without a specialisation",
    "<detail>UserContextSpecialization</detail>",
    () => client.forIdentity("20090001020", "40001020101").zapisVysetrenie(`1${dubovy}`, visit),
  ],
  [
    "a record of another doctor than the card's",
    "Karta",
    () => client.forIdentity("20090002001", "40001020101").zapisVysetrenie(`1${dubovy}`, visit),
  ],
])("is refused %s", async (_what, text, call) => {
  await expect(call()).rejects.toThrow(text);
});

it("takes and sends more than four megabytes", async () => {
  // gRPC limits received messages to 4 MB by default. The text travels both ways, so each side
  // must have raised its limit.
  const long = "x".repeat(5_000_000);
  await gateway.deeds.behave({ nonsense: `<long>${long}</long>` });
  const answer = await client.send("DajZPr_v1", ["a", long]);
  expect(textAt(answer, "long")).toHaveLength(long.length);
});

// The prefix `n` is declared on the root, outside the signed element, so the signature holds only
// if the declaration is taken along. Line breaks, an entity and a non-ASCII letter must survive as
// well.
it("has an element signed that verifies when it is taken out of its document", async () => {
  const document =
    "<e:Body xmlns:e='urn:e' xmlns:n='urn:n'><n:a>\n <n:b c='ľ'>1 &lt; 2</n:b>\n </n:a> </e:Body>";
  const signed = await client.signXmlPart(document, "n:a");
  const key = signatureKey(root) as string;
  expect(signed).toMatch(/^<e:Body/);
  expect(isSigned(signed, "a", key)).toBe(true);
  expect(isSigned(signed.replace("1 &lt; 2", "1 &lt; 3"), "a", key)).toBe(false);
  await expect(client.signXmlPart(document, "n:c")).rejects.toThrow("n:c");
});

describe("the bytes that go out", () => {
  // A protobuf field with a length: tag, length, content. `text(1, "lekar")` starts with the bytes
  // 10 and 5. One byte each is enough only for fields up to 15 and contents below 128 bytes.
  const text = (field: number, value: string) =>
    `${String.fromCharCode(field * 8 + 2, value.length)}${value}`;
  // A protobuf number or enum below 128: `choice(2, 1)` gives the bytes 16 and 1.
  const choice = (field: number, value: number) => String.fromCharCode(field * 8, value);
  const identity = text(1, "lekar") + text(2, "utvar") + text(3, "020") + text(4, "odbor");

  it.each<[string, (client: EzdravieClient) => Promise<unknown>, (id: string) => string]>([
    [
      "NcziExchange/Send",
      (view) => view.send("Sluzba", ["a", "b"], "1234"),
      (id) => text(1, "<a>b</a>") + text(2, "Sluzba") + text(3, "1234") + text(4, identity) + text(5, id),
    ],
    [
      "NcziExchange/getJruzId",
      (view) => view.toJruzId("x", "y", "z", true),
      () => text(1, "x") + choice(2, 1) + text(4, identity) + text(5, "y") + text(6, "z"),
    ],
    [
      "NcziExchange/RequirePresenceFor",
      (view) => view.patientRequirePresenceFor("1234"),
      () => text(1, "1234") + choice(2, 1) + text(3, ""),
    ],
    [
      "NcziCrypto/SignXmlDocumentByHealthProfessional",
      (view) => view.signXmlPart("<a><b/></a>", "b"),
      () => text(1, text(1, "<b/>")),
    ],
  ])("%s", async (method, call, expected) => {
    let received = "";
    const definition = {
      path: `/dadeduzu_zivozaz.${method}`,
      requestStream: false,
      responseStream: false,
      requestSerialize: Buffer.from,
      // Latin-1 maps each byte to one character, so the request can be compared with the strings
      // built above.
      requestDeserialize: (content: Buffer) => content.toString("latin1"),
      responseSerialize: Buffer.from,
      responseDeserialize: String,
    };
    const server = new grpc.Server();
    server.addService(
      { method: definition },
      {
        method({ request }: { request: string }, callback: grpc.sendUnaryData<string>) {
          received = request;
          // All four calls get this same reply and must accept it, as a rejected call would end
          // the test before the comparison.
          callback(null, text(1, "<b/>"));
        },
      },
    );
    const credentials = grpc.ServerCredentials.createInsecure();
    const port = await promisify(server.bindAsync.bind(server))("127.0.0.1:0", credentials);
    // Needs no cache, since none of these calls looks up a patient or provider by number.
    const direct = new EzdravieClient(1, { server: `127.0.0.1:${port}` }, createLogger("test"));
    await direct.connect();
    await call(direct.forIdentity("lekar", "utvar", "020", "odbor"));
    server.forceShutdown();
    // The random message id can't be known beforehand. It is the last field of `Send` and 36
    // characters long, so it is cut from the end; the other cases ignore it.
    expect(received).toBe(expected(received.slice(-36)));
  });
});
