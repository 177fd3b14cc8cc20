/** Record content as text that is written into a record, in a page. */
import { removeUnseen } from "../../../lib/qzeditors/caret.ts";
import { JSONToDekurz } from "../../../lib/qzeditors/data/index.ts";
import { getOlvaSections } from "../../../lib/qzeditors/olva-setup/index.ts";
import { setUpDekurzToText } from "../../../shared/dekurz-to-text.ts";

setUpDekurzToText({
  JSONToDekurz: (content) => JSONToDekurz(content, getOlvaSections(), "view"),
  parseHtml: (html) => {
    const { body } = new DOMParser().parseFromString(html, "text/html");
    removeUnseen(body);
    // Each section is a line of its own: a pressure and the "5 dní" behind it would run together.
    for (const section of body.querySelectorAll("section")) {
      const last = [...section.querySelectorAll("div")].findLast(({ textContent }) => textContent?.trim());
      if (last && last.lastChild?.nodeName !== "BR") last.append(document.createElement("br"));
    }
    return body;
  },
});

export { dekurzToLines as dekurzToText } from "../../../shared/dekurz-to-text.ts";
