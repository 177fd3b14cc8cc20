import { describe, expect, it } from "vitest";
import { escapeHtml, htmlToExactText, htmlToText, textToValue } from "./html-text.ts";

const table =
  '<table class="x"><tbody><tr><td>INR</td><td>2,5</td><td>2,0 - 3,0</td></tr><tr><td>Glukóza</td><td>5,1</td></tr></tbody></table>';

describe("plain text of a stored value", () => {
  it.each([
    ["", ""],
    [null, ""],
    ["<br>", ""],
    ["80&nbsp;", "80 "],
    ["a&amp;lt;b &lt;c&gt;", "a&lt;b <c>"],
    ["prvý<br>druhý<br>", "prvý\ndruhý"],
    ["<b>tučné</b> <span title='a>b'>x</span>", "tučné x"],
    ["<p>a</p><p>b</p>", "a\nb"],
    ["5 < 6 <7", "5 < 6 <7"],
    ["a<style>b{}</style><!-- c -->d", "ad"],
    ["&#8203Text", "\u200bText"],
    [`Krv${table}`, "Krv\nINR 2,5 2,0 - 3,0\nGlukóza 5,1"],
    [`<b>Krv</b>${table}`, "Krv\nINR 2,5 2,0 - 3,0\nGlukóza 5,1"],
    [`${table.replaceAll("><", ">\n  <")}Koniec<br>`, "INR 2,5 2,0 - 3,0\nGlukóza 5,1\nKoniec"],
    [table.replace(/<td>(.*?)<\/td>/g, "<td><p>$1</p></td>"), "INR 2,5 2,0 - 3,0\nGlukóza 5,1"],
  ])("%j", (value, text) => {
    expect(htmlToText(value)).toBe(text);
  });

  it("comes back from its escaped forms sign by sign", () => {
    const text = "a&amp; <b> \"x\" 'y'\u00a0z";
    expect(htmlToExactText(escapeHtml(text))).toBe(text);
    expect(htmlToExactText(textToValue(text))).toBe(text);
    expect(textToValue('"x"')).toBe('"x"');
  });
});
