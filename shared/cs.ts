/** Ids and codes are compared as text; the tables are walked in the order in which they stand. */
type CodeMap = { readonly [key: string]: readonly string[] };

export const hrStates = { open: 0, closed: 1, canceled: 2 } as const;

export const hrTypes = {
  default: "default",
  examination: "examination",
  labResults: "lab-results",
  check: "check",
  appointment: "appointment",
  medication: "medication",
  reporting: "reporting",
  accountingDocument: "accounting-document",
} as const;

/** Kinds that may stay open and be worked on under an earlier date without a warning. */
export const hrTypesDontCheckAge: readonly string[] = [hrTypes.accountingDocument, hrTypes.default];

/** The monthly batches by which insurers pay for performances: of general practitioners, and of specialists. */
export const performanceBatches: readonly string[] = ["751a", "753a"];

export const hrModes = {
  original: "original",
  rProper: "rProper",
  rAmend: "rAmend",
  rAdditive: "rAdditive",
} as const;

/** The sections of the origin record that a reporting copy keeps; true keeps all. An original has no entry. */
export const hrReportingFilter: { readonly [mode: string]: readonly string[] | true | undefined } = {
  rProper: ["vv", "vd", "pl"],
  rAmend: ["vv", "vd", "pl"],
  rAdditive: true,
};

export const hrAlterOperations = {
  alterHrTest: "test",
  sectionPSet: "sectionPSet",
  sectionPToggleDone: "sectionPToggleDone",
  sectionComment: "sectionComment",
  sectionPriority: "sectionPriority",
  sectionPriorityBulk: "sectionPriorityBulk",
  sectionsAppend: "sectionsAppend",
} as const;

export const apiEnableOptions = { none: 0, all: 1, ereceptOnly: 2 } as const;

export interface Insurer {
  /** As stored in `billTo` of patients and records. */
  code: string;
  v: string;
  /** Insurer code in claims and web-service calls; null for "no insurer". */
  zp: string | null;
  short: string;
  /** Identifier in the national e-health register. */
  ezId?: string;
}

export const billTo: readonly Insurer[] = [
  {
    code: "24",
    v: "DÔVERA zdravotná poisťovňa, a. s.",
    zp: "24",
    short: "DÔVERA",
    ezId: "00020006599",
  },
  {
    code: "25",
    v: "Všeobecná zdravotná poisťovňa, a. s.",
    zp: "25",
    short: "VšZP",
    ezId: "00020001392",
  },
  {
    code: "27",
    v: "Union zdravotná poisťovňa, a.s.",
    zp: "27",
    short: "Union",
    ezId: "00020005740",
  },
  { code: "0", v: "žiadna", zp: null, short: "žiadna" },
];

export const charakterPat = {
  normal: "normal",
  bezdomovec: "bezdomovec",
  eu: "eu",
  special: "special",
  cudzinec: "cudzinec",
} as const;

export interface TypIdDokladu {
  id: string;
  /** Prefix that a patient code of this kind carries. */
  code: string | null;
  v: string;
  statShow: boolean;
  statRequired: boolean;
}

export const typIdDokladu: readonly TypIdDokladu[] = [
  { id: "eu", code: null, v: "EU poistenec", statShow: true, statRequired: true },
  { id: "cudzinec", code: null, v: "Cudzinec", statShow: true, statRequired: true },
  { id: "bezdomovec", code: "BE", v: "Bezdomovec", statShow: false, statRequired: false },
  { id: "normal", code: null, v: "bežný", statShow: false, statRequired: false },
];

export const charakterPoistencaNormal = "normal";
export const charakterPoistencaEU = "eu";
export const charakterPoistencaSpecial = "special";

export const chPoistencaLabel: { readonly [charakter: string]: string | undefined } = {
  special: "CU,BE",
  eu: "eu",
  normal: "normal",
};

/** The `care` setting of a doctor identity. */
export const care = { vseobecny: 1, gynekolog: 2, specialista: 5, SVaLZ: 7, LSPP: 9 } as const;

/** The last three characters of a doctor code. */
export const specializationCodes = {
  vseobecny: "020",
  detsky: "008",
  gynekologia: "009",
  chirurgia: "010",
  dermatoVenerologia: "018",
  vnutorneLekarstvo: "001",
  gastroenterologia: "048",
  klinickapsychologia: "144",
  urgent: "032",
} as const;

/** Specialisations whose doctors keep capitation lists. */
export const specsKapitujuce: readonly string[] = [
  specializationCodes.vseobecny,
  specializationCodes.detsky,
  specializationCodes.gynekologia,
];

export interface TypStarostlivosti {
  code: string;
  label: string;
  specs?: readonly string[];
}

export const starostlivost: Readonly<
  Record<"vseobecny" | "gynekolog" | "specialista" | "SVLZ" | "LSPP" | "ADOS", TypStarostlivosti>
> = {
  vseobecny: { code: "841", label: "Všeobecný lekár", specs: ["020", "008"] },
  gynekolog: { code: "842", label: "Gynekológ", specs: ["009"] },
  specialista: {
    code: "845",
    label: "Špecialista",
    specs: ["010", "018", "001", "048", "144"],
  },
  SVLZ: { code: "847", label: "SVLZ" },
  LSPP: { code: "849", label: "LSPP" },
  ADOS: { code: "850", label: "ADOS" },
};

/**
 * Prescription restriction of a drug or medical aid, and the specialisations
 * that may prescribe it without a recommending doctor.
 */
const mapOdbornostPo: CodeMap = {
  AGG: ["046"],
  ALG: ["040", "140"],
  ANG: ["056"],
  ANS: ["025", "323", "332"],
  DER: ["018"],
  DIA: ["050"],
  END: ["064"],
  ENP: ["153"],
  GER: ["060"],
  GIT: ["048", "154"],
  GYN: ["009", "017"],
  HEM: ["031", "329"],
  HEP: ["216", "154"],
  CHI: ["010", "107"],
  CCH: ["068"],
  INF: ["002", "331"],
  INT: ["001"],
  KLF: ["065"],
  KAR: ["049", "155"],
  LRN: ["051"],
  MFC: ["070"],
  NEF: ["063", "163"],
  NEU: ["004", "104"],
  OPH: ["015", "336"],
  ONK: ["019", "043", "329"],
  ORL: ["014", "044", "114"],
  ORT: ["011", "108"],
  PED: ["007", "008"],
  PLM: ["334"],
  PSY: ["005", "074", "105", "223", "367"],
  RAT: ["023"],
  REU: ["045", "145"],
  RHB: ["027"],
  SEX: ["367"],
  STO: ["016"],
  TRN: ["003", "156"],
  URK: ["322"],
  URM: ["032", "341"],
  URO: ["012", "109"],
  UCH: ["013"],
  RL: ["356"],
};

export interface AppoType {
  id?: string;
  label: string;
  /** Minutes. */
  duration?: number;
  style?: number;
  /** 0 keeps appointments of the type out of the patient's notices. */
  display?: number;
  /** Set: the calendar offers the booking "podľa definície". */
  how?: number;
}

/** What a type lacks is taken from here. */
export const appoDefaults = { duration: 5, style: 0, display: 1 } as const;

export const appoTypes: readonly AppoType[] = [
  { id: "O", label: "Objednanie", duration: 5, how: 1 },
  { id: "K", label: "Kontrola", duration: 5, how: 1 },
  { id: "OM", label: "Odbery mimo", duration: 5, how: 1 },
  { id: "OKI", label: "Odbery krvi/injekcie", duration: 5, how: 1 },
  { id: "P", label: "Preventívna prehliadka", duration: 5, how: 1 },
  { id: "I", label: "Interné predoperačné", duration: 5, how: 1 },
  { id: "L", label: "Lekár neprítomný", duration: 120, display: 0, how: 1 },
];

export const receptStatuses = {
  /** Sent, but the insurer answered with errors and assigned no barcode. */
  sentNoBarcode: { val: -1 },
  notSent: { val: 0 },
  sentSuccess: { val: 1 },
  /** The call itself failed, the insurer may never have seen the prescription. */
  zpError: { val: 2 },
} as const;

export const defaultSectionShortcutMap: { readonly [sectionCode: string]: string } = {
  "t-preukaz-trvania-dpn": "tdpn",
  "z-ultrazvukove-vysetrenie": "usg",
  "z-ct-vysetrenie": "ct",
  "z-mr-vysetrenie": "mr",
  "z-histologicky-material": "hist",
  "z-lab": "lab",
  "z-rtg": "rtg",
};

/** `soc`: reported to the social insurance instead of a health insurer. */
export const vvTypes = { soc: "soc" } as const;

/** `DO_DAVKY`: records that enter the claims batches. */
export const unifiedDekurzTypes = { DO_DAVKY: "DO_DAVKY" } as const;

type Code = string | number | null | undefined;

/** Whether a doctor of the specialisation may prescribe under the restriction without a recommending doctor. */
export function specializaciaUmoznujePo(specializacia: Code, po: Code): boolean {
  if (specializacia == null || po == null || !Object.hasOwn(mapOdbornostPo, po)) return false;
  return mapOdbornostPo[po].includes(String(specializacia));
}

export function convertOdbornostToPoSkratka(odbornost: Code): string | undefined {
  const code = String(odbornost);
  return Object.keys(mapOdbornostPo).find((po) => mapOdbornostPo[po].includes(code));
}

/** Emergency service has no specialisation of its own: its callers know it from the identity's `care`. */
export function findTypStarostBySpec(spec: Code): TypStarostlivosti | undefined {
  return Object.values(starostlivost).find((typ) => typ.specs?.some((code) => code === spec));
}

/** The user's shortcut of a section code, or with `reverse` the section code of a shortcut; else the input. */
export function sectionCodeToShortcut(
  shortcutMap: { readonly [sectionCode: string]: string } | null | undefined,
  codeOrShortcut: string,
  reverse = false,
): string {
  const map = shortcutMap ?? {};
  if (reverse) {
    return Object.keys(map).find((code) => map[code] === codeOrShortcut) ?? codeOrShortcut;
  }
  return (Object.hasOwn(map, codeOrShortcut) && map[codeOrShortcut]) || codeOrShortcut;
}

export const cs = {
  hrStates,
  hrTypes,
  hrModes,
  hrReportingFilter,
  hrAlterOperations,
  apiEnableOptions,
  billTo,
  charakterPat,
  typIdDokladu,
  chPoistencaLabel,
  charakterPoistencaNormal,
  charakterPoistencaEU,
  charakterPoistencaSpecial,
  appoDefaults,
  appoTypes,
  care,
  starostlivost,
  specializationCodes,
  specsKapitujuce,
  specializaciaUmoznujePo,
  convertOdbornostToPoSkratka,
  findTypStarostBySpec,
  receptStatuses,
  defaultSectionShortcutMap,
  sectionCodeToShortcut,
  vvTypes,
  unifiedDekurzTypes,
  hrTypesDontCheckAge,
} as const;
