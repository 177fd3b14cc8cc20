/*
 * Opens the fixture form in a browser page and checks the sheets it shows, the dialogs and prints
 * it asks for, and the PDF made of it. One context serves all tests, and its init script puts
 * recorders in place of the window's dialogs. `open` gives back what the page holds and asked,
 * which the tests compare.
 */
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type FieldDraft, hr, patient, type SectionDraft, section } from "../../../test/builders.ts";
import { openPrinter, openReport, toPdf, wordsOf } from "../../../test/report-window.ts";

let context: BrowserContext;
beforeAll(async () => {
  context = await openPrinter();
  await context.addInitScript(() => {
    const asked: string[] = [];
    // `push` returns the new length, so the recorded `confirm` counts as a yes and the printing
    // goes on behind a separator.
    const hear = (name: string) => (text?: string) => asked.push(text ? `${name}: ${text}` : name);
    Object.assign(window, { asked, print: hear("print"), alert: hear("alert"), confirm: hear("confirm") });
    Object.assign(window, { close: hear("close") });
  });
});
afterAll(() => context?.browser()?.close());

const entry = `${import.meta.dirname}/form.fixture.ts`;
/**
 * Without `fields` the instruction is there but empty; `{}` leaves it out, which makes the record
 * incomplete.
 */
const drug = (name: string, fields: { [name: string]: FieldDraft } = { instruction: "" }): SectionDraft =>
  section("r", { id: [name, { id: "12345" }], ...fields });

/** What the page holds, part by part, and what it asked of its user and printer. */
async function open(sections: SectionDraft[], options: object = {}, lastName = "Novák") {
  // The options come last, so they can replace the switch `autoprint`.
  const data = { p: patient({ lastName }), s: hr(...sections), autoprint: "x", ...options };
  const page = await openReport(context, { src: "fixture", autoPrint: false, data }, entry);
  const seen = await page.evaluate(async () => {
    // By now the page prints or complains, when it does so at all.
    await document.fonts.ready;
    // `defineForm` puts off its alert in the same way, by a frame and a timer; read earlier, the
    // list could lack it.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    return {
      body: [...document.body.children].map((child) =>
        child.classList.contains("sheet")
          ? (child.querySelector("p")?.innerHTML ?? "")
          : `(${child.textContent})`,
      ),
      asked: (window as unknown as { asked: string[] }).asked,
    };
  });
  return { page, ...seen };
}

it("prints sheets, separators and copies in their order, with the form's own switch", async () => {
  const sections = [drug("Paralen"), drug("Ibalgin")];
  const { body, asked } = await open(sections, { copiesCount: 2 });
  const set = ["Novák: Paralen", "(Vložte ďalší recept)", "Ibalgin"];
  expect(body).toEqual([...set, ...set]);
  const question = "confirm: Vložte ďalší recept";
  // Nothing parts the two copies: the last sheet of the first goes out with the first sheet of the
  // second, so four sheets take three prints and two questions.
  expect(asked).toEqual(["print", question, "print", question, "print", "close"]);
  expect((await open(sections, { autoprint: "", copiesCount: 0 })).asked).toEqual([]);
});

it("shows what has to be mended once, and leaves the printing to the doctor", async () => {
  // Free text has no code, so the fixture reports the same problem twice; a set keeps one, and
  // that stops the printing although the switch is on.
  const { body, asked } = await open([section("r", { id: "voľný text" })]);
  expect([body, asked]).toEqual([["?"], ["alert: R: neplatný kód lieku"]]);
});

it("does not print by itself what lacks a field, and prints nothing without its section", async () => {
  expect(await open([drug("Paralen", {})])).toMatchObject({ body: ["Novák: Paralen"], asked: [] });
  expect(await open([])).toMatchObject({ body: ["(dekurz neobsahuje žiadny recept)"], asked: [] });
});

it("prints names as they are written, and of a field's markup only what formats it", async () => {
  const stored =
    'a&nbsp;<b style="position:fixed" onclick="alert(1)">5 &lt; 6</b><script>alert(2)</script>' +
    '<img src="x" onerror="alert(3)"><font color="red">r</font><style>p{display:none}</style>';
  const { page, body, asked } = await open([drug(stored)], { autoprint: "" }, "<i>Nagy</i> & syn");
  // The name is escaped as plain text. Of the field, `b` loses its attributes, `font` leaves only
  // its letter, and script, image and style vanish whole.
  expect(body).toEqual(["&lt;i&gt;Nagy&lt;/i&gt; &amp; syn: a&nbsp;<b>5 &lt; 6</b>r"]);
  expect(asked).toEqual([]);
  const { pages, words } = wordsOf(await toPdf(page));
  expect(pages).toHaveLength(1);
  expect(words.map(({ text }) => text).join(" ")).toBe("<i>Nagy</i> & syn: a 5 < 6r");
});

it("parts the cells of a stored table by blanks, and its rows by lines", async () => {
  // Line breaks and paragraphs inside a cell must not part its row, and the empty head must not
  // add a line.
  const cells =
    "<tr><td>INR<br></td><td><p>2,5<br></p></td><td>2,0 - 3,0</td></tr><tr><th>Glukóza</th><td>5,1</td></tr>";
  const { body } = await open([drug(`Krv:<table><thead></thead><tbody>${cells}</tbody></table>Koniec`)]);
  expect(body).toEqual(["Novák: Krv:<br>INR 2,5 2,0 - 3,0<br>Glukóza 5,1<br>Koniec"]);
});
