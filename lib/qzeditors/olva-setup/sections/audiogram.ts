/*
 * Lays out hearing values for the left and right ear as one table. The constructor creates a flat
 * list of fields whose names are composed from side, row and value, and rendering composes the
 * same names again to find them. Both go through `markNames` and `rowNames`, which keeps the two
 * in step.
 */
import { FieldN, FieldSwitchX } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * The position, not the frequency, goes into the field names: 1000 is the fourth entry, so its
 * left values are "l4v1" and "l4v2". Inserting or reordering entries would move existing values to
 * another frequency.
 */
const FREQUENCIES = [125, 250, 500, 1000, 1500, 2000, 3000, 4000, 6000, 8000];
/**
 * "Lu" occurs twice, so the marks are named by position: "l1" and "l3" on the left.
 */
const MEASURED = ["Lu", "b.T.", "Lu", "Kn"];
const SIDES = { l: "ľavá", r: "pravá" };

type Side = keyof typeof SIDES;

const markNames = (side: Side) => MEASURED.map((_label, index) => `${side}${index + 1}`);
const rowNames = (side: Side, row: number) => [`${side}${row}v1`, `${side}${row}v2`];

/**
 * Yields 4 marks and 10 × 2 values, 24 fields for one ear.
 */
function fieldsOf(side: Side) {
  const word = SIDES[side];
  return [
    ...markNames(side).map(
      (name, index) => new FieldSwitchX(name, MEASURED[index], `${word} hodnota ${MEASURED[index]}`),
    ),
    ...FREQUENCIES.flatMap((_frequency, index) =>
      rowNames(side, index + 1).map(
        (name, value) => new FieldN(name, "", `${word} hodnota ${index + 1}/${value + 1}`),
      ),
    ),
  ];
}

const fixed = (content: string | number, tag = "td", span = 1) =>
  `<${tag} contenteditable="false"${span > 1 ? ` colspan="${span}"` : ""}>${content}</${tag}>`;

/** Hearing of both ears, as a table with the frequencies in the middle. */
export class SectionAudiogram extends Section {
  constructor() {
    super("audiogram", "Audiogram", "", [...fieldsOf("l"), ...fieldsOf("r")]);
    this.findings();
  }

  override _toHtmlFields(parts: string[]): void {
    const fields = this.byName();
    // A name without a field leaves its cell empty instead of failing.
    const html = (name: string) => fields[name]?.toHtml() ?? "";
    const cells = (side: Side, row: number) =>
      rowNames(side, row)
        .map((name) => `<td>${html(name)}</td>`)
        .join("");
    const marks = (side: Side) => `<td colspan="2">${markNames(side).map(html).join("")}</td>`;
    const rows = FREQUENCIES.map(
      (frequency, index) => `<tr>${cells("l", index + 1)}${fixed(frequency)}${cells("r", index + 1)}</tr>`,
    );
    parts.push(
      '<table class="lean centered striped">',
      `<thead><tr>${fixed("Ľavá", "th", 2)}${fixed("Hz", "th")}${fixed("Pravá", "th", 2)}</tr></thead>`,
      `<tbody><tr>${marks("l")}${fixed("")}${marks("r")}</tr>${rows.join("")}</tbody></table>`,
    );
  }
}
