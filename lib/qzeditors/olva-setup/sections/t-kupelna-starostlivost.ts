/*
 * Builds the proposal for spa treatment, following the layout of a form. Label fields divide it
 * into urgency, medical report, mobility and laboratory results, and the fields after each label
 * belong to it, so the order of the list matters.
 */
import {
  Field,
  FieldDate,
  FieldHtml,
  FieldLabel,
  FieldList,
  FieldSearch,
  FieldSwitchLogical,
  FieldSwitchX,
} from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * The main diagnosis expands history under "vd", not under this section's own key. Urgency and
 * mobility are separate switches, not lists, so more than one can be set. Some labels make sense
 * only beside their neighbour: "a" joins the two group numbers and "/" separates FW_1 from FW_2.
 * The date has no default here.
 */
export const tKupelnaStarostlivost = () =>
  new Section("t-kupelna-starostlivost", "Návrh na kúpeľnu starostlivosť", "", [
    new Field("skupina_1", "Identifikačná skupina - číslo"),
    new Field("skupina_2", "a"),
    new FieldSearch("hlavna_diagnoza", "Hlavná diagnóza", "", ["diagnoza"], "@diagnoza ")
      .onNextLine()
      .expandHistory("vd"),
    new Field("vedla_diagnozy", "Vedľajšie diagnózy"),
    new FieldList("starostlivost", "Kúpeľná starostlivosť", "", [
      { id: "ustavna", label: "ústavná" },
      { id: "ambulantna", label: "ambulantná" },
      { id: "detska", label: "detská" },
    ]),
    new FieldLabel("naliehavost_label", "Stupeň naliehavosti").onNextLine(),
    new FieldSwitchX("naliehavost_1", "1"),
    new FieldSwitchX("naliehavost_2", "2"),
    new FieldSwitchLogical("sprievodca", "Sprievodca pre pobyt"),
    new FieldLabel("sprava", "Lekárska správa").heading(),
    new FieldLabel("stav_label", "Pacienti"),
    new FieldSwitchX("chodiacy", "chodiaci"),
    new FieldSwitchX("mobilny", "mobilní pomocou barlí"),
    new FieldSwitchX("na_voziku", "na vozíku "),
    new FieldHtml("anamneza", "Anamnéza a terajšie ochorenie").ofPatient().onNextLine(),
    new FieldLabel("dopln_vysetrenie", "Laboratórne a doplňujúce vyšetrenia").onNextLine(),
    new FieldDate("datum", "Dátum"),
    new Field("FW_1", "FW").ofPatient(),
    new Field("FW_2", "/").ofPatient(),
    new Field("moc", "Moč").ofPatient(),
    new Field("KO", "KO").ofPatient(),
    new FieldHtml("ine", "Iné"),
    new FieldHtml("EKG", "EKG"),
    new FieldHtml("nalez", "Objektívny nález so zhodnotením funkčného stavu"),
    new Field("zdovodnenie", "Zdôvodnenie spriedvodcu pre pobyt"),
  ]);
