/** What a newcomer does on his first day, with all insurers played. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, it } from "vitest";
import type { InsurersDeeds } from "../../../demo/services/poistovne/index.ts";
import { type StandIn, startStandIn } from "../../../demo/services/start.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

let insurers: StandIn<InsurersDeeds>;
let practice: Practice;
let doctor: PracticeWindow;

shareForTries(async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-insurers-"));
  // Started before the practice, which needs its settings to know where the insurers are.
  insurers = await startStandIn("poistovne", folder);
  practice = await openPractice({ settings: insurers.settings });
  doctor = await practice.openWindow();
  // Undoes the setup in reverse: first the practice that calls the insurers, then the insurers,
  // and last the folder they were given.
  return async () => {
    await practice.close();
    await insurers.stop();
    rmSync(folder, { recursive: true });
  };
});
afterAll(() => expect(doctor.faults).toEqual([]));

/**
 * An unknown name gives an empty id instead of an error here, so a misspelt name shows up only in
 * the step that uses it.
 */
const idOf = (lastName: string) =>
  practice.patients.find((patient) => patient["lastName"] === lastName)?.id ?? "";
const button = (name: string) => doctor.page.getByRole("button", { name, exact: true });
const message = (text: string | RegExp) => doctor.page.locator(".messages").getByText(text);
/** Goes on in spite of what the check has found. */
const close = async () => {
  await doctor.press("F6");
  // Enter must wait for the button; pressed earlier, it would go into the visit as a new line or
  // to whatever has the focus.
  await button("Pokračovať").waitFor();
  await doctor.press("Enter");
};

it("closes a visit when its prescription has a diagnosis, and shows the barcode in the history", async () => {
  await doctor.open(idOf("Dubový"));
  await doctor.press().add("r", "perind").type("1-0-1");
  // End and Shift+Home select what the field already holds, so the typed amount replaces it.
  await doctor.press("Tab", "End", "Shift+Home").type("2 bal");
  await close();
  await message("Chýba diagnóza, pre ktorú sa predpisuje.").waitFor();
  // The refused visit stays open, and the diagnosis can be added to it.
  await doctor.inEditor();
  await doctor.press("Control+Shift+Insert").add("vd", "i10");
  await close();
  const registered = () => insurers.deeds.registered("vszp");
  await expect.poll(registered).toHaveLength(1);
  const [prescription] = await registered();
  // What was typed arrives in the insurer's form: i10 as "I10", "2 bal" as "2", and 1-0-1 as four
  // parts of the day with a 0 for the missing last one.
  expect(prescription?.record).toMatchObject({
    KodDiagnozaVykazana: "I10",
    MnozstvoVykazane: "2",
    Davkovanie: { TypDavkovania: "PEV", DenneDavkovanie1: { DenneDavkovanie1: ["1", "0", "1", "0"] } },
  });
  expect(prescription?.record).not.toHaveProperty("KodOdporucajuciLekar");
  // The barcode comes from the insurer's side, so finding it in the history shows that the reply
  // was taken over.
  await doctor.page.locator(".history").getByText(String(prescription?.barcode)).waitFor();
});

it("warns who cancels a corrected prescription in its own visit that no new one is sent", async () => {
  await doctor.open(idOf("Topoľ"));
  // The first one has no diagnosis before it: it is refused, and the visit stays open.
  await doctor.press().add("r", "perind").type("1-0-1").press("F1").add("vd", "i10");
  // This one stands after the diagnosis and is registered, which gives the barcode used below.
  await doctor.press("F1").add("r", "parac").type("1-0-1");
  await close();
  await message("Chýba diagnóza, pre ktorú sa predpisuje.").waitFor();
  const [prescription] = await insurers.deeds.registered("blo");
  await doctor.inEditor();
  // He knows the barcode, and needs none of what is offered.
  await doctor.press("F1").type("xr.").found().press("Escape").inEditor();
  // The barcode is typed into the same visit that holds the prescription, and the warning has to
  // come on closing, before anything is cancelled.
  await doctor.type(String(prescription?.barcode)).press("F6");
  const dialog = doctor.page.getByRole("dialog");
  await dialog.getByText(/stornuje predpis .*PARAMAL.* nový neodošle/).waitFor();
  await doctor.press("Escape");
  await dialog.waitFor({ state: "detached" });
});

it("lets the doctor undo what he writes into a refused visit, though it is saved in between", async () => {
  await doctor.open(idOf("Breza"));
  await doctor.press().add("r", "parac").type("1-0-1");
  await close();
  // The refusal must have been worked in before typing starts, so that the undo steps below belong
  // to the doctor's words alone.
  await doctor.settled();
  await doctor.inEditor();
  await doctor.press("Control+End").type("jedna");
  // Saving between the two words is the point: neither save may cut off the history of undo.
  await doctor.saved();
  await doctor.type(" dva");
  await doctor.saved();
  expect((await doctor.lines()).at(-1)).toBe("t: jedna dva");
  await doctor.press("Control+z", "Control+z");
  // Two steps are enough to take back both words, including the one typed before the first save.
  expect((await doctor.lines()).at(-1)).not.toContain("jedna");
});

// A row holds the outcome for the title, the patient, the drug that is deleted and the one that
// stays.
it.each([
  ["refused", "Bukový", "PARAMAL", "BISOKARD"],
  ["registered", "Lipnická", "BISOKARD", "PARAMAL"],
])("lets go of a %s prescription that is deleted in a visit that stayed open", async (...row) => {
  const [, lastName, deleted, other] = row;
  // The insurers are shared with the other tests, so what they had registered before is subtracted
  // from each later count.
  const known = (await insurers.deeds.registered("vszp")).length;
  const registered = async () => (await insurers.deeds.registered("vszp")).length - known;
  const dosage = (drug: string) =>
    doctor.page.locator(".session .dekurz [data-type=r]", { hasText: drug }).locator("[data-name=schedule]");
  // Gives one entry for each prescription in the patient's records, the record's state before the
  // drug: "1 PARAMAL" is that drug in a record with state 1.
  const drugs = async () =>
    (await practice.records(idOf(lastName))).flatMap(({ data, state }) =>
      (data?.["r"] ?? []).map(
        ({ value }) => `${state} ${/BISOKARD|PARAMAL/.exec(String(value["id"]?.value))}`,
      ),
    );

  await doctor.open(idOf(lastName));
  await doctor.press().add("vd", "i10").press("F1").add("r", "bisokard 5").type("1-0-0");
  // Left without a schedule on purpose, so this one is refused while the one before it is
  // registered.
  await doctor.press("Control+End").add("r", "paramal 500");
  await close();
  await message("Chýba dávkovanie.").waitFor();
  await doctor.settled();
  // One of the two went through although the visit as a whole stayed open.
  expect(await registered()).toBe(1);
  await dosage("PARAMAL").click();
  // With its schedule filled in, the refused prescription no longer stands in the way of closing.
  await doctor.type("1-1-1");
  await doctor.saved();

  await dosage(deleted).click();
  await doctor.press("Control+Delete");
  if (deleted === "BISOKARD") {
    const notice = doctor.page.locator(".messages", { hasText: "Odstránené z dekurzu" });
    // Deleting a registered prescription leaves a notice with its barcode, since the insurer still
    // has it.
    await notice.getByText(/BISOKARD 5.*, 25\d+/).waitFor();
    // Leaving for the waiting room and coming back reads the visit afresh, which shows that the
    // deletion was stored.
    await doctor.press("F7");
    await doctor.page.locator(".page-stack").waitFor();
    await doctor.open(idOf(lastName));
    expect((await doctor.lines()).filter((line) => line.startsWith("r:"))).toEqual([
      expect.stringContaining(other),
    ]);
  }
  await close();
  await doctor.settled();
  expect(await drugs()).toEqual([`1 ${other}`]);
  // If the registered one is deleted, its registration still counts and the other is added: 1 + 1
  // = 2. If the refused one is deleted, the count stays at 1, so the remaining prescription was
  // not sent a second time.
  expect(await registered()).toBe(deleted === "BISOKARD" ? 2 : 1);
});

it("keeps an unregistered prescription in sight while the next patient is there, until the doctor deletes it", async () => {
  const notice = doctor.page.getByRole("option").filter({ hasText: "Poisťovňa VšZP riadne neodpovedala." });
  const prescribe = async (lastName: string) => {
    await doctor.open(idOf(lastName));
    await doctor.press().add("vd", "i10");
    await doctor.press("Control+Shift+Insert").add("r", "perind").type("1-0-1");
    await close();
  };
  // The answer comes after a second and is no proper one, which leaves time to change to the next
  // patient before it arrives. Other operations are answered as usual.
  await insurers.deeds.behave("vszp", { nonsense: "OK", delay: 1000, only: ["UlozPreskripcnyZaznam"] });
  await prescribe("Dubový");
  // He does not wait for the answer.
  await doctor.open(idOf("Topoľ"));
  // The notice names the patient and the drug, because the page by now shows somebody else.
  await notice.getByText(/Dubový Jozef \d{4}, PERINDOPRIL/).waitFor();
  await notice.press("Control+Delete");
  await notice.waitFor({ state: "detached" });

  await prescribe("Borievková");
  await notice.getByText("Borievková Margita").waitFor();
  // A new notice must not bring back the one the doctor has deleted.
  expect(await notice.innerText()).not.toContain("Dubový");
  // Called without options, this ends the disturbance; the insurers are shared, and later tests
  // count on proper answers.
  await insurers.deeds.behave("vszp");
});

it("names whose prescription was refused until that visit is closed, in the waiting room too", async () => {
  const [refused, next] = [idOf("Lopúchová"), idOf("Smrek")];
  await doctor.open(refused);
  await doctor.press().add("vd", "i10").press("F1").add("r", "perind").type("1-0-1");
  await close();
  // The next patient is opened without waiting for the result, so the refusal arrives while she is
  // no longer on the page.
  await doctor.open(next);
  const notice = doctor.page.locator(".messages [role=option]", { hasText: "Lopúchová Silvia" });
  await notice.waitFor();
  await doctor.press("F7").pause(300);
  // Several changes of patient and page in a row must not wipe the notice.
  await doctor.open(idOf("Agát"));
  await doctor.press("F7").pause(300);
  expect(await notice.innerText()).toContain("VšZP");

  // Her insurer is mended by somebody who has none of the messages.
  const card = await practice.call("GET", `/patients/${refused}`);
  // The change goes straight to the server and the rest of the card is sent back as it was, so the
  // window learns of it only by opening the patient again.
  await practice.call("PUT", `/patients/${refused}`, { ...card, billTo: "99" });
  await doctor.open(refused);
  await close();
  await notice.waitFor({ state: "detached" });
  // A record with state 0 is a visit that is still open; none may be left once the notice has
  // gone.
  expect((await practice.records(refused)).map(({ state }) => state)).not.toContain(0);
});

it("names it in a window that was reloaded meanwhile, too, until the visit is deleted", async () => {
  // The insurer keeps its answer back until behave is called again below.
  await insurers.deeds.behave("vszp", { holds: true, only: ["UlozPreskripcnyZaznam"] });
  const refused = idOf("Borievková");
  await doctor.open(refused);
  await doctor.press().add("r", "perind").type("1-0-1");
  await close();
  await expect
    .poll(async () => (await insurers.deeds.seen("vszp")).at(-1)?.operation)
    .toBe("UlozPreskripcnyZaznam");
  // Comes after the request has been seen by the insurer: the window that asked is gone when the
  // answer arrives, and the notice must reach its successor.
  await doctor.reload();
  await insurers.deeds.behave("vszp");
  const notice = doctor.page.locator(".messages [role=option]", { hasText: "Chýba diagnóza" });
  await notice.getByText("Borievková Margita").waitFor();

  // Earlier tests have left this patient a record too, so the refused visit is picked by its state
  // 0, not by its place in the list.
  const { id } = (await practice.records(refused)).find(({ state }) => state === 0)!;
  await practice.call("DELETE", `/hrs/${id}`);
  await doctor.open(refused, "history");
  await notice.waitFor({ state: "detached" });
});

it("has a debtor pay at the doctor's, from the question to the registered payment", async () => {
  await doctor.dispatch("sagaSwitchCurrentPatient", { patientId: idOf("Jedľa"), changeMode: "session" });
  // Each click waits for its button, so the questions are walked through in this order and a
  // missing step stops the test.
  for (const choice of ["Áno", "Získať detailnú štruktúru dlhu poistenca", "Začať proces úhrady", "Uhradiť"])
    await button(choice).click();
  await doctor.page.locator(".editor-page").getByText("Kontaktné údaje:").waitFor();
  await doctor.press().inForm().type("0900111").press("Control+Enter");
  await doctor.page.getByText("Mobilné číslo nie je v správnom formáte").waitFor();
  // Enter closes the complaint about the number. End puts the caret behind what is still there, so
  // 0900111 grows to 0900111222 and need not be typed again.
  await doctor.press("Enter").inForm().press("End").type("222").press("Control+Enter");
  await message("Úhrada bola úspešne zaevidovaná").waitFor();
  await message("Údaje pacienta boli úspešne aktualizované u ZP").waitFor();
  // Both messages above have arrived by now, so a warning about the debt would already show.
  expect(await message("Nemá nárok na odkladnú ZS.").count()).toBe(0);
  await doctor.inEditor();
});

it("asks the insurer from the print list: for his portal, and for a month's drugs", async () => {
  await doctor.open(idOf("Topoľ"));
  await doctor.press("Control+p").found().type("pobocka").found().press("Enter");
  await message("Dôvera: Dôvera - Elektronická pobočka").waitFor();

  await doctor.press("Control+p").found().type("liekova").found().press("Enter");
  await doctor.page.locator(".editor-page").getByText("Obdobie od mesiaca:").waitFor();
  await doctor.press().inForm().type("1.3.2026").press("Control+p");
  // Keeps the months of the requests for the drug card and drops every other operation by
  // returning an empty list for it.
  const months = async () =>
    (await insurers.deeds.seen("blo")).flatMap(({ operation, input }) => {
      const { Obdobie } = (input as { Vstup: { Obdobie?: string } }).Vstup;
      return operation === "DajLiekovuKartu" && Obdobie ? [Obdobie] : [];
    });
  // The typed day 1.3.2026 is sent as year and month, 202603. The whole list is compared, so
  // asking twice would fail.
  await expect.poll(months).toEqual(["202603"]);
});
