import { cleanHtml } from "../clean-html.ts";
import { startOfDay } from "../date-math.ts";
import { asText, sameText } from "../scalar.ts";
import { toDate } from "../time-helper.ts";
import type { Scalar } from "../types/record.ts";
import { codeOf, dateOf, sectionsOf } from "./records.ts";
import type { SummaryTransform } from "./types.ts";

/** "[I10] Hypertenzia" without its code. */
const withoutCode = (text: string): string => text.replace(/\[.*\]/s, "").trim();

/** A pregnancy, for one, is valid up to a day, and still on that day. */
const hasPassed = (lastDay: Scalar | undefined): boolean =>
  Boolean(lastDay) && startOfDay(new Date()) > toDate(asText(lastDay));

/** Permanent diagnoses; each keeps the notes of all records that name it. */
export const td: SummaryTransform = {
  cb(summary, hr, hrId) {
    for (const section of sectionsOf(hr, "td")) {
      const id = codeOf(section.data);
      if (!id || hasPassed(section.getPropertyValueFromField("to"))) continue;
      summary.td ??= [];
      let entry = summary.td.find((known) => sameText(known.id, id));
      if (!entry) {
        const title = cleanHtml(withoutCode(section.print("id")));
        entry = { id, title, dispenzarizacia: undefined, poznamky: [] };
        summary.td.push(entry);
      }
      entry.dispenzarizacia = section.getPropertyValueFromField("dispenzarizacia");
      const data = { hrId, sectionId: section.data.id };
      entry.poznamky.push({ text: section.print("text"), d: dateOf(section, "from", hr), data });
    }
    for (const section of sectionsOf(hr, "xtd")) {
      const entry = summary.td?.find(({ id }) => sameText(id, codeOf(section.data)));
      if (!entry) continue;
      // Of the only one, the note may as well say why it ends.
      const ended =
        entry.poznamky.length === 1
          ? 0
          : entry.poznamky.findIndex(({ text }) => asText(text) === section.print("text"));
      if (ended >= 0) entry.poznamky.splice(ended, 1);
      if (entry.poznamky.length === 0) summary.td = summary.td?.filter((other) => other !== entry);
    }
    return summary;
  },
  final(summary) {
    // Cleaned only now: the notes are ended by their text as it is stored.
    for (const note of summary.td?.flatMap(({ poznamky }) => poznamky) ?? []) {
      note.text = cleanHtml(asText(note.text));
    }
    return summary;
  },
};
