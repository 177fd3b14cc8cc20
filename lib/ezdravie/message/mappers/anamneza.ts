import { type Mapper, plainText, sectionsOf } from "../content.ts";
import { ENTRY, element, value } from "../items.ts";

const codes = ["pa", "ra", "oa", "la", "aa", "sa", "ga"] as const;

/** All kinds of history in one text, also when the doctor left them empty. */
export const anamneza: Mapper = (record) => {
  const texts = codes.flatMap((code) =>
    sectionsOf(record, code).map((section) => section.getValueFromField("text")),
  );
  return texts.length > 0 ? [element("Anamnéza", `${ENTRY}/at0.8`, value.text(plainText(...texts)))] : [];
};
