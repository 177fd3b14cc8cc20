/** A record with two sections of every kind and something in every field, for tests and to look at. */
import { textToValue } from "../../../shared/html-text.ts";
import type { DekurzJSON, SectionEntry, StoredField } from "../../../shared/types/record.ts";
import { dekurzToJSON, JSONToDekurz, payloadToProps } from "../data/index.ts";
import { readValue } from "../data/names.ts";
import { formatDateTime } from "../date-time.ts";
import {
  type Field,
  FieldDateTime,
  FieldHtml,
  FieldLabel,
  FieldList,
  FieldMedicationSchedule,
  FieldN,
  FieldR,
  FieldSearch,
  isListItem,
} from "../fields/index.ts";
import type { Section } from "../sections/index.ts";
import { getOlvaSections } from "./index.ts";

const DOSAGE = {
  type: "PEV1",
  parts: { morning: "1", noon: "0", evening: "1/2", sleepTime: "0" },
  unit: { id: "TAB", t: "tableta(y)" },
  period: { id: "D", t: "denne" },
  way: { id: "PO", t: "perorálne" },
  text: "po jedle",
  forDays: "10",
};

/** The properties of a field as this side reads them from its element. */
function stored(value: string, props: { [key: string]: unknown } = {}): StoredField {
  // Nested properties are flattened first and then read from text, because an element holds them
  // as text attributes: dpl "1.25" ends as propDpl 1.25. Without this the record would differ from
  // its own copy read back from HTML.
  const flat = payloadToProps({ props });
  return {
    value,
    props: Object.fromEntries(Object.entries(flat).map(([key, text]) => [key, readValue(String(text))])),
  };
}

function fillSearch(field: FieldSearch, turn: number): StoredField {
  const classId = field.acceptResultTypes.find((id) => id !== "zz_section") ?? "pn";
  // The first name is too long for its field and has an "&", to try both shortening and escaping;
  // the second is short.
  const name = turn ? "krátky názov" : "názov položky číselníka, ktorý je dlhší ako pole & nezmestí sa doň";
  const { value, props } = stored(textToValue(`[K0${turn}] ${name}`), {
    atcName: "x",
    dpl: "1.25",
    parts: { a: "7" },
  });
  return { value, props: { id: `0${turn}`, idClassid: classId, ...props } };
}

/**
 * The first kind that matches decides, so a class that extends another has to be tested before it.
 */
function fillField(field: Field, turn: number): StoredField {
  if (field instanceof FieldMedicationSchedule) {
    return stored(FieldMedicationSchedule.dataToString(DOSAGE), DOSAGE);
  }
  if (field instanceof FieldSearch) return fillSearch(field, turn);
  if (field instanceof FieldHtml) return stored("prvý <b>riadok</b> &amp; <i>dôraz</i><br>druhý&nbsp;riadok");
  // The shown text has a decimal comma, the stored value a point.
  if (field instanceof FieldR) return turn ? stored("12,5", { value: "12.50" }) : stored("3", { value: "3" });
  // Gives 0 and 80, so that a zero is seen to survive as a value.
  if (field instanceof FieldN) return stored(String(turn * 80));
  if (field instanceof FieldDateTime) {
    // 29 and 28 February 2024, at half past eight local time; the stored value is the same moment
    // in ISO form.
    const date = new Date(2024, 1, 29 - turn, 8, 30);
    return stored(formatDateTime(date, field.format), { value: date.toISOString() });
  }
  if (field instanceof FieldList) {
    const items = field.values.filter(isListItem).filter(({ id }) => id !== null);
    // A list with one item gives it on both turns. With no items the remainder is NaN, nothing is
    // found, and the field gets plain text below.
    const item = items[turn % items.length];
    if (item) return stored(textToValue(item.label), { value: item.id });
  }
  // Angle brackets, "&" and quotes would break the markup if they were not escaped.
  return stored(textToValue(`text <${field.name}> & "úvodzovky" ${turn}`));
}

export function filledRecord(sections: Section[]): DekurzJSON {
  const content: { [code: string]: SectionEntry[] } = {};
  const errors: { [id: string]: string[] } = {};
  for (const [position, section] of sections.entries()) {
    const fields = section.fields.filter((field) => !(field instanceof FieldLabel));
    content[section.code] = [0, 1].map((turn) => {
      // Ids run on over all kinds: the section at position 3 gets 7 and 8, with orders 6 and 7.
      const id = 1 + position * 2 + turn;
      const value = Object.fromEntries(fields.map((field) => [field.name, fillField(field, turn)]));
      // One of each kind with an error, one without.
      const faulty = fields[0];
      if (turn && faulty) {
        value[faulty.name]!.props!["error"] = `chyba "${section.code}"`;
        // The error stands in two places that belong together: as a property of the field, and
        // here under the id of its entry.
        errors[id] = [faulty.name];
      }
      const props = { type: section.code, priority: readValue("10"), comment: "komentár & <b>" };
      return {
        id: readValue(String(id)) as number | string,
        order: position * 2 + turn,
        props: {
          ...props,
          ...(section.groupSection && { group: readValue("true") }),
          ...(section.code === "obj" && { objId: `objednanie-${turn}` }),
        } as SectionEntry["props"],
        value,
      };
    });
  }
  return { _: { errors }, ...content } as unknown as DekurzJSON;
}

/** The record before and after it went through its HTML form. */
export function thereAndBack(sections: Section[]): [before: DekurzJSON, after: DekurzJSON] {
  const record = filledRecord(sections);
  // The same list must serve both ways, as a kind missing from it would not be rendered.
  return [record, dekurzToJSON(JSONToDekurz(record, sections))];
}

/** Every section new and filled. */
export function renderAll(): string[] {
  const sections = getOlvaSections();
  // Each section is rendered at once after its reset, before the filled record uses the same
  // shared objects.
  const empty = sections.map((section) => section.reset().setProp("objId", "objednanie").toHtml(1));
  return [...empty, JSONToDekurz(filledRecord(sections), sections)];
}

/**
 * Passed on so that the bundle made from this module offers it to tests in a page.
 */
export { getOlvaSections };
