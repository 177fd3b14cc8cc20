/*
 * Builds the sections of an accounting document: a text, one head, one other party, and lines that
 * continue with further lines. Choosing a type in the head hands the numbering pattern of that
 * type to the number field, and the same is done again when a new number is wanted. The due date
 * and the total of a line are calculated from other values of their section. These functions find
 * fields by name, so a field renamed in the list has to be renamed in them too.
 */
import { asNumber, sameText } from "../../../shared/scalar.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { SectionData } from "../data/index.ts";
import { addDuration } from "../date-time.ts";
import {
  DAYS,
  Field,
  FieldDate,
  FieldList,
  FieldN,
  FieldR,
  FieldSequenceDynamic,
  type FormattedValue,
  type ListItem,
} from "../fields/index.ts";
import { Section, SectionText } from "../sections/index.ts";
import { identityInfo, sessionModel } from "./app-data.ts";
import { cachedList } from "./cached-list.ts";
import { hasText, propValue, shownNumber } from "./rules.ts";
import { _applyShortcutMap, type ShortcutMap } from "./shortcuts.ts";

/** Numbers invoices in every practice, whatever its definition says. */
const INVOICES = "fa0";
const DAYS_TO_PAY = 10;

const documentTypes = (field: Field): ListItem[] =>
  Object.entries(identityInfo(field).pzs?.sequences ?? {})
    .filter(([id, { accountingDoc }]) => id === INVOICES || accountingDoc)
    .map(([id, { label }]) => ({ id, label }));

/** The document is numbered by the sequence of its type. */
function useSequenceOfType({ props }: FormattedValue, type: FieldList): void {
  const section = type.parent;
  if (!section) return;
  // One section object serves different elements in turn, so it is pointed at the element around
  // the chosen type. If none is found it keeps the one it had.
  if (type.node) section.node = type.editor?.getParentSection(type.node) ?? section.node;
  const number = section.byName<FieldSequenceDynamic>("cs");
  const sequences = Object.entries(identityInfo(type).pzs?.sequences ?? {});
  // Without a match the name is null and the sequence undefined, which leads to the null pattern
  // below.
  const [name, sequence] = sequences.find(([id]) => sameText(id, props?.["value"])) ?? [null];
  const helpers = type.getAppData("editorHelpers")();
  // Null also when there are no helpers or the pattern cannot be parsed. The sequence name is then
  // dropped as well: the number has a name only together with a pattern.
  const pattern: string | null = (sequence && helpers?.sequenceParser(sequence.pattern)?.pattern) ?? null;
  number
    .setPattern(pattern)
    .setSequenceName(pattern === null ? null : name)
    .setPatchable(pattern?.includes("`") ?? false);
}

/**
 * A template has no sequence beside its empty number, and a copied document the pattern of its day. One whose type the
 * practice no longer has keeps its own.
 */
function useSequenceOfToday(number: FieldSequenceDynamic): void {
  const { node, editor, parent: section } = number;
  if (!node || !section) return;
  section.node = editor?.getParentSection(node);
  const type = section.byName<FieldList>("typ");
  const chosen = type.getValue() as FormattedValue | null;
  const known = Object.keys(identityInfo(type).pzs?.sequences ?? {});
  // The type is looked up before the call because useSequenceOfType would give the number a null
  // pattern for an unknown one.
  if (chosen && known.some((id) => sameText(id, chosen.props?.["value"]))) useSequenceOfType(chosen, type);
}

function dueDate(data: SectionData, field: FieldDate): Date {
  const { time } = sessionModel(field);
  // Counted from the time of the record, not from the delivery date: a record of 25 January 2024
  // with "dni" empty is due on 4 February. Without a record time the present moment is the start.
  const days = hasText("dni")(data) ? shownNumber(data, "dni") : DAYS_TO_PAY;
  return addDuration(time ? toDate(time) : new Date(), { days });
}

/**
 * The quantity is taken as shown and the price from its stored value, so 3 pieces at 12.5 make
 * 37.5.
 */
const lineTotal = (data: SectionData) => shownNumber(data, "ks") * asNumber(propValue(data, "cenaj"));

/**
 * The name "ks" occurs twice, as the constant symbol in the head and as the quantity in a line;
 * lineTotal is attached to the line and means the latter.
 */
const sectionList = cachedList(() => [
  new SectionText(),
  new Section("doklad", "Doklad", "", [
    new FieldList("typ", "Typ", "", documentTypes).onSetValue(useSequenceOfType),
    new FieldSequenceDynamic("cs", "číslo").onNewNumber(useSequenceOfToday),
    new Field(
      "vs",
      "VS",
      "variabilný symbol (odvodený z čísla dokladu, ak nie je vyplnený)",
    ).documentNumber(),
    new Field("ks", "KS", "koštantný symbol"),
    new Field("ss", "SS", "špecifický symbol"),
    new Field("ref", "referencia", "čislo objednávky/zmluvy na základe ktorej bol doklad vystavený"),
    new FieldDate(
      "dodanie",
      "dodanie",
      "dátum dodania / zdanitelného plnenia (dátum vytvorenia dokladu, ak prázdne)",
    ).ofOneCase(),
    new FieldN("dni", "dní splatnosti", "počet dní splatnosti").measuredIn(DAYS),
    new FieldDate("splatnost", "splatnosť", "dátum splatnosti")
      .setCalc(["dni"], dueDate)
      .followsTime()
      .ofOneCase(),
  ]).once(),
  new Section("subjekt", "Subjekt", "", [
    new Field("nazov", "názov", "názov odberateľa/dodávateľa"),
    new Field("ico", "IČO"),
    new Field("dic", "DIČ"),
    new Field("icdph", "IČDPH"),
    new Field("ulica", "ulica").onNextLine(),
    new Field("psc", "psc"),
    new Field("mesto", "mesto"),
  ]).once(),
  new Section("riadok", "r.", "", [
    new Field("text").setMinText(30),
    new FieldN("ks", "množstvo").setMinText(5).setDefault(1),
    new Field("mj").setMinText(5).setDefault("ks"),
    new FieldR("cenaj", "jedn. cena").setMinText(10),
    new FieldN("dph", "%").setMinText(5).showIf(() => false),
    new FieldR("spolu", "spolu").setLock().setMinText(10).setCalc(["ks", "cenaj"], lineTotal),
  ]).continueWithSection("riadok"),
]);

/** Invoices and other accounting documents are records too, with sections of their own. */
export function getOlvaSectionsForAccountingDocument(
  shortcutMap?: ShortcutMap | null,
  ignoreCache = false,
): Section[] {
  // Unless the cache is ignored, the shortcuts are set on sections that other callers hold too.
  return _applyShortcutMap(sectionList(ignoreCache), shortcutMap);
}
