/*
 * Prepares the demo practice's visit templates when the module loads. Each draft is written as a
 * list of sections made by the helpers from `records.ts`; the last step joins them into one
 * document and reads from it for whom the template is offered. What stands in double braces is
 * template code, which is plain text here and isn't evaluated in this module.
 */
import { offeringCondition } from "../lib/qzeditors/templates/index.ts";
import { hrTypes } from "../shared/cs.ts";
import type { DekurzJSON } from "../shared/types/record.ts";
import {
  content,
  type DemoSection,
  diagnosis,
  drug,
  inserted,
  note,
  procedure,
  vaccination,
  variable,
} from "./records.ts";

/** A prepared visit; its shortcut and "#" typed into a record bring it there. */
export interface DemoTemplate {
  /**
   * Also serves as a reference: the drafts for a virosis and for angina pass "Poučenie pri
   * teplote" to `inserted`, so a new title for that template has to be put there as well.
   */
  title: string;
  /**
   * Each draft has its own two letters; a new one needs letters that aren't taken yet.
   */
  shortcut: string;
  description: string;
  /**
   * One of `hrTypes`: a draft that names none becomes an examination, and the checks of blood
   * pressure and diabetes set `hrTypes.check`.
   */
  type: string;
  /**
   * Empty for the advice on fever, which other templates insert.
   */
  summary: string;
  /** For whom it is offered; empty for everybody. */
  if: string;
  /** Chips of the summary with the same tag offer it. */
  tags?: string[];
  /**
   * The condition in `if` is derived from this document, so a change made here later would leave
   * that condition behind.
   */
  data: DekurzJSON;
}

/**
 * A draft can't set `if` or `data`, because both come from its sections; `type` returns as
 * optional since it has a default.
 */
type Draft = Omit<DemoTemplate, "type" | "data" | "if"> & { type?: string; sections: DemoSection[] };

/**
 * The order of sections matters, as a block may open in one note and close in another. In "pp" the
 * sentence on SCORE stands between `{{? var.riziko }}` and `{{?}}`, after the variable it uses. In
 * "ht" the diagnosis and the drug stand inside the block over earlier sessions, while the
 * procedure comes after its end. Ages are tested by `vek`: "pd" asks for at least 1 and less than
 * 4, so a child of 3 passes and one of 4 doesn't.
 */
const drafts: Draft[] = [
  {
    title: "Preventívna prehliadka dospelého",
    shortcut: "pp",
    description: "Raz za dva roky",
    tags: ["sumar-pp"],
    summary: "Preventívna prehliadka",
    sections: [
      note("t", "{{?? vek >= 18 }}"),
      variable("riziko", "fn-score"),
      note("s", "Bez ťažkostí. Fajčenie: , alkohol: , pohyb: ."),
      note("o", "Výška  cm, hmotnosť  kg, TK  / , P  /min. Srdce a pľúca bez nálezu, brucho voľné."),
      note("t", "{{? var.riziko }}"),
      note("z", "Riziko srdcovocievnej príhody podľa tabuľky SCORE: {{ var.riziko }} %."),
      note("t", "{{?}}"),
      diagnosis("Z00.0", "Všeobecné lekárske vyšetrenie"),
      procedure("160", "Preventívna prehliadka dospelého"),
    ],
  },
  {
    title: "Preventívna prehliadka dieťaťa",
    shortcut: "pd",
    description: "Od 1 do 3 rokov",
    summary: "Preventívna prehliadka",
    sections: [
      note("t", "{{?? vek >= 1 && vek < 4 }}"),
      note("s", "Matka bez sťažností, spánok a strava primerané."),
      note("o", "Hmotnosť  kg, dĺžka  cm, obvod hlavy  cm. Vývoj primeraný veku."),
      diagnosis("Z00.1", "Bežné lekárske vyšetrenie dieťaťa"),
      procedure("103", "Preventívna prehliadka dieťaťa od 1 do 3 rokov"),
    ],
  },
  {
    title: "Kontrola vysokého tlaku",
    shortcut: "ht",
    description: "S liekmi na tlak, ktoré pacient dostal naposledy",
    tags: ["sumar-hyper", "sumar-zfp"],
    type: hrTypes.check,
    summary: "Kontrola hypertenzie",
    sections: [
      note("s", "Lieky užíva, doma tlak v norme."),
      note("o", "TK  / , P  /min. Bez opuchov."),
      note(
        "t",
        `{{<? sessions|getSections("r")|where("d|pred(s, 'vd')|trans('value', 'id')|trans('startsWith', '[I1')") }}`,
      ),
      diagnosis("I10", "Primárna artériová hypertenzia"),
      drug("0001", "Perindopril 5 mg tbl 90", "1-0-0"),
      note("t", "{{<?}}"),
      procedure("63", "Kontrolné vyšetrenie"),
    ],
  },
  {
    title: "Kontrola cukrovky",
    shortcut: "dm",
    description: "Diabetes mellitus 2. typu",
    type: hrTypes.check,
    summary: "Kontrola diabetu",
    sections: [
      note("s", "Hypoglykémie nemal, diétu dodržiava."),
      note("o", "Glykémia  mmol/l, HbA1c  %. Nohy bez defektov."),
      diagnosis("E11.9", "Diabetes mellitus 2. typu bez komplikácií"),
      procedure("1544A", "Komplexná kontrola diabetika"),
    ],
  },
  {
    title: "Viróza",
    shortcut: "vi",
    description: "Nádcha a kašeľ bez potreby antibiotík",
    summary: "Viróza",
    sections: [
      note("s", "Nádcha, kašeľ, teplota do 38 °C."),
      note("o", "Hrdlo prekrvené, dýchanie čisté."),
      diagnosis("J06.9", "Akútna infekcia horných dýchacích ciest"),
      inserted("Poučenie pri teplote", "dni=3"),
      procedure("62", "Cielené vyšetrenie"),
    ],
  },
  {
    title: "Angína",
    shortcut: "an",
    description: "S rýchlym testom na streptokoka a antibiotikom",
    summary: "Angína",
    sections: [
      note("s", "Bolesť hrdla, teplota nad 38 °C, bez kašľa."),
      note("o", "Mandle zväčšené s čapmi, uzliny pod sánkou bolestivé."),
      diagnosis("J03.9", "Akútny zápal mandlí"),
      drug("0003", "Azitromycín 500 mg tbl 3", "1-0-0"),
      inserted("Poučenie pri teplote", "dni=2"),
      procedure("62", "Cielené vyšetrenie"),
      procedure("3288", "Streptokok, rýchly test"),
    ],
  },
  {
    title: "Poučenie pri teplote",
    shortcut: "pt",
    description: "Vkladajú ho aj iné vzory",
    summary: "",
    sections: [
      variable("dni", "number", "3"),
      note(
        "odp",
        "Pokoj, tekutiny, pri teplote paracetamol {{? vek < 12 }}v sirupe podľa hmotnosti{{:}}500 mg najviac štyrikrát denne{{?}}. Kontrola, ak teplota trvá viac ako {{ var.dni }} dni.",
      ),
    ],
  },
  {
    title: "Bolesť v krížoch",
    shortcut: "kr",
    description: "Bez neurologického nálezu",
    summary: "Bolesť v krížoch",
    sections: [
      note("s", "Bolesť v krížoch po námahe, nevystreľuje."),
      note("o", "Svaly stuhnuté, Lasègue negatívny, chôdza po špičkách a pätách možná."),
      diagnosis("M54.5", "Bolesť v krížoch"),
      note("odp", "Teplo, šetriaci režim, cvičenie po odznení bolesti."),
      procedure("62", "Cielené vyšetrenie"),
    ],
  },
  {
    title: "Očkovanie proti chrípke",
    shortcut: "oc",
    description: "Vrátane vyšetrenia pred očkovaním",
    tags: ["sumar-chr"],
    summary: "Očkovanie proti chrípke",
    sections: [
      note("o", "Bez teploty a príznakov infekcie, očkovanie možné."),
      vaccination("CHR", "Chrípka"),
      procedure("66", "Vyšetrenie pred očkovaním"),
      procedure("252", "Očkovanie"),
    ],
  },
];

/**
 * Keeps the order of the drafts. `sections` is taken out by name so that it doesn't end up in the
 * finished template.
 */
export const demoTemplates: DemoTemplate[] = drafts.map(
  ({ sections, type = hrTypes.examination, ...template }) => {
    // Built once and used twice, so the condition and the stored document come from the same
    // content.
    const data = content(sections);
    // The spread brings the title, shortcut, description and summary, and `tags` only where the
    // draft has them.
    return { ...template, type, if: offeringCondition(data), data };
  },
);
