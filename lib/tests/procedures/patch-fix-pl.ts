/*
 * Looks up the code of each given drug in the drug list, after changing an old code to its new
 * one, and writes the listed item into the section. Drugs that the list lacks or that may not be
 * claimed are reported and left alone. The list's cache is emptied before the first record and in
 * the cleanup.
 */
import { cleanHtml } from "../../../shared/clean-html.ts";
import { asText } from "../../../shared/scalar.ts";
import type { ServerApp } from "../../application.ts";
import type { Procedure } from "../types.ts";

/** Drugs that were given a new code. */
const conversions: { [code: string]: string } = {
  "15463": "84090",
  "24488": "13902",
  "96884": "13902",
  "97682": "13902",
  "97685": "13902",
  "13877": "13902",
  "48091": "62329",
  "3087A": "34400",
};

/** Only these may be given in the surgery and claimed. */
const claimed = ["A", "AS"];

/** Given drugs as the code list has them now. */
export function patchFixPL(app: ServerApp): Procedure {
  const drugs = app.get("qzSources").getSourceCtlBySourceId("liek");
  drugs.cleanupCache();
  return {
    headers: ["result", "hrId", "liek current", "liek fixed"],
    async testProc(record, queue) {
      let isChanged = false;
      for (const section of record.data?.pl ?? []) {
        const field = section.value?.id;
        const code = drugs.getCodeFromSectionIdValue("pl", section);
        // Free text without a code can't be looked up and gives no row.
        if (!code || !field) continue;
        // Own keys alone count, so a code such as "constructor" is not taken for a converted one.
        const isConverted = Object.hasOwn(conversions, code);
        const item = await drugs.getItemByIdCached(isConverted ? asText(conversions[code]) : code);
        const current = cleanHtml(field.value);
        const say = (result: string, fixed = "") => {
          const mark = isConverted ? "#convert" : "#refresh";
          queue.addMessage([result, record._id, current, `${mark} ${cleanHtml(fixed)}`.trim()]);
        };
        if (!item) {
          say("#missing@liekConvertedCode");
        } else if (!claimed.includes(asText(item.payloadSlim.props?.["spUhr"]))) {
          say("#error:spUhr@liekConvertedCode", item.displayName);
        } else {
          // With 15463 stored, item is that of 84090, so the field now carries the new code.
          section.value.id = drugs.overrideFieldSearchProps(field, item, "liek");
          say("update", section.value.id.value);
          isChanged = true;
        }
      }
      if (isChanged) queue.update(record);
    },
    cleanupFunction: () => drugs.cleanupCache(),
  };
}
