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
    return body;
  },
});

export { dekurzToLines as dekurzToText } from "../../../shared/dekurz-to-text.ts";
