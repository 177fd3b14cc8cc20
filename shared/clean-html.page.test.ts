/*
 * Puts cleaned markup into a live page and checks that it neither runs a script nor makes a
 * request. One route handler answers the page's requests and notes their addresses, while scripts
 * in the samples set a marker on the window. The cleaned samples go in first and must leave both
 * untouched; a raw one follows and proves that both signals work. That order is needed, as the
 * marker is never reset.
 */
import { expect, it } from "vitest";
import { openBrowser } from "../test/browser.ts";
import { cleanHtml } from "./clean-html.ts";

const RUN = "window.ran=1";
/** Markup that a browser reads otherwise than it looks. */
const ATTACKS = [
  `<img src=x onerror=${RUN}>`,
  `<img/src=x/onerror=${RUN}//`,
  `<svg><style><img src=x onerror=${RUN}></style></svg>`,
  `<math><mtext><table><mglyph><style><!--</style><img title="--&gt;&lt;img src=x onerror=${RUN}&gt;">`,
  `<noscript><p title="</noscript><img src=x onerror=${RUN}>">`,
  `<textarea></textarea><img src=x onerror=${RUN}>`,
  `<title><a title="</title><img src=x onerror=${RUN}>">`,
  `<xmp><a title="</xmp><img src=x onerror=${RUN}>"></xmp>`,
  `<b title="&quot;><img src=x onerror=${RUN}>">x</b>`,
  `<!--><img src=x onerror=${RUN}>-->`,
  `<template><img src=x onerror=${RUN}></template>`,
  `<details open ontoggle=${RUN}>x</details>`,
  `<iframe srcdoc="<script>parent.ran=1</script>"></iframe>`,
  `&lt;img src=x onerror=${RUN}&gt;<b>x</b>`,
  '<div style="background:URL(/loaded)">x</div><table background="/loaded"><td>x</td></table>',
  '<div style="background:url&#40;/loaded)">x</div><img srcset="/loaded 1x"><video poster="/loaded"></video>',
  '<link rel=stylesheet href="/loaded"><style>@import "/loaded"</style><meta http-equiv=refresh content="0;/loaded">',
];

it("lets nothing run or load in a page", async () => {
  const browser = await openBrowser();
  try {
    const page = await browser.newPage();
    const loaded: string[] = [];
    await page.route("**", (route) => {
      loaded.push(route.request().url());
      return route.fulfill({ contentType: "text/html", body: "<!doctype html><body>" });
    });
    await page.goto("http://127.0.0.1/");
    const insert = (all: string[]) =>
      page.evaluate(async (markup) => {
        for (const html of markup) document.body.appendChild(document.createElement("div")).innerHTML = html;
        // Error and toggle events fire after the insertion, so the marker is read only after a
        // pause.
        await new Promise((resolve) => setTimeout(resolve, 200));
        return "ran" in window;
      }, all);
    // Drops the request for the page itself.
    loaded.length = 0;
    expect(await insert(ATTACKS.map(cleanHtml))).toBe(false);
    expect(loaded).toEqual([]);
    // The same markup does both when nobody cleans it.
    expect(await insert(ATTACKS.slice(0, 1))).toBe(true);
    // The raw picture asks once for x, gets HTML, fails to decode and so fires onerror.
    expect(loaded).toHaveLength(1);
  } finally {
    await browser.close();
  }
});
