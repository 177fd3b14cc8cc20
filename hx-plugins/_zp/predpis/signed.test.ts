/** Where an e-health gateway runs, the insurers take nothing that the doctor's card hasn't signed. */
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { r, type SectionDraft, section, vd } from "../../../test/builders.ts";
import { InsuredPractice } from "../../../test/insurers.ts";
import { startLimit } from "../../../test/server.ts";
import type { UserWindow } from "../../../test/server-process.ts";
import { SoapClient } from "../soap/client.ts";

let practice: InsuredPractice;
let doctor: UserWindow;

beforeAll(async () => {
  const plugins = { "blo-predpis": {}, "vszp-predpis": {}, "union-predpis": {} };
  practice = await InsuredPractice.open(plugins, { withGateway: true });
  doctor = await practice.server.openWindow("doktor");
}, startLimit);
afterAll(() => practice.remove());

const drug = r("", "1-0-0", { id: ["Žltá & <biela> | tbl", { id: "0001", idClassid: "liek" }] });
const close = async (lastName: string, ...sections: SectionDraft[]) =>
  practice.close(doctor, await practice.write(doctor, lastName, ...sections));

it.each([
  ["Dôvera", "Cukor"],
  ["VšZP", "Dubový"],
  ["Union", "Tŕňová"],
])("%s registers a prescription and cancels it", async (_insurer, lastName) => {
  const { stored, messages } = await close(lastName, vd("I10"), drug);
  const barcode = stored.data?.["r"]?.[0]?.value["barcode"]?.value;
  expect([stored.state, messages, barcode]).toEqual([1, [], expect.stringMatching(/^\d{12}$/)]);
  const cancelled = await close(lastName, section("xr", { barcode: [String(barcode), {}] }));
  expect([cancelled.stored.state, cancelled.messages]).toEqual([1, []]);
});

it("closes a record without the card, with a prescription that has to be printed", async () => {
  await practice.gateway?.deeds.insertCard("");
  const { stored } = await close("Dubový", vd("I10"), drug);
  expect([stored.state, stored.data?.["r"]?.[0]?.value["status"]?.value]).toEqual([1, 2]);
  expect((await doctor.next("SAGA_SESSION_R_WARNING")).payload).toBeTruthy();
  expect(await practice.insurers.deeds.registered("vszp")).toHaveLength(1);
});

it("refuses what came unsigned", async () => {
  const { plugins } = practice.insurers.settings["hxplugins"] as {
    plugins: { [key: string]: { soap: { endpoint: string } } };
  };
  const file = join(import.meta.dirname, "../vszp/wsdl/test/ESB.Service.WS.B2B.V03.ERecept.wsdl");
  const client = await SoapClient.create(file, plugins["vszp-predpis"]?.soap);
  const request = {
    Vstup: {
      TokenPouzivatela: { Login: "lipova", KodNZ: "P90001020101", KodVZ: "P90001" },
      UdajeStornoPZS: { IdentifikatorZaznamuNaStorno: "250000000001" },
    },
  };
  const token = client.token({ username: "lipova", password: "demo-vszp" });
  await expect(client.call("StornujPreskripcnyZaznam", request, token)).rejects.toMatchObject({
    text: "UdajeStornoPZS nemá platný podpis lekára.",
  });
});
