/*
 * Checks the client's calls to the data server against a fake one, which keeps a list of the
 * requests it got; the tests compare that list, or what the calls return. One endpoint session is
 * configured before the first test and shared by all of them. The list is emptied before each
 * test, while prepared answers stay. The order matters: the search without a server points the
 * session elsewhere for good, so a test that needs the fake server has to stand before it.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { setInstallation } from "../../../../shared/installation.ts";
import { FakeDataServer } from "../../../../test/fake-data-server.ts";
import { apiToValues, valuesToApi } from "./api-helpers.ts";
import { apiS, configureEndpoint, encodePath, queryString } from "./endpoint.ts";
import { hxDeleteAppointment, hxUpsertAppointment } from "./hx-appointment.ts";
import { destroyDoklady, fetchDoklady } from "./hx-doklad.ts";
import { download } from "./hx-files.ts";
import { destroyMonth } from "./hx-month.ts";
import { hxDeleteHrs, hxDeletePatient, packExchangeBundle, unpackExchangeBundle } from "./hx-patient.ts";
import { fetchCodesystemBulk } from "./hx-report.ts";
import { searchInCodesystem, searchOnSpecial } from "./hx-search.ts";

const server = new FakeDataServer();
/**
 * Requests as short texts such as "DELETE patients/p1": the path comes without the leading "api/"
 * but with its query.
 */
const sent = () => server.requests.map(({ method, path }) => `${method} ${path}`);

beforeAll(async () => {
  // The space in the token is there for the link to a file, where it has to be encoded.
  configureEndpoint({ server: await server.start(), token: "tok en", identity: "A@P", spark: "w1" });
});
afterAll(() => server.stop());
beforeEach(() => {
  server.requests.length = 0;
});

describe("requests", () => {
  it("bear token, identity and connection", async () => {
    await apiS.get("x");
    const { authorization, identity, spark } = server.requests[0]?.headers ?? {};
    expect({ authorization, identity, spark }).toEqual({
      authorization: "tok en",
      identity: "A@P",
      spark: "w1",
    });
  });

  // Objects in a list carry their index, plain items only empty brackets. Empty lists, null and
  // undefined vanish, so the third query is empty altogether.
  it.each([
    [{ filter: { where: { originHrId: 5 } } }, "filter[where][originHrId]=5"],
    [{ a: [1, 2], b: [{ c: 1 }] }, "a[]=1&a[]=2&b[0][c]=1"],
    [{ filter: { fields: [], limit: null }, x: undefined }, ""],
    [{ q: "á&b" }, "q=á&b"],
  ])("write the query %j in brackets", (query, expected) => {
    // Decoded for easier reading. The "&" inside "á&b" travels as %26 and looks like a separator
    // only here.
    expect(decodeURIComponent(queryString(query))).toBe(expected);
  });

  it("never leave the path that was meant", () => {
    expect(encodePath(["files", "a/../b ž.pdf"])).toBe("files/a%2F..%2Fb%20%C5%BE.pdf");
    // Encoding would leave these three as they are, and an address resolves "hrs/.." to the folder
    // above, so they are refused.
    for (const part of ["", ".", ".."]) expect(() => encodePath(["hrs", part])).toThrow(TypeError);
  });

  it("refuse to delete without saying what", async () => {
    await expect(destroyMonth("")).rejects.toThrow();
    await expect(destroyDoklady("")).rejects.toThrow();
    // The undefined code would drop out of the query and leave a deletion without any condition.
    // The empty list below shows that the refusal comes before a request.
    await expect(apiS.delete(["patientInfos", "byCode"], { patientCode: undefined })).rejects.toThrow();
    expect(sent()).toEqual([]);
  });
});

describe("documents", () => {
  it("come without revision, and dates go back as they came", () => {
    const values = apiToValues({ _id: "1", _rev: "2", birthDate: "1976-02-16", endDate: "", code: "x" });
    expect(values).toEqual({ birthDate: new Date("1976-02-16"), endDate: "", code: "x" });
    // The day comes back in its short form because the text it was made of is remembered. The next
    // date was made here and has a time, so it is written in full.
    expect(valuesToApi(values)).toEqual({ birthDate: "1976-02-16", endDate: "", code: "x" });
    expect(valuesToApi({ seenDate: new Date("2026-03-05T10:00:00Z") })).toEqual({
      seenDate: "2026-03-05T10:00:00.000Z",
    });
  });

  it("are deleted before the patient to whom they belong", async () => {
    await hxDeletePatient("p1", "7602161234");
    // Only the number of requests and the last one are fixed; the other four may go in any order.
    expect(sent()).toHaveLength(5);
    expect(sent().at(-1)).toBe("DELETE patients/p1");
  });

  it("that were never stored are not deleted", async () => {
    // Only "h1" counts as stored: "hr-17" and the empty id cause no request.
    await hxDeleteHrs(["hr-17", "", "h1"]);
    expect(sent()).toEqual(["DELETE hrs/h1/reporting", "DELETE hrs/h1"]);
  });
});

describe("appointments", () => {
  it("are created once, then changed", async () => {
    server.answers.set("POST appointments/calendar", { id: "a1" });
    const appointment = { title: "x" };
    await hxUpsertAppointment(appointment, "calendar");
    // The same object is passed again. The id from the first answer must have been kept, or a
    // second appointment would be created.
    await hxUpsertAppointment(appointment, "calendar");
    expect(sent()).toEqual(["POST appointments/calendar", "PUT appointments/calendar/a1"]);
    expect(await hxDeleteAppointment({}, "calendar")).toBe(false);
  });
});

it("keeps an insurer's accounting documents, in order", async () => {
  const doklad = (zp: string | number, charakterDavky: string) => ({ ref: { zp, charakterDavky } });
  server.answers.set("GET doklads", [doklad("25", "N"), doklad(25, "A"), doklad(24, "N")]);
  // The insurer matches as text or number, 24 is left out, and A comes before N although the
  // server sent N first. With nothing left, as for 27, the call fails instead of giving an empty
  // list.
  expect(await fetchDoklady({ month: "2026/02", zp: 25 })).toEqual([doklad(25, "A"), doklad("25", "N")]);
  await expect(fetchDoklady({ month: "2026/02", zp: 27 })).rejects.toThrow("Uzavreli ste mesiac?");
});

it("asks for each code once, and for none at all not", async () => {
  expect(await fetchCodesystemBulk([])).toEqual({});
  await fetchCodesystemBulk(["liek/1", "liek/1"]);
  // One request in all: the empty list sent none, and the repeated code is named once.
  expect(sent().map(decodeURIComponent)).toEqual(["GET terminology/codesystem/entities?entity[]=liek/1"]);
});

it("gives a link to a file the right to open it", () => {
  // An opened link can't carry the header with the token, so the token goes into the query.
  expect(new URL(download({ container: "c" }, "a b")).search).toBe("?access_token=tok%20en");
});

it("signs what it asks the knowledge base", async () => {
  const fetched = vi.spyOn(globalThis, "fetch").mockResolvedValue(Response.json({ items: [] }));
  setInstallation({ knowledgeBaseUrl: "http://127.0.0.1:1" });
  await searchOnSpecial("dva slová", { customerInst: "key" } as never);
  const [url, options] = fetched.mock.calls[0] ?? [];
  // Given back before the checks, so that a failing one doesn't leave the replaced `fetch` to the
  // tests that follow.
  fetched.mockRestore();
  expect(url).toBe("http://127.0.0.1:1/kb?query=dva+slov%C3%A1");
  // echo -n 'query=dva+slov%C3%A1' | openssl dgst -sha256 -hmac key
  expect((options?.headers as { Authorization?: string } | undefined)?.Authorization).toBe(
    "b4eab62bc3fc48062afed0c1d47d0ee00c3b995c732ace723d0d9c8eb71ccb2b",
  );
});

it("gives a search without server an answer, not a failure", async () => {
  server.answers.set("GET search", undefined);
  // Only the address changes; token and identity stay as they were set.
  configureEndpoint({ server: "http://127.0.0.1:1" });
  expect(await searchInCodesystem("x")).toMatchObject({ items: [], sources: [], error: expect.any(String) });
});

describe("exchange bundles", () => {
  it("travel as text, with or without a password", async () => {
    const bundle = { type: "vzor", msg: "žltý", data: [1] };
    const open = await packExchangeBundle(bundle.type, bundle.msg, bundle.data);
    // Without a password the text is plain JSON in base64, with the accented letters as UTF-8.
    expect(Buffer.from(open, "base64").toString()).toBe('{"type":"vzor","msg":"žltý","data":[1]}');
    expect(await unpackExchangeBundle(open)).toEqual(bundle);

    const locked = await packExchangeBundle(bundle.type, bundle.msg, bundle.data, "heslo");
    expect(locked).toContain("BEGIN PGP MESSAGE");
    expect(await unpackExchangeBundle(locked, "heslo")).toEqual(bundle);
    // A wrong password and a missing one both end in an error, not in an unreadable bundle.
    await expect(unpackExchangeBundle(locked, "iné")).rejects.toThrow();
    await expect(unpackExchangeBundle(locked)).rejects.toThrow();
  });
});
