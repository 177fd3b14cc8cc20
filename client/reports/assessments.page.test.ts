/** What findings, protocols and proposals say of the doctor's choices. */
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { hr, patient, type SectionDraft, section, td } from "../../test/builders.ts";
import { openPrinter, openReport } from "../../test/report-window.ts";

let context: BrowserContext;
beforeAll(async () => {
  context = await openPrinter();
});
// Closes the whole browser, and the context with it. The context is undefined if the setup failed.
afterAll(() => context?.browser()?.close());

/** The text of each sheet. */
async function sheetsOf(src: string, sections: SectionDraft[], options: object = {}): Promise<string[]> {
  const u = { identity: { code: "A1", name: "MUDr. Lipová", pzs: { city: "Zvolen" } } };
  // A fixed time, so that what is printed does not depend on the day of the test. The options are
  // spread last below and can replace the doctor, the patient or the visit.
  const s = { ...hr(...sections), time: "2026-03-05T08:05:00Z" };
  const page = await openReport(context, { src, data: { u, p: patient(), s, ...options } });
  const sheets = await page.locator(".sheet").allInnerTexts();
  await page.close();
  // Line breaks and runs of spaces become one space, so that the expected texts do not depend on
  // the layout.
  return sheets.map((text) => text.replace(/\s+/g, " ").trim());
}

/**
 * A stored choice is a pair of its text and an object with the value. The value keeps its type, as
 * both "1" and 1 occur in stored records and have to count alike.
 */
const stored = (value: number | string) => [String(value), { propValue: value }] as const;

it("adds up the points of a stroke's risk, however they are stored", async () => {
  const risks = { vek: stored("2"), pohlavie: stored(1), hypertenzia: stored("1"), prekonana_cmp: stored(2) };
  const marks = (text = "") => text.match(/[☑☐]/g)?.join("");
  const [scored] = await sheetsOf("stratifikacia-cmp", [section("t-stratifikacia-cmp", risks)]);
  // The points are 2 + 1 + 1 + 2 = 6. "SPOLU 6" is seven characters long, hence the slice, which
  // suits a sum of one digit.
  expect([marks(scored), scored?.slice(-7)]).toEqual(["☑☐☐☑☐☑☐☑☐☐", "SPOLU 6"]);
  const [unanswered] = await sheetsOf("stratifikacia-cmp", [section("t-stratifikacia-cmp")]);
  // Without any answer two boxes are still ticked, and they add nothing to the sum.
  expect([marks(unanswered), unanswered?.slice(-7)]).toEqual(["☐☐☑☐☑☐☐☐☐☐", "SPOLU 0"]);
});

it("proposes dispensary care for each diagnosis that is followed here, until its last day", async () => {
  // The start is taken at noon, so that writing it as UTC does not move it to another day where
  // the local time is a few hours off.
  const followed = (code: string, dlzka: string, from?: string) =>
    td(code, {
      dispenzarizacia: stored(1),
      dlzka,
      ...(from && { from: [from, { propValue: new Date(`${from}T12:00`).toISOString() }] }),
    });
  // Six diagnoses give four sheets: E11 has the value 0 and E12 has none, so neither is proposed.
  const sheets = await sheetsOf("dispenzarizacia", [
    followed("I10", "12", "2020-06-15"),
    td("E11", { dispenzarizacia: stored(0) }),
    td("E12"),
    followed("J45", "1", "2021-01-31"),
    followed("K50", "0"),
    followed("K51", "24"),
  ]);
  const ends = sheets.map((text) => text.match(/Do: ?(.*?) ?Frekvencia/)?.[1]);
  // The length is in months. Twelve from 15 June 2020 end on 15 June 2021. One from 31 January
  // 2021 would be 31 February, which runs over the 28 days of that month to 3 March. A length of 0
  // means for life, and without a start there is no end to print.
  expect(ends).toEqual(["15.6.2021", "3.3.2021", "doživotne", ""]);
});

it("names the proceeding for which the assessment is made", async () => {
  const finding = section("t-posudzovaci-nalez", { nalez_b: "Hybnosť" });
  const zfp = section("zfp", { height: "176", weight: "80", sys: "135", diast: "" });
  // Collects the phrases from all sheets in the order of printing, so the expected lists also fix
  // which of them comes first.
  const titles = async (src: string, options: object) =>
    (await sheetsOf(src, [finding, zfp], options))
      .join(" ")
      .match(/sociálnu službu|parkovacieho preukazu|§ 49|§ 61 /g);
  expect(await titles("posudzovaci-nalez", { type: "social" })).toEqual(["sociálnu službu", "§ 49", "§ 61 "]);
  // Without a type the assessment is for the parking permit.
  expect(await titles("posudzovaci-nalez", {})).toEqual(["parkovacieho preukazu", "§ 61 ", "§ 61 "]);
  const shorter = await sheetsOf("posudzovaci-nalez-kratsi", [finding, zfp]);
  // The lower pressure is empty, so the upper one is not printed either, although it was entered.
  expect(shorter[0]).toMatch(/Výška: 176cm Hmotnosť: 80kg BMI: \(body mass index\) TK: \(krvný tlak\)/);
  expect(shorter[1]).toContain("Hybnosť");
  expect(shorter[1]).not.toContain("II. B*");
});

it("prints a history of ten thousand characters whole, over as many sheets as it needs", async () => {
  // 720 times 14 characters and the 6 of the last word make 10,086. The last word shows whether
  // the end was cut off.
  const long = `${"dlhá anamnéza ".repeat(720)}koniec`;
  const forms = [
    ["hypertenzia", "t-hypertenzia", "oa"],
    ["sp-prehliadky", "t-sp-prehliadky", "anamneza"],
    ["posudzovaci-nalez", "t-posudzovaci-nalez", "anamneza_osobna"],
  ] as const;
  for (const [src, code, field] of forms) {
    const page = await openReport(context, {
      src,
      data: { u: {}, p: patient(), s: hr(section(code, { [field]: long })) },
    });
    // Counts the fields whose text is taller than their box, so that a part of it would not be
    // seen on paper. One pixel is allowed for rounding.
    const hidden = await page.evaluate(
      () =>
        [...document.querySelectorAll(".written")].filter((text) => text.scrollHeight > text.clientHeight + 1)
          .length,
    );
    // The text has to occur in one piece, and no field may hide a part of it. The name of the form
    // goes along as the message, since the loop would not tell which one failed.
    expect([await page.innerText("body").then((text) => text.includes(long)), hidden], src).toEqual([
      true,
      0,
    ]);
    await page.close();
  }
});

it.each([
  [{}, ["nie"]],
  [
    { starostlivost: "ustavna", naliehavost_2: 1, sprievodca: 1, mobilny: 1 },
    ["ústavná", "2", "áno", "mobilní pomocou barlí"],
  ],
  [
    { starostlivost: "detska", naliehavost_1: 1, chodiacy: 1, na_voziku: 1 },
    ["detská", "1", "nie", "chodiaci", "na vozíku"],
  ],
])("ticks the boxes of the spa proposal: %o", async (choices, expected) => {
  // Turns the plain choices into stored pairs. Their text is empty, so the ticks have to come from
  // the values.
  const fields = Object.entries(choices).map(([name, id]) => [name, ["", { propValue: id }]] as const);
  const s = hr(section("t-kupelna-starostlivost", Object.fromEntries(fields)));
  const page = await openReport(context, {
    src: "kupelna-starostlivost",
    data: { u: {}, p: patient(), s },
  });
  // The paper is a drawing, in which nothing ties a tick to its word. The link is found by
  // position: the small rectangle around the middle of the tick, then the text just to the right
  // of it. Rectangles of 20 pixels or more are no boxes to tick.
  const words = await page.evaluate(() => {
    const boxOf = (element: Element) => element.getBoundingClientRect();
    const boxes = [...document.querySelectorAll(".paper rect")].map(boxOf).filter(({ width }) => width < 20);
    const labels = [...document.querySelectorAll(".paper text")];
    return [...document.querySelectorAll(".tick")].map((tick) => {
      const { left, right, top, bottom } = boxOf(tick);
      const [x, y] = [(left + right) / 2, (top + bottom) / 2];
      const box = boxes.find((one) => x > one.left && x < one.right && y > one.top && y < one.bottom);
      // With a box that ends at 100, a text that begins at 104 belongs to it and one at 112 does
      // not. Their tops may differ by less than 5 pixels.
      const isBeside = (label: DOMRect) =>
        box && label.left > box.right && label.left < box.right + 10 && Math.abs(label.top - box.top) < 5;
      return labels.find((label) => isBeside(boxOf(label)))?.textContent ?? "no box";
    });
  });
  await page.close();
  expect(words).toEqual(expected);
});

/** Words of the paper that a line runs through, from their beginning to their end. */
async function struckWords(src: string, sections: SectionDraft[]): Promise<string[]> {
  const s = { ...hr(...sections), time: "2026-03-05T08:05:00Z" };
  const page = await openReport(context, { src, data: { u: {}, p: patient(), s } });
  const words = await page.evaluate(() => {
    const labels = [...document.querySelectorAll(".paper text")].map((text) => ({
      text: text.textContent ?? "",
      box: text.getBoundingClientRect(),
    }));
    return [...document.querySelectorAll(".strike")].map((strike) => {
      const line = strike.getBoundingClientRect();
      // The line has to run through the lower middle of the word and end where the word does. For
      // a word 20 high at 100 that is between 108 and 117, with each end less than 4 pixels off. A
      // line that fits no word gives "no word".
      const isThrough = ({ box }: (typeof labels)[number]) =>
        line.top > box.top + 0.4 * box.height &&
        line.bottom < box.bottom - 0.15 * box.height &&
        Math.abs(line.left - box.left) < 4 &&
        Math.abs(line.right - box.right) < 4;
      return labels.find(isThrough)?.text ?? "no word";
    });
  });
  await page.close();
  return words;
}

it("strikes out what the doctor did not find on the body", async () => {
  const struck = (fields: { [field: string]: readonly [string, { propValue: number | string }] }) =>
    struckWords("umrtna-sprava", [section("u-umrtie", fields), section("b-rd")]);
  // Struck when nothing is answered: the paper then says no to these six, so the words that affirm
  // them are crossed out.
  const absent = ["prítomná", "áno", "prítomné", "prítomná", "prítomné", "prítomné"];
  expect(await struck({})).toEqual(absent);
  expect(await struck({ policia: stored("2"), odoslane_pitva: stored(0) })).toEqual(absent);
  // Marks that are present have "neprítomné" struck instead, and of their possible looks the two
  // that were not chosen. The first two words are the same as before and are left out.
  expect(
    (await struck({ posmrtne_skvrny: stored("1"), posmrtne_skvrny_vzhlad: stored("2") })).slice(2),
  ).toEqual(["neprítomné", "prítomná", "prítomné", "prítomné", "ostrovčekovité", "difúzne splývajú"]);
  // Sixteen signs, of which one has two lines.
  expect(await struck({ hnilobne_zmeny: stored(1) })).toHaveLength(6 + 17);
  // The sign on the head has one line, so finding it takes the 17 lines down to 16, and the word
  // itself stays readable.
  const decayed = await struck({ hnilobne_zmeny: stored(1), hnilobne_zmeny_hlava: stored(1) });
  expect(decayed).toHaveLength(6 + 16);
  expect(decayed).not.toContain("no word");
  expect(decayed).not.toContain("hlava");
});

it("names the findings without an answer before the report of a death is printed", async () => {
  // The listener is set before the page opens, as the dialog may come while it loads. It has to be
  // dismissed, because an open dialog holds up the page.
  const told = new Promise<string>((resolve) => {
    context.once("dialog", async (dialog) => {
      resolve(dialog.message());
      await dialog.dismiss();
    });
  });
  // The value 0 is an answer too. The message has to name just the three findings that are not
  // given here.
  const answered = { policia: stored(2), odoslane_pitva: stored(0), posmrtne_skvrny: stored(1) };
  const s = hr(section("u-umrtie", answered), section("b-rd"));
  const page = await openReport(context, { src: "umrtna-sprava", data: { u: {}, p: patient(), s } });
  expect(await told).toBe(
    "Nálezy bez odpovede: Posmrtná stuhnutosť, Hnilobné zmeny, Známky zranenia. " +
      "Tlačivo na ne odpovedá „nie“. Ak to neplatí, doplňte ich v dekurze.",
  );
  await page.close();
});

it("strikes out on the certificate what is not permitted, and the other causes", async () => {
  const struck = (fields: { [field: string]: readonly [string, { propValue: number | string }] }) =>
    struckWords("umrtny-list", [section("u-umrtie", fields), section("b-rd")]);
  // Unlike the report above, the certificate has nothing struck as long as nothing is answered.
  expect(await struck({})).toEqual([]);
  // Cremation is permitted and transport is not, so the opposite word is struck for each.
  expect(await struck({ spopolnenie: stored(1), prevoz: stored(0) })).toEqual(["nepovoľuje", "povoľuje"]);
  expect(await struck({ pricina_III: stored("2") })).toEqual(["pracovný úraz", "vraždu", "samovraždu"]);
  // The fourth cause leaves "samovraždu". The accident takes two lines, as its two words are
  // separate texts on the paper.
  expect(await struck({ pricina_III: stored(4) })).toEqual(["pracovný úraz", "náhodný", "úraz", "vraždu"]);
});

it("asks for the further data of the deceased before it prints a paper on his death", async () => {
  // Without the second section both papers consist of this one request, and no form is printed.
  for (const src of ["umrtny-list", "umrtna-sprava"])
    expect(await sheetsOf(src, [section("u-umrtie")])).toEqual([
      "V dekurze chýba sekcia Rozširené demografické údaje(b-rd). Prosím vložte sekciu a vyplnte potrebné údaje.",
    ]);
});
