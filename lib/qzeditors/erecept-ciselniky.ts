/**
 * The national e-prescription code lists for the dosage of a drug, the units that go with each drug form, and
 * the dosage defaults of a drug. The codes go out to the insurers as they stand here.
 */
import type { StoredField } from "../../shared/types/record.ts";

export interface CodeListRow {
  /**
   * Empty for the row that stands for "nothing chosen".
   */
  readonly id: string;
  readonly label: string;
}

export interface ScheduleTypeRow extends CodeListRow {
  /** With Alt it chooses the type; the letter occurs in the label. */
  readonly hotkey: string;
}

const NOTHING_CHOSEN = "vyberte hodnotu zo zoznamu";
/** Puts the empty choice first when the units are sorted by label. */
const MIN_CHAR = " ";

/**
 * The empty choice is a real row with the id "", so a search for "" in such a list succeeds. The
 * lookups further down have to reckon with that.
 */
function codeList(emptyLabel: string, rows: [id: string, label: string][]): readonly CodeListRow[] {
  return [{ id: "", label: emptyLabel }, ...rows.map(([id, label]) => ({ id, label }))];
}

/**
 * Written out without codeList, so this list has no empty choice.
 */
export const csTypDavkovania: readonly ScheduleTypeRow[] = [
  { id: "PEV", label: "pevne stanovené dávkovanie", hotkey: "s" },
  { id: "VAR", label: "variabilné dávkovanie", hotkey: "v" },
  { id: "AMM", label: "ad manus medici", hotkey: "m" },
  { id: "DOP", label: "podľa odporúčania", hotkey: "o" },
  { id: "ROZ", label: "podľa rozpisu", hotkey: "r" },
  { id: "RAD", label: "dľa rady", hotkey: "d" },
];

export const csPeriodaDavkovania = codeList(NOTHING_CHOSEN, [
  ["D", "denne"],
  ["D2", "denne /so, ne ex/"],
  ["OB", "obdeň"],
  ["3D", "každé 3 dni"],
  ["1T", "1x tyzdenne"],
  ["2T", "2x tyzdenne"],
  ["3T", "3x tyzdenne"],
  ["M", "mesacne"],
  ["J", "jednorazovo"],
  ["P", "podľa potreby"],
]);

/**
 * "IE" is the one route here that the conversion from the drug list never yields.
 */
export const csSposobPodania = codeList(NOTHING_CHOSEN, [
  ["PO", "perorálne"],
  ["LO", "lokálne"],
  ["RE", "rektálne"],
  ["VA", "vaginálne"],
  ["SC", "subkutánne (s.c.)"],
  ["IV", "intravenózne (i.v.)"],
  ["IM", "intramuskulárne (i.m.)"],
  ["SL", "sublingválne (pod jazyk)"],
  ["IN", "inhalačne"],
  ["TD", "transdermálne"],
  ["IE", "iná cesta podania"],
]);

export const csJednotkaDavkovania = codeList(MIN_CHAR + NOTHING_CHOSEN, [
  ["AMP", "ampula(e)"],
  ["APL", "aplikácia(e)/dávka(y)"],
  ["CAP", "čapík(y)"],
  ["DIE", "dielik(y)"],
  ["DRG", "dražé"],
  ["GLOB", "globulka(e)"],
  ["INF", "infúzia(e)"],
  ["INH", "inhalácia"],
  ["INJE", "injekcia(e)"],
  ["JED", "jednotka(y)"],
  ["KAP", "kapsula(e)"],
  ["KAV", "lyžička(y) kávová(é)"],
  ["KVA", "kvapka(y)"],
  ["LYZ", "lyžica(e) polievková(é)"],
  ["MG", "miligram(y)"],
  ["ML", "mililiter(tre)"],
  ["NAP", "náplasť(e)"],
  ["OBV", "obväz(y)"],
  ["ODM", "odmerka(y)"],
  ["STR", "strek(y)"],
  ["TAB", "tableta(y)"],
  ["VDY", "strek(y)/vdych(y)"],
  ["VRE", "vrecko(á)"],
]);

/**
 * Labels are not unique: "GTE", "GTO" and "GTT" all read "kvapky". A code can be turned into its
 * label, but not back.
 */
export const csZakladnaLiekovaForma = codeList(NOTHING_CHOSEN, [
  ["ADD", "additívum"],
  ["AER", "aerodisperzia"],
  ["CIF", "koncentrát"],
  ["CON", "koncentrát"],
  ["CPS", "kapsula"],
  ["CRM", "krém"],
  ["EMP", "náplasť"],
  ["EMU", "emulzia"],
  ["FLM", "orodispergovateľný film"],
  ["GEL", "gél"],
  ["GLO", "globula"],
  ["GRA", "granulát"],
  ["GRO", "granulát"],
  ["GRU", "granulát"],
  ["GTE", "kvapky"],
  ["GTO", "kvapky"],
  ["GTT", "kvapky"],
  ["IMP", "implantát"],
  ["INJ", "injekcia"],
  ["INT", "instilácia"],
  ["KIT", "súprava"],
  ["LIF", "rozpúštadlo"],
  ["LIG", "obväz"],
  ["LIQ", "kvapalina"],
  ["LOT", "loción"],
  ["LUM", "lak"],
  ["LYO", "lyofilizát"],
  ["PLC", "prášok"],
  ["PLO", "prášok"],
  ["PLQ", "prášok"],
  ["PLU", "prášok"],
  ["PLV", "prášok"],
  ["PST", "pasta"],
  ["SHP", "šampón"],
  ["SIR", "sirup"],
  ["SOL", "roztok"],
  ["SPM", "pena"],
  ["SUP", "čapík"],
  ["SUS", "suspenzia"],
  ["TBL", "tablety"],
  ["TCT", "tinktúra"],
  ["UNG", "masť"],
  ["VAP", "vodná para na inhaláciu"],
]);

/** Routes as the drug list writes them. */
const conversionSposobPodania = new Map([
  ["ora", "PO"],
  ["loc", "LO"],
  ["rec", "RE"],
  ["vag", "VA"],
  ["isl", "SC"],
  ["iii", "IV"],
  ["imu", "IM"],
  ["slu", "SL"],
  ["inh", "IN"],
  ["tdu", "TD"],
]);

/**
 * One row for each pair of a form and a unit that goes with it. An empty unit code is the empty
 * choice.
 */
export interface FormUnitRow {
  readonly kodZakladnaLiekovaForma: string;
  readonly kodJednotkaDavkovania: string;
  /** The unit preselected for the form. */
  readonly default: boolean;
}

/**
 * The units are split at spaces, so the empty choice needs a visible sign in the texts below; it
 * becomes "" when the rows are built.
 */
const EMPTY_UNIT = "-";
const LIQUID = "AMP APL INF INJE JED KAV KVA ML - ODM LYZ STR VRE";
const GRANULES = "AMP APL INF INJE JED KAV KVA MG ML - ODM LYZ STR VRE";
const DROPS = "AMP APL INF INJE JED KAV KVA ML - ODM LYZ STR";
/**
 * Compared with LIQUID it adds INH, KAP, MG and VDY and lacks STR.
 */
const POWDER = "AMP APL INF INH INJE JED KAP KAV KVA MG ML - ODM LYZ VDY VRE";

/** Form, its units ("-" is the empty choice) and the preselected one. */
const FORM_UNITS: [form: string, units: string, preselected: string | null][] = [
  ["ADD", "AMP APL JED KAV KVA ML - ODM LYZ STR VRE", "-"],
  ["AER", "APL INH - VDY", "VDY"],
  ["CIF", LIQUID, "-"],
  ["CON", LIQUID, "-"],
  ["CPS", "KAP -", "KAP"],
  ["CRM", "APL DIE ML -", "APL"],
  ["EMP", "APL NAP -", "NAP"],
  ["EMU", "APL DIE ML -", "APL"],
  ["FLM", "APL -", "APL"],
  ["GEL", "APL DIE ML -", "APL"],
  ["GLO", "GLOB -", "GLOB"],
  ["GRA", GRANULES, "-"],
  ["GRO", GRANULES, "-"],
  ["GRU", GRANULES, "-"],
  ["GTE", DROPS, "KVA"],
  ["GTO", DROPS, "KVA"],
  ["GTT", DROPS, "KVA"],
  ["IMP", "APL INJE -", "-"],
  ["INJ", "AMP APL INF INJE JED ML -", "-"],
  ["INT", LIQUID, "-"],
  ["KIT", "APL -", "APL"],
  ["LIF", LIQUID, "-"],
  ["LIG", "APL - OBV", "OBV"],
  ["LIQ", LIQUID, "-"],
  ["LOT", LIQUID, "-"],
  ["LUM", "APL -", "APL"],
  ["LYO", "AMP APL DRG INF INJE JED KAP KAV KVA ML - ODM LYZ STR TAB VRE", "-"],
  ["PLC", POWDER, "-"],
  ["PLO", POWDER, "-"],
  ["PLQ", POWDER, "-"],
  ["PLU", POWDER, "-"],
  ["PLV", POWDER, null],
  ["PST", "APL DIE ML -", "APL"],
  ["SHP", "AMP APL JED ML - ODM", "-"],
  ["SIR", "APL JED KAV KVA ML - ODM LYZ", "-"],
  ["SOL", LIQUID, "-"],
  ["SPM", "APL JED KAV KVA ML - ODM LYZ STR VRE", "-"],
  ["SUP", "CAP -", "CAP"],
  ["SUS", "AMP APL INF INH INJE JED KAV KVA ML - ODM LYZ STR VDY VRE", "-"],
  ["TBL", "DRG - TAB", "TAB"],
  ["TCT", LIQUID, "-"],
  ["UNG", "APL DIE ML -", "APL"],
  ["VAP", "APL INH - VDY", "-"],
];

/**
 * "TBL" with "DRG - TAB" gives three rows: DRG, the empty unit and TAB, of which only TAB is the
 * default. The preselected unit is compared before "-" is turned into "", so "-" can mark the
 * empty unit as default. It must also occur among the form's units, or no row is marked; null
 * marks none on purpose of the table, as for "PLV".
 */
export const csLiekoveFormyJednotkyDavkVazba: readonly FormUnitRow[] = FORM_UNITS.flatMap(
  ([form, units, preselected]) =>
    units.split(" ").map((unit) => ({
      kodZakladnaLiekovaForma: form,
      kodJednotkaDavkovania: unit === EMPTY_UNIT ? "" : unit,
      default: unit === preselected,
    })),
);

/** The label of a code: null without a code, an empty text for a code that the list lacks. */
function labelOf(list: readonly CodeListRow[], code: string | null | undefined): string | null {
  // Must come before the search: the code "" would otherwise find the empty choice and return its
  // prompt as if it were a label.
  if (!code) return null;
  // The comparison is exact, upper and lower case included.
  return list.find((row) => row.id === code)?.label ?? "";
}

export function getSposobPodaniaLabel(code: string | null | undefined): string | null {
  return labelOf(csSposobPodania, code);
}

export function getPeriodicitaLabel(code: string | null | undefined): string | null {
  return labelOf(csPeriodaDavkovania, code);
}

export function getJednotkaLabel(code: string | null | undefined): string | null {
  return labelOf(csJednotkaDavkovania, code);
}

export function getFormaLabel(code: string | null | undefined): string | null {
  return labelOf(csZakladnaLiekovaForma, code);
}

/** The route of the first piece of the drug list's text that names one. */
export function jruz2eReceptSposobPodania(text: unknown): string {
  // Null and undefined become an empty text, which splits into one empty piece and finds no route.
  const pieces = String(text ?? "")
    .split(" ")
    .map((piece) => piece.trim());
  // The case is kept, as the keys of the map are lower-case: "xyz inh" leads to "IN", but "ORA" to
  // nothing.
  const known = pieces.find((piece) => conversionSposobPodania.has(piece));
  return conversionSposobPodania.get(known ?? "") ?? "";
}

/** The form of the first piece of the drug list's text that is one; an empty piece is the empty choice. */
export function jruz2eReceptFormaLieky(text: unknown): string {
  // Upper case here, because the pieces are compared with the codes of the list itself and not
  // with a conversion table.
  const pieces = String(text ?? "")
    .split(" ")
    .map((piece) => piece.trim().toUpperCase());
  // The order of the pieces decides, not that of the list: "xyz tbl" is tried as "XYZ", then as
  // "TBL". Text without a known form ends as "", the same as the empty choice.
  return pieces.find((piece) => csZakladnaLiekovaForma.some((row) => row.id === piece)) ?? "";
}

/**
 * A code with its label. For route and form, `t` is null when the code is empty; for the unit it
 * is then an empty text.
 */
export interface DefaultCode {
  code: string;
  t: string | null;
}

export interface DrugDefaults {
  /**
   * This and the other unknown values are copied from the drug's props without a check, and are
   * undefined when the props lack them.
   */
  kod: unknown;
  nazov: string | undefined;
  atc: unknown;
  ul: unknown;
  sposobPodania: DefaultCode;
  forma: DefaultCode;
  period: DefaultCode;
  /** Absent when the drug's form is unknown or has no preselected unit. */
  unit?: DefaultCode;
}

/** `drug` is the value of a prescription's drug field, as stored. */
export function liekToERecept(drug: Partial<StoredField>): DrugDefaults {
  // A drug without props still gets a full set of defaults: empty route and form, and the daily
  // period.
  const props = drug.props ?? {};
  const form = jruz2eReceptFormaLieky(props["idF"]);
  const way = jruz2eReceptSposobPodania(props["idSp"]);
  // The empty form has no rows and "PLV" has no default one, so both find nothing here.
  const unitRow = csLiekoveFormyJednotkyDavkVazba.find(
    (row) => row.kodZakladnaLiekovaForma === form && row.default,
  );
  const defaults: DrugDefaults = {
    kod: props["id"],
    nazov: drug.value,
    atc: props["idAtc"],
    ul: props["idUl"],
    sposobPodania: { code: way, t: getSposobPodaniaLabel(way) },
    forma: { code: form, t: getFormaLabel(form) },
    period: { code: "D", t: "denne" },
  };
  // A preselected empty unit is still a row: "ADD" gets a unit with an empty code, while "PLV"
  // gets no `unit` property.
  if (unitRow) {
    const code = unitRow.kodJednotkaDavkovania;
    // The label of an empty code is null, which becomes an empty text here. For "TBL" the result
    // is "TAB" with "tableta(y)".
    defaults.unit = { code, t: getJednotkaLabel(code) ?? "" };
  }
  return defaults;
}
