/*
 * Drives the patient's card in a real browser against a server process of its own, and compares
 * what the page shows with what the server has stored. Patients are switched and saving is forced
 * through the page's own store, while text goes in through fields and keys as a user would enter
 * it. The tests share one page, one server and four patients, and leave their changes behind, so a
 * test sets up the values it depends on or relies on an earlier one. The last test stops and
 * restarts that server while typing goes on.
 */
import type { Browser, Page } from "playwright-core";
import { describe, expect, it } from "vitest";
import { openBrowser, openContext } from "../../../test/browser.ts";
import { strike } from "../../../test/keyboard.ts";
import { freePort } from "../../../test/server.ts";
import { type ServerProcess, startServerProcess } from "../../../test/server-process.ts";
import { shareForTries } from "../../../test/tries.ts";
import { exposeModules, serveSources } from "../../../test/ui-sources.ts";

// biome-ignore lint/suspicious/noExplicitAny: exports of several modules of the page
type Ui = { [name: string]: any };
interface Patient {
  id: string;
  code: string;
  lastName: string;
  [field: string]: unknown;
}

/**
 * The port is chosen once and kept, because the server that is started again after an outage must
 * be found by the page at the same address.
 */
let port: number;
let server: ServerProcess;
let browser: Browser;
let page: Page;
let sources: Awaited<ReturnType<typeof serveSources>>;
let patients: Patient[];
const faults: string[] = [];

/**
 * With an id the answer is one patient, without it the whole list, and the intersection type lets
 * callers use either. It logs in for each call, so it also works after the server was restarted.
 */
const stored = async (id = ""): Promise<Patient & Patient[]> => {
  const { id: token } = await server.login("doktor");
  const answer = await fetch(`${server.url}/api/patients/${id}`, { headers: { authorization: token } });
  return answer.json();
};
/**
 * The change is made as another user than the one logged in on the page, so it reaches the page
 * from outside. The answer's status is not looked at: a refused change shows only in later
 * expectations.
 */
const change = async (id: string, data: object) => {
  const { id: token } = await server.login("sestra");
  await fetch(`${server.url}/api/patients/${id}`, {
    method: "PATCH",
    headers: { authorization: token, "content-type": "application/json" },
    body: JSON.stringify(data),
  });
};
/**
 * Without the exact match, Playwright would also take labels that merely contain the text, in
 * whatever case.
 */
const field = (label: string) => page.getByLabel(label, { exact: true });
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/** No workflow runs, and the page shows the patient. */
const isShown = (id: string) =>
  page.waitForFunction((wanted) => {
    // This function runs inside the browser and sees nothing of the test's variables. The store
    // comes from the global that the setup filled, and the wanted id is handed over as an
    // argument.
    const { Store, selBusy, selCurrentPatientId } = (globalThis as unknown as { ui: Ui }).ui;
    const state = Store.instance.getState();
    // Both conditions are needed: the id alone could already match while the switch is still at
    // work, and an idle page could still show the former patient.
    return selBusy(state).active === 0 && selCurrentPatientId(state) === wanted;
  }, id);
const open = async ({ id }: Patient, changeMode = "demographics") => {
  await page.evaluate(
    (request) => {
      const { Store, sagaSwitchCurrentPatient } = (globalThis as unknown as { ui: Ui }).ui;
      Store.instance.dispatch(sagaSwitchCurrentPatient(request));
    },
    { patientId: id, changeMode },
  );
  await isShown(id);
};
/** What waits for its turn goes to the server now. */
const save = () =>
  page.evaluate(() => {
    const { Store, sagaStoreForceProcessing } = (globalThis as unknown as { ui: Ui }).ui;
    Store.instance.dispatch(sagaStoreForceProcessing());
  });

shareForTries(async () => {
  // The array is a constant shared with the error listener and the last test, so it is emptied in
  // place when the setup runs again.
  faults.length = 0;
  port = await freePort();
  [server, browser] = await Promise.all([startServerProcess({ settings: { port } }), openBrowser()]);
  // The sources are served against the address of the server, so this has to wait for the parallel
  // start above.
  sources = await serveSources(server.url);
  page = await (await openContext(browser)).newPage();
  page.on("pageerror", (error) => faults.push(error.message));
  await page.goto(sources.url);
  // Before the login this label belongs to the user name; on the card it is the first name.
  await field("Meno").fill("doktor");
  await field("Heslo").fill("heslo");
  await press("Enter");
  await page.locator(".top-bar.topBarNormal").waitFor();
  // The helpers that dispatch actions or read the state find nothing under the global until these
  // modules are exposed.
  await exposeModules(page, [
    "/features/store-adaptor.ts",
    "/reducers/patient.ts",
    "/reducers/app.ts",
    "/reducers/redux-store-changes.ts",
  ]);
  // The tests address these four by position, and the last one goes round all of them.
  patients = (await stored()).slice(0, 4);
  return async () => {
    await browser.close();
    await sources.close();
    await server.remove();
  };
});

describe("the patient's card", () => {
  it("stores what leaving a field makes of the typed text", async () => {
    const patient = patients[0] as Patient;
    await open(patient);
    // While the cursor is still in the field, the text is stored as typed. Moving on to the last
    // name then turns it into Žofia, which is what the final comparison expects.
    await field("Meno").fill("žofia");
    // Saved before the field is left.
    await expect
      .poll(async () => {
        await save();
        return (await stored(patient.id))["firstName"];
      })
      .toBe("žofia");
    await field("Priezvisko").fill("Žilková");
    await expect.poll(() => page.locator(".top-bar-patient").innerText()).toContain("Žilková");
    await field("Priezvisko").fill(patient.lastName as string);
    await field("Telefón").fill("0905 123 456");
    await field("Dátum narodenia").fill("1.7.76");
    await press("Tab");
    expect(await field("Telefón").inputValue()).toBe("+421905123456");
    await field("Email").fill("zle");
    await page.getByText("Email nemá požadovaný formát").waitFor();
    await field("Email").fill("");
    // Right after the switch the server is read once, without polling. The test thus requires that
    // the former patient is stored by the time the next one is shown.
    await open(patients[1] as Patient);
    expect(await stored(patient.id)).toMatchObject({
      firstName: "Žofia",
      telephone: "+421905123456",
      birthDate: "1976-07-01",
      lastName: patient.lastName,
    });
  });

  it("keeps the last good code and birth date while worse ones stand in it", async () => {
    const patient = patients[3] as Patient;
    await open(patient);
    // February has no 31st day, so this text can't become a date and the stored birth date has to
    // stay.
    await field("Dátum narodenia").fill("31.2.85");
    await press("Tab");
    await page.getByText("Údaj musí byť dátum.").waitFor();
    const code = field("Identifikátor pacienta/IČP");
    await code.fill("12");
    await page.getByText("Musí mať aspoň 4 znaky.").waitFor();
    await field("Poznámka").fill("opravená karta");
    // Four characters satisfy the length rule, yet this is only the beginning of an identifier.
    // The stored code must remain the former one, while the comment, saved at the same time, gets
    // through.
    await code.fill("7602");
    await page.waitForTimeout(1000);
    await save();
    await expect.poll(async () => (await stored(patient.id))["comment"]).toBe("opravená karta");
    expect(await stored(patient.id)).toMatchObject({ code: patient.code, birthDate: patient.birthDate });
    await code.fill("760216/1237");
    await field("Dátum narodenia").fill("1.3.85");
    await press("Tab");
    await expect
      .poll(async () => {
        await save();
        return stored(patient.id);
      })
      .toMatchObject({ code: "7602161237", birthDate: "1985-03-01" });
  });

  it("leaves half a date alone when somebody else changes the patient", async () => {
    const patient = patients[1] as Patient;
    await open(patient);
    await field("Dátum narodenia").selectText();
    await page.keyboard.type("1.3.");
    await change(patient.id, { telephone: "+421905765432" });
    // Seeing the telephone on the page proves that the foreign change has arrived. Only then is
    // the date finished, so 1.3. and 85 must still join to 01.03.1985.
    await expect.poll(() => field("Telefón").inputValue()).toBe("+421905765432");
    await page.keyboard.type("85");
    await press("Tab");
    expect(await field("Dátum narodenia").inputValue()).toBe("01.03.1985");
  });

  it("is not changed by visiting its fields", async () => {
    const patient = patients[2] as Patient;
    // These values are in forms that leaving an edited field would rewrite: a small first letter,
    // a telephone without its country prefix, a code in small letters. If a mere visit counted as
    // an edit, the comparison at the end would differ.
    const imported = {
      code: "x12345-de",
      firstName: "ján",
      lastName: "van der Berg",
      city: "nové Zámky",
      country: "slovensko",
      telephone: "0905 111 222",
    };
    await change(patient.id, imported);
    const before = await stored(patient.id);
    const places = page.locator(".demographics :is(input, select, textarea)");
    await open(patient);
    // He was called from a field that had been written into.
    await open(patients[1] as Patient);
    await field("Telefón").fill("0905 123 45");
    await open(patient);
    await field("Identifikátor pacienta/IČP").focus();
    for (let place = 0; place < 18; place++) await press("Tab");
    for (let place = 0; place < 18; place++) await press("Shift+Tab");
    for (const place of await places.all()) await place.click();
    await press("Escape");
    for (const name of Object.keys(imported)) {
      await page.locator(`[name="${name}"]`).focus();
      // A letter is typed and taken back, so the field has been written into but ends with the
      // text it had.
      await press("End", "x", "Backspace");
    }
    await open(patients[1] as Patient);
    expect(await stored(patient.id)).toEqual(before);
  });

  it("does not take another's birth number, and says so", async () => {
    const [taken, other] = patients.slice(1) as [Patient, Patient];
    await change(taken.id, { rc: "855314/0013", code: "8553140013" });
    const own = { rc: "855314/0101", code: "8553140101" };
    await change(other.id, own);
    await open(other);
    // The foreign number comes first and is refused; the patient's own follows, so that the card
    // is left with values the server accepts.
    for (const rc of ["855314/0013", own.rc]) {
      await field("Rodné číslo").fill(rc);
      await press("Tab");
      // The code follows the birth number at once in the field, without its slash: 855314/0013
      // gives 8553140013. Only the server knows that it is taken.
      expect(await field("Identifikátor pacienta/IČP").inputValue()).toBe(rc.replace("/", ""));
      if (rc === own.rc) continue;
      await page.waitForTimeout(900);
      await save();
      await page.getByText("Duplicitný kód pacienta 8553140013").first().waitFor();
    }
    await open(taken);
    expect(await stored(other.id)).toMatchObject(own);
  });

  it("keeps an identifier of its own, also when the birth number begins with it", async () => {
    const patient = patients[2] as Patient;
    // The code equals the first six digits of the number typed next. Halfway through the typing
    // the two are the same, and the code must not be taken for a derived one because of that.
    await change(patient.id, { rc: "", code: "855314" });
    await open(patient);
    await field("Rodné číslo").focus();
    await page.keyboard.type("855314/0200");
    await press("Tab");
    expect(await field("Identifikátor pacienta/IČP").inputValue()).toBe("855314");
  });

  it("follows a corrected birth number with what came from the former one", async () => {
    const patient = patients[2] as Patient;
    const former = { rc: "850101/1236", code: "8501011236", birthDate: "1985-01-01" };
    // Waiting for the former number makes sure the card shows the change made from outside before
    // it is corrected. Opening another patient at the end stores the result, which is then read
    // once.
    const correct = async (...numbers: string[]) => {
      await open(patient);
      await expect.poll(() => field("Rodné číslo").inputValue()).toBe(former.rc);
      for (const number of numbers) {
        await field("Rodné číslo").fill(number);
        await press("Tab");
      }
      await open(patients[1] as Patient);
      const { code, birthDate, gender } = await stored(patient.id);
      return { code, birthDate, gender };
    };
    // What was typed there before is saved first.
    await open(patients[1] as Patient);
    await change(patient.id, { ...former, gender: "male" });
    // First he forgets a digit.
    const corrected = { code: "8551101009", birthDate: "1985-01-10", gender: "female" };
    // In a woman's birth number 50 is added to the month, so 855110 means 10 January 1985 and
    // female. The incomplete number in between must not cut the tie between the code, the date and
    // the number.
    expect(await correct("855110/10", "855110/1009")).toEqual(corrected);
    // This birth date differs by a day from the one in the former number, 850101, so it did not
    // come from there and stays. The code did match and follows the correction.
    const own = { birthDate: "1985-01-02", gender: "female" };
    await change(patient.id, { ...former, ...own });
    expect(await correct("855110/1009")).toEqual({ code: "8551101009", ...own });
  });

  it("takes a town from the search, and offers it first the next time", async () => {
    const patient = patients[2] as Patient;
    await open(patient);
    await field("Mesto/Obec").focus();
    await press("Control+Space");
    await page.keyboard.type("banska bys");
    const results = page.locator("li.result");
    await results.first().waitFor();
    await press("Enter");
    await expect.poll(() => field("Mesto/Obec").inputValue()).toMatch(/^Banská Bystrica/);
    const town = await field("Mesto/Obec").inputValue();
    expect(await field("PSČ").inputValue()).toMatch(/^97/);
    // The second search is opened with the keyboard, so the focus has to be back in the town's
    // field first.
    await page.waitForFunction(() => (document.activeElement as HTMLInputElement)?.name === "city");
    await press("Control+Space");
    await expect.poll(() => results.first().textContent()).toContain(town);
    await press("Escape");
  });

  it("gets its code from the wizard, whose keys stay its own", async () => {
    const patient = patients[3] as Patient;
    await open(patient);
    await field("Identifikátor pacienta/IČP").focus();
    await press("Control+Space");
    const dialog = page.getByRole("dialog");
    await dialog.waitFor();
    // On the page, Alt+C puts the patient into the waiting room.
    await press("Alt+c", "Control+a");
    await page.keyboard.type("x12345");
    await press("Alt+s");
    await page.keyboard.press("Control+Space");
    await page.locator(".actions-dropdown").waitFor();
    await page.keyboard.type("nemecko");
    await press("Enter");
    await expect.poll(() => dialog.locator("output").first().textContent()).toBe("X12345-DE");
    await page.locator(".actions-dropdown").waitFor({ state: "detached" });
    await press("Alt+s", "Control+a");
    // Three letters are refused and the dialog stays open with its message. Two small ones are
    // accepted and end up as capitals behind the identifier, X12345-UA.
    await page.keyboard.type("svk");
    await press("Control+Enter");
    await dialog.getByText("Nesprávny formát.").waitFor();
    await press("Control+a");
    await page.keyboard.type("ua");
    await press("Control+Enter");
    await dialog.waitFor({ state: "detached" });
    expect(await field("Identifikátor pacienta/IČP").inputValue()).toBe("X12345-UA");
    expect(await page.locator(".top-bar h1").textContent()).toBe("Pacient");
  });
});

it("takes the address of a new patient, field by field, while he is still being created", async () => {
  await page.evaluate(() => {
    const { Store, sagaCreatePatient } = (globalThis as unknown as { ui: Ui }).ui;
    Store.instance.dispatch(sagaCreatePatient({ query: "Rýchly Pavol" }));
  });
  // Typing starts without waiting for the patient to be shown. The keys must land in the street
  // and, after Tab, in the postal code, although the creation may still be running.
  await page.keyboard.type("Nova 5");
  await press("Tab");
  await page.keyboard.type("96001");
  await expect.poll(() => field("Ulica a číslo").inputValue()).toBe("Nova 5");
  await expect.poll(() => field("PSČ").inputValue()).toBe("96001");
});

it("leaves him his insurer when the next card is read where that was chosen", async () => {
  const patient = patients.find(({ billTo }) => billTo === "24")!;
  await open(patient);
  const insurer = page.getByLabel("Zdravotná poisťovňa/Platiteľ");
  await insurer.focus();
  // The struck digits begin with 27, which is also an insurer in this list. At a card reader's
  // speed they must not choose it, while the same two digits struck slowly further down must.
  await strike(page, [..."2701149031", "Enter"], () => 4);
  expect(await insurer.inputValue()).toBe("24");
  await page.waitForTimeout(1200);
  await strike(page, [..."27"], () => 120);
  await expect.poll(() => insurer.inputValue()).toBe("27");
  await save();
  await expect.poll(async () => (await stored(patient.id))["billTo"]).toBe("27");
});

it("holds a patient without a code back from the visit", async () => {
  await page.evaluate(() => {
    const { Store, sagaCreatePatient } = (globalThis as unknown as { ui: Ui }).ui;
    Store.instance.dispatch(sagaCreatePatient({ query: "Nový Peter" }));
  });
  await expect.poll(() => field("Priezvisko").inputValue()).toBe("Nový");
  // The shortcuts are pressed only after the new card has put the focus into the address, when the
  // creation can no longer interfere with them.
  await page.waitForFunction(() => (document.activeElement as HTMLInputElement)?.name === "address");
  await press("Alt+k", "Alt+v");
  await page.getByText("Je potrebné najprv doplniť demografické údaje.").waitFor();
  expect(page.url()).toContain("patient/demographics");
});

it("finds a new patient without a birth number again, hours and patients later", async () => {
  await page.evaluate(() => {
    const { Store, sagaCreatePatient } = (globalThis as unknown as { ui: Ui }).ui;
    Store.instance.dispatch(sagaCreatePatient({ query: "Hraško Janko" }));
  });
  await expect.poll(() => field("Priezvisko").inputValue()).toBe("Hraško");
  await page.waitForFunction(() => (document.activeElement as HTMLInputElement)?.name === "address");
  await page.keyboard.type("Nova 7");
  await expect.poll(() => field("Ulica a číslo").inputValue()).toBe("Nova 7");
  // Going through the other patients takes the new one off the screen. The message is then the way
  // back to him, and his address must have been kept though he has no code yet.
  for (const patient of patients) await open(patient);
  const message = page.locator(".messages [role=option]", { hasText: "Hraško Janko" });
  await message.getByText("Otvoriť").click();
  await expect.poll(() => field("Ulica a číslo").inputValue()).toBe("Nova 7");
  // The birth number supplies what was not entered: 760216 gives 16 February 1976, and a month
  // without the added 50 gives male.
  await field("Rodné číslo").fill("7602161259");
  await press("Tab");
  await open(patients[0] as Patient);
  const find = async () => (await stored()).find(({ code }) => code === "7602161259");
  const data = { lastName: "Hraško", address: "Nova 7", birthDate: "1976-02-16", gender: "male" };
  expect(await find()).toMatchObject(data);
  await message.waitFor({ state: "detached" });
});

it("deletes a patient only when his name is typed, accents aside", async () => {
  await page.evaluate(() => {
    const { Store, sagaCreatePatient } = (globalThis as unknown as { ui: Ui }).ui;
    // The query holds the last name first, then the first name and the birth number. An earlier
    // test gave this same code to the fourth patient and the wizard's test replaced it, so the
    // order of the tests matters here.
    Store.instance.dispatch(sagaCreatePatient({ query: "Žltý Ján 760216/1237" }));
  });
  await expect.poll(() => page.locator(".patient-header h2").textContent()).toBe("Ján Žltý");
  const find = async () => (await stored()).find(({ code }) => code === "7602161237");
  await expect.poll(find).toBeDefined();
  const { id } = (await find()) as Patient;
  await isShown(id);
  const answer = async (name: string) => {
    await page.evaluate((patientId) => {
      const { Store, sagaDevDeletePatient } = (globalThis as unknown as { ui: Ui }).ui;
      Store.instance.dispatch(sagaDevDeletePatient({ patientId }));
    }, id);
    // The name may be typed only once the dialog's input has the focus, or its letters would go to
    // whatever had it before.
    await page.waitForFunction(() => document.activeElement?.matches("[role=dialog] input"));
    await page.keyboard.type(name);
    await press("Enter");
  };
  // A menu that is still open takes no letter of the answer.
  await page.getByLabel("Zobrazenie pacienta").click();
  await page.locator(".actions-dropdown").waitFor();
  // Only the accents are forgiven: zlty is refused for its small first letter, while Zlty passes
  // for Žltý.
  await answer("zlty");
  await page.getByText("Zadali ste nesprávne kontrolné heslo").waitFor();
  expect(await find()).toBeDefined();
  await answer("Zlty");
  await page.locator(".top-bar h1", { hasText: "Čakáreň" }).waitFor();
  expect(await find()).toBeUndefined();
});

it("keeps every word where it belongs, through thirty switches and two outages", async () => {
  const before = await Promise.all(patients.map(({ id }) => stored(id)));
  // The expected comments start from what earlier tests left there and grow with each typed word.
  const typed = patients.map((_, index) => String(before[index]?.["comment"] ?? ""));
  for (const patient of patients) await open(patient);
  for (let round = 0; round < 30; round++) {
    // The kill gives the server no chance to finish its work. Rounds 8 to 13 and 19 to 24 are
    // typed without it, so those words have to wait in the page.
    if (round === 8 || round === 19) await server.stop("SIGKILL");
    if (round === 14 || round === 25) {
      // The same root brings back the data stored before the outage, and the same port lets the
      // open page connect again.
      server = await startServerProcess({ root: server.root, settings: { port } });
      await page.locator(".top-bar.topBarNormal").waitFor();
    }
    // With four patients the step of three visits them in the order 0, 3, 2, 1 and round again, so
    // each switch leads to another patient and all get their share of words.
    const place = (round * 3) % patients.length;
    await open(patients[place] as Patient);
    await field("Poznámka").focus();
    await press("Control+End");
    const word = ` slovo${round}`;
    await page.keyboard.type(word);
    typed[place] += word;
  }
  // The last word was typed at another patient, and leaving him hands it over for saving. The poll
  // then allows the words held back by the outages time to arrive.
  await open(patients[0] as Patient);
  await expect
    .poll(async () => Promise.all(patients.map(async ({ id }) => (await stored(id))["comment"])))
    .toEqual(typed);
  expect(faults).toEqual([]);
});
