/**
 * The words of the dosage language, as ordered tables. The first variant that the text begins with wins,
 * so a longer word must stand before its own beginning.
 */

export type ScheduleTypeWithoutAmounts = "AMM" | "DOP" | "ROZ" | "RAD";

export interface WordRow<Id extends string = string> {
  id: Id;
  /** The label that a match gives. */
  t: string;
  exact: readonly string[];
  /** Written in lower case, matched whatever the case of the text; tried after the exact ones. */
  anyCase: readonly string[];
  /** As it is spoken and abbreviated, without accents; "~" stands for the ending of any case. */
  spoken?: string;
}

function unit(id: string, exact: string[], anyCase: string[], spoken: string): WordRow {
  return { id, t: exact[0] as string, exact, anyCase, spoken };
}

function word<Id extends string>(id: Id, ...exact: string[]): WordRow<Id> {
  return { id, t: exact[0] as string, exact, anyCase: [] };
}

/** A drug form is written by its code or, where a word names it first, by that word. */
function form(id: string, t: string, ...words: string[]): WordRow {
  return { id, t, exact: [id, ...words], anyCase: [] };
}

export const SCHEDULE_TYPES: readonly WordRow<ScheduleTypeWithoutAmounts>[] = [
  word("AMM", "Ad Manus Medici", "amm", "a.m.m.", "ad manus medici"),
  word("DOP", "podľa doporučenia", "pd"),
  word("ROZ", "podľa rozpisu", "pr"),
  word("RAD", "dľa rady", "dr"),
];

export const SCHEDULE_UNITS: readonly WordRow[] = [
  unit("AMP", ["ampula(e)", "ampula"], ["amp"], "ampul~|ampulk~|ampuliek"),
  unit("APL", ["aplikácia(e)/dávka(y)", "dávka"], ["apl"], "aplikaci~|davk~|davok|aplik"),
  unit("CAP", ["čapík(y)", "čapík"], ["cap"], "capik~|supp"),
  unit("DIE", ["dielik(y)", "dielik"], ["die"], "dielik~"),
  unit("DRG", ["dražé"], ["drg"], "draze|drazetk~|drazetiek"),
  unit("GLOB", ["globulka(e)", "globulka"], ["glob"], "globul~|globulk~|globuliek"),
  unit("INF", ["infúzia(e)", "infúzia"], ["inf"], "infuzi~"),
  unit("INH", ["inhalácia"], ["inh"], "inhalaci~"),
  unit("INJE", ["injekcia(e)", "injekcia"], ["inje"], "injekci~|inj"),
  unit("JED", ["jednotka(y)", "jednotka"], ["jed"], "jednotk~|jednotiek|jedn|j|m.j.|iu"),
  unit("KAP", ["kapsula(e)", "kapsula"], ["kap"], "kapsul~|kaps|caps|cps"),
  unit("KAV", ["lyžička(y) kávová(é)"], ["lk", "kav"], "(kavov~ )?lyzic(k~|iek)( kavov~)?"),
  unit("KVA", ["kvapka(y)", "kvapka"], ["kva"], "kvapk~|kvapiek|kvap|gtt"),
  unit("LYZ", ["lyžica(e) polievková(é)"], ["lp", "lyz"], "(polievkov~ )?lyzic~( polievkov~)?"),
  unit("MG", ["miligram(y)", "miligram"], ["mg"], "miligram~"),
  unit("ML", ["mililiter(tre)", "mililiter"], ["ml"], "mililiter|mililitr~"),
  unit("NAP", ["náplasť(e)", "náplasť"], ["nap"], "naplast~"),
  unit("OBV", ["obväz(y)", "obväz", "obvaz"], ["obv"], "obvaz~"),
  unit("ODM", ["odmerka(y)", "odmerka"], ["odm"], "odmerk~|odmeriek"),
  unit("VDY", ["strek(y)/vdych(y)", "vdych"], ["vdy"], "vdych~"),
  unit("STR", ["strek(y)", "strek"], ["str"], "strek~"),
  unit("TAB", ["tableta(y)", "tableta"], ["tbl", "tab"], "tablet~|tabliet|tabletk~|tabletiek|tabl"),
  unit("VRE", ["vrecko(á)", "vrecko"], ["ver"], "vreck~|vreciek"),
];

/** A period and a route whose first letters are also a short unit. */
export const NOT_UNITS: readonly string[] = ["jednorázovo", "inhalačne"];

export const SCHEDULE_WAYS: readonly WordRow[] = [
  word("PO", "perorálne", "per os"),
  word("LO", "lokálne"),
  word("RE", "rektálne"),
  word("VA", "vaginálne"),
  word("SC", "subkutánne (s.c.)", "subkutánne", "s.c."),
  word("IV", "intravenózne (i.v.)", "intravenózne", "i.v."),
  word("IM", "intramuskulárne (i.m.)", "intramuskulárne", "i.m."),
  word("SL", "sublingválne (pod jazyk)", "sublingválne", "pod jazyk"),
  word("IN", "inhalačne"),
  word("TD", "transdermálne"),
  word("IE", "iná cesta podania", "inak"),
];

export const SCHEDULE_PERIODS: readonly WordRow[] = [
  word("D2", "denne /so, ne ex/"),
  word("D", "denne"),
  word("OB", "obdeň"),
  word("3D", "každé 3 dni"),
  word("1T", "1x týždenne"),
  word("2T", "2x týždenne"),
  word("3T", "3x týždenne"),
  word("M", "mesačne"),
  word("J", "jednorázovo"),
  word("P", "podľa potreby"),
];

export const SCHEDULE_FORMS: readonly WordRow[] = [
  form("ADD", "additívum", "additívum", "add."),
  form("AER", "aerodisperzia", "aerodisperzia", "aero"),
  form("CIF", "koncentrát", "koncentrát"),
  form("CON", "koncentrát"),
  form("CPS", "kapsula", "kapsula"),
  form("CRM", "krém", "krém"),
  form("EMP", "náplasť", "náplasť"),
  form("EMU", "emulzia", "emulzia"),
  form("FLM", "orodispergovateľný film", "orodispergovateľný film", "film"),
  form("GEL", "gél", "gél"),
  form("GLO", "globula", "globula"),
  form("GRA", "granulát", "granulát"),
  form("GRO", "granulát"),
  form("GRU", "granulát"),
  form("GTE", "kvapky", "kvapky"),
  form("GTO", "kvapky"),
  form("GTT", "kvapky"),
  form("IMP", "implantát", "implantát"),
  form("INJ", "injekcia", "injekcia"),
  form("INT", "instilácia", "instilácia"),
  form("KIT", "súprava", "súprava"),
  form("LIF", "rozpúštadlo", "rozpúštadlo"),
  form("LIG", "obväz", "obväz"),
  form("LIQ", "kvapalina", "kvapalina"),
  form("LOT", "loción", "loción"),
  form("LUM", "lak", "lak"),
  form("LYO", "lyofilizát", "lyofilizát"),
  form("PLC", "prášok", "prášok"),
  form("PLO", "prášok"),
  form("PLQ", "prášok"),
  form("PLU", "prášok"),
  form("PLV", "prášok"),
  form("PST", "pasta", "pasta"),
  form("SHP", "šampón", "šampón"),
  form("SIR", "sirup", "sirup"),
  form("SOL", "roztok", "roztok"),
  form("SPM", "pena", "pena"),
  form("SUP", "čapík", "čapík"),
  form("SUS", "suspenzia", "suspenzia"),
  form("TBL", "tablety", "tablety"),
  form("TCT", "tinktúra", "tinktúra"),
  form("UNG", "masť", "masť"),
  form("VAP", "vodná para na inhaláciu", "vodná para na inhaláciu", "vodná para"),
];

export const HOUR_WORDS: readonly string[] = ["hodiny", "hod.", "hod", "h"];
export const DAY_WORDS: readonly string[] = ["dní", "dni", "d"];

/**
 * Words of a free text by which it says how much or how often, and so is more than a note to the dose. Written like
 * `spoken`. Minutes are none of them: "30 min pred jedlom".
 */
export const DOSE_WORDS: readonly string[] = [
  "jeden|jedn(a|o|u|ej|ou)|dva|dve|dvoch|dvomi|tri|troch|tromi|styri|styroch|pat|piatich|sest|sedem|osem|devat|desat",
  "pol|polk(a|u|y|e|ou)|stvrt|polovic~|polovick~|tretin~|stvrtin~|stvrtk~|raz|[a-z]*krat|druh(y|a|u|ej|ou|eho)|treti|tretiu",
  "h|hod|[a-z]*hodin~",
  "(ob|cez|kazdo|celo)?(den|denn[a-z]*|dn(a|u|i|om|och|ami|es))|vikend~|ex",
  "[a-z]*tyz(d[a-z]*)?|[a-z]*mesac[a-z]*|mesiac[a-z]*|mes|[a-z]*roc(ne|ny)|rok~",
  "pondel(ok|k~)|utor(ok|k~)|stred~|stvrt(ok|k~)|piat(ok|k~)|sobot~|sobot|nedel~",
  "pon|pond|ut|uto|utor|str|st|stv|pi|pia|sob|ned",
  // "po jedle" and "so stravou" name no day.
  "(po|so|ne)(?=$|[-+/.]| ex| *$)",
];

/** How notes name the parts of a day, without accents; amounts written as "1x1" always hold one for the morning. */
export const DAY_PART_WORDS: readonly {
  part: "noon" | "evening" | "sleepTime";
  spoken: readonly string[];
}[] = [
  { part: "noon", spoken: ["(na|po|od)?(obed|poludn)[a-z]*", "popolud[a-z]*", "olovrant[a-z]*"] },
  { part: "evening", spoken: ["(na|pod|z)?vecer[a-z]*", "vec", "vesp[a-z]*"] },
  { part: "sleepTime", spoken: ["(pol)?noc[a-z]*", "(za)?sp(a[nt][a-z]*)?", "(lah|ulah|uleh|us)n[a-z]*"] },
];
