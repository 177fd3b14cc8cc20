/**
 * The forms that are filled in from the open record. Each needs a section of it, and prints at once; its options are
 * changed through its settings. What they print of it, and where, say the pages in `client/reports/`.
 */
import {
  type Field,
  FieldList,
  FieldN,
  FieldSwitchLogical,
  FieldSwitchX,
} from "../../../lib/qzeditors/fields/index.ts";
import { chosen } from "../../../lib/qzeditors/olva-setup/rules.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { HrHelper } from "../../../shared/hr-helper.ts";
import type { FormOptions, PrintRecord } from "../../../shared/types/print.ts";
import { hasSection, noRecord } from "./availability.ts";
import type { PrintDefinition } from "./definition.ts";
import { fetchDoctors } from "./doctors.ts";
import { optionsForm } from "./options-form.ts";
import { numberedRecord } from "./run/first-stored.ts";
import { copiesCount, type SavedSettings, savedSettings } from "./saved-settings.ts";

/**
 * One row of the table below, which toDefinition turns into a list entry. What options shows, data
 * reads back by the same field names, so the two have to be changed together.
 */
interface Form {
  title: string;
  src: string;
  /** One of these sections, and what is said when the record has none. Without it, any record will do. */
  needs?: readonly [codes: string | readonly string[], reason: string];
  /** What else has to be there. */
  lacks?(record: PrintRecord): string | false;
  /**
   * Not the same as the option "autoprint": this one is a property of the list entry, the other a
   * setting that is handed to the report page. The aid voucher has both.
   */
  autoPrint?: boolean;
  /** New ones at each opening. */
  options?(): Field[];
  /** Where they differ from the entry's title, and from "Tlač". */
  formTitle?: string;
  /**
   * An empty text is kept as a title; "Tlač" stands in just when this is left out.
   */
  sectionTitle?: string;
  /** What the page gets besides the record. */
  data?(settings: SavedSettings, record: PrintRecord): FormOptions | Promise<FormOptions>;
  /** Bears the record's national number. */
  isNumbered?: true;
}

/**
 * This helper and those after it make a new field at each call, so two forms never share one, and
 * a default set on one, as for the copies of the transport order, doesn't reach the others.
 */
const autoprint = (): Field => new FieldSwitchX("autoprint", "Tlač automaticky");
const copies = (): Field => new FieldN("copies", "Počet kópií");
const yesNo = (name: string, label: string): Field => new FieldSwitchLogical(name, label);
const barcodeOffsets = (): Field[] => [
  new FieldN("offsetTopBarcode", "Posuň horný okraj sekcie čiarových kódov (v mm)"),
  new FieldN("offsetLeftBarcode", "Posuň ľavý okraj sekcie čiarových kódov (v mm)"),
];
/**
 * The counterpart of barcodeOffsets, with autoprint added. Both laboratory request forms use it,
 * so a field renamed there must be renamed here.
 */
const savedBarcodeOffsets = (settings: SavedSettings): FormOptions => ({
  offsetTopBarcode: settings.shown("offsetTopBarcode", 0),
  offsetLeftBarcode: settings.shown("offsetLeftBarcode", 0),
  autoprint: settings.shown("autoprint", 0),
});

/**
 * These reasons are constants because several entries need the same section: three use this one,
 * two the sick leave, three the assessment and two the death.
 */
const noLaboratory = "dekurz neobsahuje sekciu Žiadanka o laboratórne vyšetrenie:";
const noSickLeave = "dekurz neobsahuje sekciu pn: PN";
const noAssessment = "dekurz neobsahuje posudzovaci nalez";
const noDeath = "dekurz neobsahuje sekciu umrtie";

/**
 * One such section is enough. The value is compared as text, so the number 1 and the text "1" both
 * count, and a missing value doesn't.
 */
const isDispensary = (record: PrintRecord): boolean =>
  (new HrHelper(record).getSectionsByType("td") || []).some(
    (section) => String(section.getPropertyValueFromField("dispenzarizacia")) === "1",
  );

/** In the order of the list, where other entries stand between the groups. */
const table = {
  prescriptionsAndRequests: [
    {
      title: "Recept",
      src: "recept",
      needs: [["r", "r-ml", "r-p", "r-o"], "dekurz neobsahuje žiadny recept"],
      options: () => [autoprint(), new FieldSwitchX("pzshide", "Netlač kód poskytovateľa")],
      // Asynchronous because of the doctors, who are looked up for the record at each print. When
      // no section names one, m is an empty object and nothing is fetched.
      data: async (settings, record) => ({
        autoprint: settings.shown("autoprint", 0),
        pzshide: settings.shown("pzshide", 0),
        m: await fetchDoctors(record),
      }),
    },
    {
      title: "Lekársky poukaz - pomôcka",
      src: "poukaz",
      autoPrint: true,
      needs: ["pp", "dekurz neobsahuje žiadny poukaz na pomôcku"],
      options: () => [autoprint()],
      // Like the prescription's data, but without pzshide, which this form doesn't offer.
      data: async (settings, record) => ({
        autoprint: settings.shown("autoprint", 0),
        m: await fetchDoctors(record),
      }),
    },
    {
      title: "Štítok na skúmavku",
      src: "stitok-lab",
      autoPrint: false,
      needs: ["z-lab", noLaboratory],
      options: () => [autoprint()],
      data: (settings) => ({ autoprint: settings.shown("autoprint", 0) }),
    },
    {
      title: "Žiadanka - Medirex",
      src: "ziadanka-medirex",
      autoPrint: false,
      needs: ["z-lab", noLaboratory],
      // The four fields are read back in two parts: the offsets and autoprint by
      // savedBarcodeOffsets, horizontalBarcode by the data step itself.
      options: () => [
        ...barcodeOffsets(),
        new FieldSwitchX("horizontalBarcode", "Označ ak sú čiarové kódy horizontálne"),
        autoprint(),
      ],
      data: (settings) => ({
        ...savedBarcodeOffsets(settings),
        horizontalBarcode: settings.shown("horizontalBarcode", 0),
      }),
    },
    {
      title: "Žiadanka - Medirex(kódy horizontálne)",
      src: "ziadanka-medirex-horizontal",
      autoPrint: false,
      needs: ["z-lab", noLaboratory],
      // The same options as the entry before it, less the switch for horizontal codes; this entry
      // has a page of its own instead.
      options: () => [...barcodeOffsets(), autoprint()],
      data: savedBarcodeOffsets,
    },
    {
      title: "Sprievodný list k zásielke histologického materiálu",
      src: "z-histologicky-material",
      needs: ["z-histologicky-material", "dekurz neobsahuje sekciu z-histologicky-material"],
      options: () => [yesNo("odosielatel", "Skry odosielajúceho lekára a dátum")],
      data: (settings) => ({ odosielatel: settings.chosen("odosielatel", 0) }),
    },
    {
      title: "Sprievodný list k ultrazvukovému / USG / sono vyšetreniu",
      src: "z-ultrazvukove-vysetrenie",
      autoPrint: true,
      needs: ["z-ultrazvukove-vysetrenie", "dekurz neobsahuje sekciu z-ultrazvukove-vysetrenie"],
      formTitle: "Sprievodný list k ultrazvukovému vyšetreniu",
      sectionTitle: "",
      // The background is offered just for version 2, because version 1 hides the switch. The rule
      // comes from the imported `chosen`, which has nothing to do with the method of that name on
      // the settings.
      options: () => [
        new FieldList("version", "Verzia", "", [
          { id: 1, label: "jednoduchá" },
          { id: 2, label: "ŠEVT" },
        ]).setDefault(1),
        yesNo("background", "Tlač pozadie").setDefault(1).showIf(chosen("version", 2)),
      ],
      data: (settings) => ({
        version: settings.chosen("version", 1),
        background: settings.chosen("background", 0),
      }),
    },
    {
      title: "Sprievodný list k RTG vyšetreniu",
      src: "rtg",
      needs: ["z-rtg", "dekurz neobsahuje sekciu z-rtg"],
    },
    {
      title: "Návrh na zaradenie do dispenzárnej starostlivosti",
      src: "dispenzarizacia",
      needs: ["td", "dekurz neobsahuje sekciu td"],
      // The section itself is already ensured by needs, so this asks about its content: a td
      // without the mark gives the text, a marked one gives false and the entry can be printed.
      lacks: (record) => !isDispensary(record) && "žiadna td neobsahuje dispenzarizaciu",
    },
    {
      title: "Žiadanka o vyšetrenie magnetickou rezonanciou (MR)",
      src: "z-mr-vysetrenie",
      needs: ["z-mr-vysetrenie", "dekurz neobsahuje sekciu z-mr-vysetrenie"],
    },
    {
      title: "Žiadanka o bakteriologické vyšetrenie",
      src: "bakteriologia",
      needs: ["z-bakteriologicke-vysetrenie", "dekurz neobsahuje sekciu z-bakteriologicke-vysetrenie"],
    },
    {
      title: "Žiadanka na CT vyšetrenie",
      src: "ct-vysetrenie",
      needs: ["z-ct-vysetrenie", "dekurz neobsahuje sekciu z-ct-vysetrenie"],
    },
    {
      title: "Žiadanka RTG,USG,..",
      src: "ziadanka-sl",
      needs: [
        ["z-ct-vysetrenie", "z-rtg", "z-ultrazvukove-vysetrenie"],
        "dekurz neobsahuje sekciu z-ct-vysetrenie alebo z-rtg alebo z-ultrazvukove-vysetrenie",
      ],
    },
    {
      title: "Výmenný list - poukaz",
      src: "vymenny-poukaz",
      needs: ["vl", "dekurz neobsahuje sekciu vl"],
      sectionTitle: "",
      options: () => [yesNo("igaz", "Tlačivo typu IGAZ 202"), yesNo("background", "Tlač pozadie")],
      // isPoukaz isn't an option but a fixed mark. The entry "Výmenný list" opens the same page
      // without it, and without igaz and background, so the page can tell the two apart.
      data: (settings) => ({
        igaz: settings.chosen("igaz", 0),
        background: settings.chosen("background", 0),
        isPoukaz: true,
      }),
      isNumbered: true,
    },
    {
      title: "Potvrdenie",
      src: "potvrdenie",
      needs: ["pot", "dekurz neobsahuje sekciu potvrdenie"],
    },
    {
      title: "Výmenný list",
      src: "vymenny-poukaz",
      needs: ["vl", "dekurz neobsahuje sekciu vl"],
      isNumbered: true,
    },
  ],

  consentsAndCertificates: [
    {
      title: "Informovaný súhlas",
      src: "informovany-suhlas",
      needs: ["t-informovany-suhlas", "dekurz neobsahuje žiadny informovaný súhlas"],
    },
    {
      title: "Informovaný súhlas - jednoduchý",
      src: "informovany-suhlas-jednoduchy",
      // This form names no needed section, so any open record will do.
      options: () => [yesNo("datumoff", "Vypni tlač dátumu"), copies()],
      // The number of copies goes through copiesCount instead of being read by its field name, and
      // reaches the page under the name copiesCount.
      data: (settings) => ({
        datumoff: settings.chosen("datumoff", 0),
        copiesCount: copiesCount(settings),
      }),
    },
    { title: "Úmrtná správa", src: "umrtna-sprava", needs: ["u-umrtie", noDeath] },
    { title: "Úmrtný list", src: "umrtny-list", needs: ["u-umrtie", noDeath] },
    {
      title: "Protokol o Diagnostike a Liečbe Hypertenzie",
      src: "hypertenzia",
      needs: [
        "t-hypertenzia",
        "dekurz neobsahuje sekciu t-hypertenzia: Protokol o Diagnostike a Liečbe Hypertenzie",
      ],
    },
    {
      title: "Príjmový doklad",
      src: "prijmovy-doklad",
      needs: ["b-pd", "dekurz neobsahuje sekciu Príjmový doklad"],
      options: () => [copies()],
      data: (settings) => ({ copiesCount: copiesCount(settings) }),
    },
    {
      title: "Doklad o spôsobilosti vodica",
      src: "sposobilost-vodica",
      needs: ["t-sposobilost-vodica", "dekurz neobsahuje doklad o spôsobilosti vodica"],
    },
    {
      title: "Doklad o zdravotnej spôsobilosti vodiča format A4",
      src: "sposobilost-vodica-a4",
      needs: ["t-sposobilost-vodica", "dekurz neobsahuje doklad o spôsobilosti vodica"],
    },
    {
      title: "Čestné vyhlásenie o vdravotnej spôsobilosti na vedenie motorových vozidiel",
      src: "sposobilost-vodica-vyhlasenie",
      needs: ["t-sposobilost-vodica", "dekurz neobsahuje sekciu o spôsobilosti vodica"],
    },
    {
      title: "Preukaz pre držanie zbrane",
      src: "drzanie-zbrane",
      needs: ["t-drzanie-zbrane", "dekurz neobsahuje preukaz pre držanie zbrane"],
    },
  ],

  ordersAndReports: [
    {
      title: "Príkaz na dopravu osoby zo zdravotných dôvodov",
      src: "prikaz-na-prepravu",
      needs: ["t-prikaz-na-prepravu", "dekurz neobsahuje príkaz na dopravu osoby zo zdravotných dôvodov"],
      // The copies start at 1 here; the other forms with this field set no default of their own.
      options: () => [
        yesNo("background", "Tlač pozadie"),
        yesNo("igaz", "Tlačivo typu IGAZ 412"),
        yesNo("horizontal", "Tlač horizontálne"),
        copies().setDefault(1),
      ],
      // Each of the four fields above has its value here; a field added to the options reaches the
      // page just when it is added here, too.
      data: (settings) => ({
        background: settings.chosen("background", 0),
        igaz: settings.chosen("igaz", 0),
        horizontal: settings.chosen("horizontal", 0),
        copiesCount: copiesCount(settings),
      }),
    },
    {
      title: "Dohoda o poskytovani zdravotnej starostlivosti",
      src: "dohoda-starostlivost",
      needs: ["kp", "dekurz neobsahuje sekciu Kapitacia"],
    },
    {
      title: "Potvrdenie o dočasnej PN - Sociálna poisťovňa",
      src: "pn",
      needs: ["pn", noSickLeave],
      options: () => [new FieldSwitchX("ineRiadovanie", "Použi užšie riadkovanie")],
      // Waits for no lookup, so it returns a plain object; toDefinition awaits either kind.
      data: (settings) => ({ ineRiadovanie: settings.chosen("ineRiadovanie", 0) }),
    },
    {
      title: "Preukaz o trvaní dočasnej PN",
      src: "preukaz-dpn",
      needs: [
        "t-preukaz-trvania-dpn",
        "dekurz neobsahuje sekciu t-preukaz-trvania-dpn: Preukaz o trvaní dočasnej PN",
      ],
    },
    {
      title: "Potvrdenie o dočasnej PN - uchádzač o zamestnanie",
      src: "pn-uchadzac",
      needs: ["pn", noSickLeave],
    },
    {
      title: "Hlásenie o poranení zvieraťom",
      src: "poranenie-zvieratom",
      needs: ["t-poranenie-zvieratom", "dekurz neobsahuje sekciu Hlásenie o poranení zvieraťom"],
    },
    {
      title: "Odstúpenie od dohody a žiadosť o kartu",
      src: "dohoda-starostlivost-odstupenie-karta",
      needs: ["kp", "dekurz neobsahuje sekciu Kapitácia ukončená"],
    },
    {
      title: "Návrh na kúpeľnu starostlivosť",
      src: "kupelna-starostlivost",
      needs: ["t-kupelna-starostlivost", "dekurz neobsahuje návrh na kúpeľnu starostlivosť"],
      options: () => [copies(), autoprint()],
      // Takes both options from the settings; the record, which is passed as the second argument,
      // isn't needed.
      data: (settings) => ({
        copiesCount: copiesCount(settings),
        autoprint: settings.shown("autoprint", ""),
      }),
    },
    {
      title: "Sociálna poisťovňa - kontrolné a zisťovacie prehliadky",
      src: "sp-prehliadky",
      needs: [
        "t-sp-prehliadky",
        "dekurz neobsahuje sekciu sociálna poisťovňa - kontrolné a zisťovacie prehliadky",
      ],
    },
    {
      title: "Zdravotný preukaz",
      src: "zdravotny-preukaz",
      needs: ["t-zdravotny-preukaz", "dekurz neobsahuje zdravotný preukaz"],
    },
    {
      title: "Lekársky nález na účely konania vo veciach posúdenia odkázanosti na sociálnu službu",
      src: "posudzovaci-nalez",
      needs: ["t-posudzovaci-nalez", noAssessment],
      // Neither settings nor record are used: the type alone tells this entry from the next, which
      // opens the same page and needs the same section.
      data: () => ({ type: "social" }),
    },
    {
      title: "Lekársky nález na účely konania vo veciach kompenzácie, preukazu a parkovacieho preukazu",
      src: "posudzovaci-nalez",
      needs: ["t-posudzovaci-nalez", noAssessment],
      data: () => ({ type: "preukaz" }),
    },
    {
      title:
        "Lekársky nález na účely konania vo veciach kompenzácie, preukazu a parkovacieho preukazu - na 2 strany",
      src: "posudzovaci-nalez-kratsi",
      needs: ["t-posudzovaci-nalez", noAssessment],
      // The same type as the entry above, but another page, the shorter one.
      data: () => ({ type: "preukaz" }),
    },
    {
      title: "Stratifikácia CMP",
      src: "stratifikacia-cmp",
      needs: ["t-stratifikacia-cmp", "dekurz neobsahuje stratifikáciu CMP"],
    },
    {
      title: "Žiadosť o Poskytnutie Zdravotného Výkonu",
      src: "poskytnutie-vykonu",
      needs: ["t-poskytnutie-vykonu", "dekurz neobsahuje Žiadosť o Poskytnutie Zdravotného Výkonu"],
    },
    {
      title: "Zbrojný preukaz - čestné vyhlásenie",
      src: "zbrojny-preukaz-vyhlasenie",
      needs: ["t-drzanie-zbrane", "dekurz neobsahuje sekciu držanie zbrane"],
    },
    {
      title: "Posudok o zdravotnej spôsobilosti na výkon konkretnej činnosti",
      src: "vykon-cinnosti",
      needs: ["t-vykon-cinnosti", "dekurz neobsahuje sekciu vykon cinnosti"],
    },
    {
      title: "Odstúpenie od dohody o poskytovaní zdravotnej starostlivosti",
      src: "dohoda-starostlivost-odstupenie",
      needs: ["xkp", "dekurz neobsahuje odstúpenie od dohody o poskytovaní zdravotnej starostlivosti"],
    },
  ],
} satisfies { [group: string]: readonly Form[] };

/**
 * Gives the reason why the form can't be printed from this record, or false when it can.
 */
function missing({ needs, lacks }: Form, record: PrintRecord): string | false {
  // A form without needs gets an empty list and an empty reason; the reason is never returned
  // then, as isThere is true.
  const [codes = [], reason = ""] = needs ?? [];
  // The brackets and flat() make one code and a list alike: "vl" becomes ["vl"]. Of a list one
  // section is enough, so a record with just "z-rtg" passes for the entry that names three.
  const isThere = !needs || [codes].flat().some((code) => hasSection(record, code));
  // lacks is asked just when the section is there, so it may rely on that. Without lacks the
  // result is undefined, which becomes false.
  return isThere ? (lacks?.(record) ?? false) : reason;
}

/**
 * Options are stored under the title, so a changed title parts an entry from what was saved for
 * it, and two entries with the same title would share their options. Properties that a form
 * doesn't give are left out of the result, not set to undefined.
 */
function toDefinition(form: Form): PrintDefinition {
  const {
    title,
    src,
    autoPrint,
    options,
    formTitle = title,
    sectionTitle = "Tlač",
    data: added,
    isNumbered,
  } = form;
  // A function, so that the fields are made when the settings open and not when the table is
  // loaded. It is used just for forms with options; the others get no setup.
  const editorDef = () => optionsForm(formTitle, [new Section("print", sectionTitle, "", options?.())]);
  return {
    title,
    enableProfile: true,
    // Without an open record the general text is given, and missing isn't called, as it needs a
    // record to look into.
    isDisabled: ({ s }) => (s ? missing(form, s) : noRecord),
    ...(autoPrint === undefined ? {} : { autoPrint }),
    ...(options ? { setup: { editorDef, storageKey: true } } : {}),
    payloadSlim: {
      src,
      ...(added || isNumbered
        ? {
            // The settings are read just when the form has a data step: for "Výmenný list", which
            // has none, the optional call skips its arguments, too. The numbered record is fetched
            // last and spread last, so its properties win over those of the same name. Spreading
            // undefined or false adds nothing, so the result is an object in every case and this
            // step never keeps the window from opening.
            mergeDataOnExecFn: async (item, { s = {} }) => ({
              ...(await added?.(await savedSettings(item), s)),
              ...(isNumbered && (await numberedRecord(item))),
            }),
          }
        : {}),
    },
  };
}

/**
 * The groups are converted one by one and stay apart, with the order of their rows. A group added
 * to the table has to be added here as well, or its entries don't leave this module.
 */
export const forms = {
  prescriptionsAndRequests: table.prescriptionsAndRequests.map(toDefinition),
  consentsAndCertificates: table.consentsAndCertificates.map(toDefinition),
  ordersAndReports: table.ordersAndReports.map(toDefinition),
};
