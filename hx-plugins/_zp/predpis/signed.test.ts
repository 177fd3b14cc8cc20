/** Where an e-health gateway runs, the insurers take nothing that the doctor's card hasn't signed. */
import { availableParallelism } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { r, type SectionDraft, section, vd } from "../../../test/builders.ts";
import { InsuredPractice } from "../../../test/insurers.ts";
import type { UserWindow } from "../../../test/server-process.ts";
import { shareForTries } from "../../../test/tries.ts";
import { SoapClient } from "../soap/client.ts";

/**
 * Both are assigned in the setup below and used by all the cases, so a case that changes the card
 * or the gateway has to leave them working.
 */
let practice: InsuredPractice;
let doctor: UserWindow;

shareForTries(async () => {
  // Kept short, since the polls below wait for recovery to send what was kept.
  const recoveryPause = 300;
  const vszp = { "vszp-predpis": { recoveryPause }, "vszp-recovery": { recoveryPause } };
  const plugins = { "blo-predpis": {}, ...vszp, "union-predpis": {} };
  practice = await InsuredPractice.open(plugins, { withGateway: true });
  doctor = await practice.server.openWindow("doktor");
  return () => practice.remove();
});

/**
 * The "&" and "<biela>" would break the XML if they weren't escaped on the way to the signature
 * and the insurer.
 */
const drug = r("", "1-0-0", { id: ["Žltá & <biela> | tbl", { id: "0001", idClassid: "liek" }] });
const close = async (lastName: string, ...sections: SectionDraft[]) =>
  practice.close(doctor, await practice.write(doctor, lastName, ...sections));

/** What the gateway was asked for. */
const asked = async () => (await practice.gateway?.deeds.seen())?.map(({ name }) => name) ?? [];

it.each([
  ["Dôvera", "Cukor"],
  ["VšZP", "Dubový"],
  ["Union", "Tŕňová"],
])("%s registers a prescription and cancels it", async (_insurer, lastName) => {
  // The gateway's list grows from case to case; the count taken here lets the check see only this
  // close.
  const from = (await asked()).length;
  const { stored, messages } = await close(lastName, vd("I10"), drug, drug);
  const barcode = stored.data?.["r"]?.[0]?.value["barcode"]?.value;
  // Whose card it is, once for all; then each prescription is signed.
  const signature = "SignXmlDocumentByHealthProfessional";
  expect((await asked()).slice(from)).toEqual(["GetHealthProfessionalIdentifier", signature, signature]);
  expect([stored.state, messages, barcode]).toEqual([1, [], expect.stringMatching(/^\d{12}$/)]);
  // Cancelling takes a record of its own, whose `xr` section carries the barcode just received.
  const cancelled = await close(lastName, section("xr", { barcode: [String(barcode), {}] }));
  expect([cancelled.stored.state, cancelled.messages]).toEqual([1, []]);
});

it("signs later what the card or the gateway was missing for, with the card of the doctor who prescribed", async () => {
  const [own, other] = ["20090001020", "20090002001"];
  const { stored: earlier } = await close("Dubový", vd("I10"), drug);
  const barcode = String(earlier.data?.["r"]?.[0]?.value["barcode"]?.value);
  const registered = () => practice.insurers.deeds.registered("vszp");
  // Nothing may be added to this number until the right card is back.
  const before = (await registered()).length;

  await practice.gateway?.deeds.insertCard("");
  // Nobody knows in which of the insurer's lists it stands: the one that needs no signature refuses.
  const cancellation = section("xr", { barcode: [barcode, {}] });
  // The record is stored in state 1 although nothing could be signed. The prescription gets status
  // 2, and its name appears in the message, so the doctor knows which one waits.
  const { stored, messages } = await close("Dubový", vd("I10"), drug, cancellation);
  expect([stored.state, stored.data?.["r"]?.[0]?.value["status"]?.value]).toEqual([1, 2]);
  expect(messages.at(-1)).toMatch(/Podpis zlyhal: V čítačke nie je karta\..*Žltá/);
  expect((await doctor.next("SAGA_SESSION_R_WARNING")).payload).toBeTruthy();

  // A colleague's card signs nothing.
  await practice.gateway?.deeds.insertCard(other);
  const from = (await asked()).length;
  const { messages: read } = await close("Dubový", vd("I10"), drug, drug);
  expect(read.at(-1)).toMatch(
    /^10 <b>VšZP: V čítačke je karta iného lekára\.<\/b> Predpisy sa odošlú neskôr/,
  );
  // A set, because the number of questions doesn't matter: the card may be asked for its owner,
  // but no signature may be requested.
  expect(new Set((await asked()).slice(from))).toEqual(new Set(["GetHealthProfessionalIdentifier"]));
  expect(await registered()).toHaveLength(before);
  await practice.gateway?.stop();
  expect((await close("Dubový", vd("I10"), drug)).messages.at(-1)).toContain("brána eZdravie neodpovedá");

  await practice.startGateway();
  await practice.gateway?.deeds.insertCard(other);
  // Recovery tries by itself once the gateway is back. More than five questions show that it has
  // met the wrong card repeatedly, so the checks that follow don't pass merely because nothing was
  // tried yet.
  await expect.poll(async () => (await asked()).length).toBeGreaterThan(5);
  // Compared from the beginning, without `from`. This relies on the restarted gateway having a
  // list of its own, since the former one contained signatures.
  expect(new Set(await asked())).toEqual(new Set(["GetHealthProfessionalIdentifier"]));
  expect(await registered()).toHaveLength(before);

  await practice.gateway?.deeds.insertCard(own);
  // Four prescriptions were waiting: one from the empty reader, two from the colleague's card and
  // one from the stopped gateway. An exact number also shows that none was sent twice.
  await expect.poll(async () => (await registered()).length).toBe(before + 4);
  // The cancellation that was written while the reader was empty has to get through as well. It
  // concerns the prescription registered at the start of this case.
  await expect
    .poll(async () => (await registered()).find((one) => one.barcode === barcode)?.isCancelled)
    .toBe(true);
});

it("says that nobody has signed when the gateway is silent", async () => {
  await practice.gateway?.deeds.behave({ stalls: true });
  // The last one doesn't even get its turn.
  const drugs = Array(availableParallelism() + 1).fill(drug);
  const { stored, messages } = await close("Dubový", vd("I10"), ...drugs);
  // The close must not hang on the silent card: it is stored, and its last message promises that
  // the prescriptions will be sent later.
  expect([stored.state, messages.at(-1)]).toEqual([
    1,
    expect.stringMatching(/^10 <b>VšZP: Podpis zlyhal: karta neodpovedá\.<\/b> Predpisy sa odošlú neskôr/),
  ]);
  // Takes the stall back, as the gateway is shared.
  await practice.gateway?.deeds.behave();
});

it("refuses what came unsigned", async () => {
  // The plugin's settings are borrowed for the address only. The call goes through a SOAP client
  // of its own, because the plugin would have the request signed first.
  const { plugins } = practice.insurers.settings["hxplugins"] as {
    plugins: { [key: string]: { soap: { endpoint: string } } };
  };
  const file = join(import.meta.dirname, "../vszp/wsdl/test/ESB.Service.WS.B2B.V03.ERecept.wsdl");
  const client = await SoapClient.create(file, plugins["vszp-predpis"]?.soap);
  // A cancellation with login token and data, which never passes the gateway; the refusal
  // therefore has to name the missing signature.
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
