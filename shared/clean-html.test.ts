/*
 * Checks the cleaner on strings alone, without a browser. The first table holds markup that must
 * come back to the character, and the second pairs input with what is left of it.
 */
import { describe, expect, it } from "vitest";
import { cleanHtml } from "./clean-html.ts";

describe("cleanHtml", () => {
  // Declarations are joined with a semicolon and a blank and get no last semicolon, so the samples
  // are spelled that way.
  it.each([
    [
      "record markup",
      '<section data-x-id="1" data-type="r" class="can-collapse"><div data-name="id" class="FieldSearch" data-prop-a="&quot;1&quot;" style="width: 50ch">a&nbsp;&lt; b</div></section>',
    ],
    ["formatting", '<b>a</b><br><span style="color: rgb(1, 2, 3); font-weight: bold">"x"</span>'],
    ["table", '<table class="t"><tbody><tr><td colspan="2">1</td></tr></tbody></table>'],
    [
      "links and pictures",
      '<a href="https://example.org/a?b=1">x</a><img src="data:image/png;base64,AAAA" alt="y">',
    ],
  ])("keeps %s", (_name, html) => {
    expect(cleanHtml(html)).toBe(html);
    expect(cleanHtml(cleanHtml(html))).toBe(html);
  });

  // A style is cut at each semicolon before its parts are judged: url(data:a;color:red) falls into
  // "background:url(data:a", refused for its second colon, and "color:red)", refused for its
  // bracket. A link must match from its first sign, so the blank before javascript: is enough to
  // lose the href.
  it.each([
    ["a<script>alert(1)</script>b", "ab"],
    ['<img src="x" onerror="alert(1)">', "<img>"],
    ['<img src="https://example.org/pixel.png">', "<img>"],
    ['<b onclick="x()" class="c">t</b>', '<b class="c">t</b>'],
    ['<a href="java\tscript:alert(1)">t</a>', "<a>t</a>"],
    ['<a href=" javascript:alert(1)">t</a>', "<a>t</a>"],
    ['<a href="//example.org">t</a>', "<a>t</a>"],
    ['<i style="width:5ch;background:url(//x/y)">t</i>', '<i style="width:5ch">t</i>'],
    ['<i style="background:u\\72l(//x/y)">t</i>', "<i>t</i>"],
    ["<i style=\"background:image-set('//x/y' 1x);color:red\">t</i>", '<i style="color:red">t</i>'],
    ['<i style="background:url(data:a;color:red)">t</i>', "<i>t</i>"],
    ['<svg><a xlink:href="javascript:x()">k</a></svg>t', "t"],
    ['<iframe src="//x"></iframe><object data="//x"></object><link rel="stylesheet" href="//x">t', "t"],
    ['<form action="//x"><input autofocus onfocus="x()">t</form>', "t"],
    [
      '<div class="FieldFiles" data-ignore-deleted="hx://a/b" data-prop-f0_name="n">t</div>',
      '<div class="FieldFiles" data-prop-f0_name="n">t</div>',
    ],
    ["<b<script>alert(1)</script>", "alert(1)"],
  ])("%s", (html, clean) => {
    expect(cleanHtml(html)).toBe(clean);
  });
});
