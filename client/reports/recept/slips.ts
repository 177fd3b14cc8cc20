/** Which prescription goes on which blank, and when the printer needs other paper. */
import { LatinNumbers } from "../../../shared/latin.ts";
import type { FormOptions } from "../../../shared/types/print.ts";
import { html, type Markup } from "../runtime/html.ts";
import { isOn, problem, separator } from "../runtime/index.ts";
import { nameOf, quantityLine, recommendationOf } from "../runtime/prescription.ts";
import type { RecordReader, SectionReader } from "../runtime/record.ts";

/**
 * One prescription, read completely before blanks are shared out, so that pairing and drawing need
 * not go back to the record. An empty diagnosis or a missing code stays in here; `slipsOf` reports
 * it, and the blank is still made.
 */
export interface Item {
  lines: readonly (string | Markup)[];
  diagnosis: string;
  code: string;
  /**
   * False for compounded drugs and for those prescribed by their substance, so their empty code
   * raises no problem.
   */
  needsCode: boolean;
  barcode: string;
  /** What the insurer answered. */
  note: string;
  /** Whoever recommended it, with the date. */
  recommendation: readonly string[];
  /** Only a blank with a blue stripe will do. */
  isControlled: boolean;
  /**
   * Set by the kind of section or by the reason of payment of a single drug.
   */
  isPaidByPatient: boolean;
  /** Shares its blank with no other. */
  isAlone: boolean;
  /** Only items of one group share a blank. */
  group: string;
}

export interface Slip {
  side: "front" | "back";
  items: Blank;
}
/**
 * The first item is there in every blank, so `blank[0]` needs no check; the second may be
 * undefined.
 */
type Blank = readonly [Item, Item?];

/** J06.9 as its boxes hold it. */
const boxedDiagnosis = (rec: RecordReader, section: SectionReader): string =>
  rec.before("vd", section, "").id("id").replace(".", "").slice(0, 5);

const dosage = (section: SectionReader<"r"> | SectionReader<"r-ml">): Markup =>
  html`D.S. ${section.markup("schedule")}`;

/**
 * The group "_" puts it among the drugs that nobody recommended, and `isAlone` keeps them off its
 * blank.
 */
function compounded(rec: RecordReader, section: SectionReader<"r-ml">): Item {
  const title = section.text("title");
  return {
    lines: [
      ...(title ? [html`<b>${title}</b>`] : []),
      dosage(section),
      ...section.text("instruction").split("\n"),
    ],
    diagnosis: boxedDiagnosis(rec, section),
    code: "",
    needsCode: false,
    barcode: section.text("barcode"),
    note: section.text("note_zp"),
    recommendation: [],
    isControlled: false,
    isPaidByPatient: false,
    isAlone: true,
    group: "_",
  };
}

/** "tbl 20x10 mg" in Latin words; nothing where a word is missing. */
function inLatin(supplement = ""): string[] {
  // A supplement that is a plain number is not translated. Neither is an empty one, since
  // `Number("")` is 0.
  const words = Number.isNaN(Number(supplement)) && LatinNumbers.doplnokToRomanWords(supplement);
  // A single "???" drops the whole wording, so half a translation is not printed.
  return words && !words.includes("???") ? words.split("\n") : [];
}

function prescribed(
  rec: RecordReader,
  section: SectionReader<"r">,
  doctors: FormOptions["m"],
  isPaid: boolean,
): Item {
  const property = (name: string) => section.section?.getPropertyFromField(name, "id");
  const [name, supplement] = nameOf(section);
  const isFromAtc = section.id("id", "classid") === "atc";
  // The doctor may prescribe by the substance where the law does not ask for it.
  const isGeneric = !isFromAtc && (isOn(property("gp")) || section.choice("atc") === "1");
  // "po jedle|Exp. amp. orig. No." gives the note "po jedle" and the phrase for the quantity line;
  // text without a bar is all note.
  const [note = "", phrase] = section.text("instruction").split("|");
  const date = section.text("recommendedDate");
  // Without a name for the substance the drug's own name stays the title, and the line in brackets
  // is then left out, as it would repeat it.
  const title = (isGeneric && String(property("atcName") ?? "")) || name;
  const isControlled = property("vnl") === "Rb";
  const barcode = section.text("barcode");
  const isPaidInFull = section.choice("reasonPayoff") === "JASAM";
  // The sum in `group` is made before `||`, so "_" stands only where both doctor and date are
  // empty. Barcode, payment in full and the controlled kind each make the drug stand alone, and
  // `front` relies on this when it reads them from the first item.
  return {
    lines: [
      html`<b>${title}</b>`,
      ...(supplement === undefined ? [] : [supplement]),
      quantityLine(section, phrase?.trim() || undefined),
      dosage(section),
      ...(note.trim() ? [note] : []),
      ...(title !== name ? [`(${name.trim()})`] : []),
      ...(isControlled ? inLatin(supplement).map((line) => html`<i>${line}</i>`) : []),
    ],
    diagnosis: boxedDiagnosis(rec, section),
    code: isGeneric || isFromAtc ? section.id("id", "atc") : section.id("id"),
    needsCode: !isGeneric && !isFromAtc,
    barcode,
    note: section.text("note_zp"),
    recommendation: recommendationOf(section, doctors),
    isControlled,
    isPaidByPatient: isPaid || isPaidInFull,
    isAlone: Boolean(barcode) || isPaidInFull || isControlled,
    group: section.text("recommendedBy") + (date && `@${date}`) || "_",
  };
}

/** Two by two, in their order; a single one goes last. */
function pair(items: readonly Item[]): Blank[] {
  // Goes through one group and holds back at most one item. An item that stands alone is passed on
  // at once without disturbing the one that waits, so A, B with a barcode, C become B and then A
  // with C.
  const blanks: Blank[] = [];
  let waiting: Item | undefined;
  for (const item of items) {
    if (item.isAlone) blanks.push([item]);
    else if (waiting) {
      blanks.push([waiting, item]);
      waiting = undefined;
    } else waiting = item;
  }
  return waiting ? [...blanks, [waiting]] : blanks;
}

/** What somebody recommended comes first: his name begins with "[". */
function groupsOf(items: readonly Item[]): Map<string, Blank[]> {
  // Plain sorting compares character codes, in which "[" comes before "_". The group without a
  // recommendation therefore goes after those that begin with a bracket.
  const groups = [...new Set(items.map(({ group }) => group))].sort();
  return new Map(groups.map((group) => [group, pair(items.filter((item) => item.group === group))]));
}

function blanksOf(insured: readonly Item[], paid: readonly Item[]): Blank[] {
  const groups = groupsOf(insured);
  // Paid blanks go behind the insured ones of the same group. Both lists are paired before they
  // meet here, so no blank mixes the two. Setting a key that exists keeps its position in the map,
  // and a group found only among the paid goes to the end.
  for (const [group, blanks] of groupsOf(paid)) groups.set(group, [...(groups.get(group) ?? []), ...blanks]);
  return [...groups.values()].flat();
}

/**
 * Returns everything in the order of printing: problems first, then the usual blanks, then the
 * request for other paper, then the controlled drugs. A problem does not remove its item from the
 * blanks.
 */
export function slipsOf(rec: RecordReader, doctors: FormOptions["m"], isSubstituting: boolean) {
  // A section without a drug was begun and left.
  const named = (code: string) => rec.all(code as "r", "").filter((section) => section.text("id"));
  // Sections are collected by kind, not by their order in the record: all of "r", then "r-o", then
  // the compounded ones. Within a group this decides who shares with whom.
  const insured = [
    ...["r", "r-o"].flatMap(named).map((section) => prescribed(rec, section, doctors, false)),
    ...rec.all("r-ml", "").map((section) => compounded(rec, section)),
  ];
  const paid = named("r-p").map((section) => prescribed(rec, section, doctors, true));
  const items = [...insured, ...paid];

  const sidesOf = (blank: Blank) => {
    const front: Slip = { side: "front", items: blank };
    const back: Slip = { side: "back", items: blank };
    // A back is needed for a recommendation or for the substitute's signature. The question must
    // stand between front and back, or the sheet would not be turned. The first item speaks for
    // both, as they share a group.
    return blank[0].recommendation.length || isSubstituting
      ? [front, separator("Obrátte posledný recept. Vytláčí sa zadná strana."), back]
      : [front];
  };
  const blanks = (isControlled: boolean) => {
    // Controlled drugs are taken apart before pairing, so they come after everything else, even
    // after what patients pay.
    const these = (list: readonly Item[]) => list.filter((item) => item.isControlled === isControlled);
    return blanksOf(these(insured), these(paid));
  };
  const controlled = blanks(true);
  // The paper is changed once, and only if a controlled drug follows. Copies are made before their
  // sides, so each of the three gets its own back right after its front.
  return [
    ...items.flatMap(({ diagnosis }) =>
      diagnosis ? [] : [problem("V recepte chýba vykázaná diagnóza (vd).")],
    ),
    ...items.flatMap(({ needsCode, code }) =>
      needsCode && !code ? [problem("V recepte chýba platný kód lieku.")] : [],
    ),
    ...blanks(false).flatMap(sidesOf),
    ...(controlled.length
      ? [separator("Vložte recepty s modrým pruhom ! Zvyšok receptov sa bude tlačiť na tento typ dokladu.")]
      : []),
    // Such a prescription is written three times.
    ...controlled.flatMap((blank) => [blank, blank, blank].flatMap(sidesOf)),
  ];
}
