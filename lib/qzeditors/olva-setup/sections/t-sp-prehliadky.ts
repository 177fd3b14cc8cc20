/*
 * Builds the report for the social insurer's check-up and assessment examinations. Insurance and
 * sick-leave details come first, then a medical report in the lettered parts A, B and C. The
 * longer instructions are kept in constants because each serves a field twice, as its hint and as
 * its help.
 */
import { Field, FieldDate, FieldHtml, FieldLabel, FieldList } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { today } from "../rules.ts";

/**
 * Used for the history field, part A. Help texts elsewhere among these sections contain markup, so
 * avoid characters such as < in this wording.
 */
const HISTORY = "1, pracovná a sociálna 2, rodinná 3, osobná 4, súčasné zdravotné ťažkosti 5, súčasná liečba";
/**
 * Says what the objective findings, the first of the two fields lettered B, should contain.
 */
const FINDINGS =
  "celkový stav, podrobný popis príznakov chorôb, prípadne výsledok nutných odborných a laboratórnych vyšetrení podľa druhu ochorenia ak nie je priložené";
/**
 * Covers the second field lettered B, the functional examinations.
 */
const FUNCTIONS = "štádium a dynamizmus chorobných zmien s ohodnotením funkčných porúch";

/**
 * The insurance relation and the cause of sick leave offer a blank option with id null, so a
 * choice can be taken back; the type of examination has no such option. praceneschopny_do is
 * labelled just "do" and reads as the end of the period begun by the date before it, so the two
 * must stay adjacent. Only the request date is preset.
 */
export const tSpPrehliadky = () =>
  new Section("t-sp-prehliadky", "Sociálna poisťovňa - kontrolné a zisťovacie prehliadky", "", [
    new FieldList("typ", "Typ prehliadky", "", [
      { id: "zistovacia", label: "zisťovacia" },
      { id: "kontrolna", label: "kontrolná" },
    ]),
    new FieldDate("datum", "Dátum žiadosti o dávku").setDefault(today()),
    new FieldList("vztah", "Poistný vzťah", "", [
      { id: null, label: "" },
      { id: "zamestnany", label: "zamestnanec" },
      { id: "povinne_nemocensky", label: "povinne nemocenský poistená samostatne zarobkovo činná osoba" },
      { id: "dobrovolne_nemocensky", label: "dobrovoľne nemocenský poistená osoba" },
    ]),
    new Field("druh_cinnosti", "Druh zárobkovej činnosti").ofPatient(),
    new FieldDate("praceneschopny_od", "Dočasne práceneschopný od"),
    new FieldDate("praceneschopny_do", "do"),
    new FieldList("praceneschopny_pre", "pre", "", [
      { id: null, label: "" },
      { id: "choroba", label: "chorobu" },
      { id: "uraz", label: "úraz" },
      { id: "uraz_pracovny", label: "pracovný úraz" },
      { id: "choroba_povolanie", label: "chorobu z povolania" },
    ]),
    new FieldDate("podpora_do", "Podporné obdobie končí"),
    new FieldLabel("nalez", "Lekársky nález").heading(),
    new FieldHtml("anamneza", "A: Anamnéza", HISTORY).ofPatient().info(HISTORY),
    new FieldHtml("vysledky_nalezov", "B: Výsledky lekárskych nálezov  - objektívny nález", FINDINGS).info(
      FINDINGS,
    ),
    new FieldHtml("vysledky_vesetreni", "B: Výsledky funkčných vyšetrení", FUNCTIONS).info(FUNCTIONS),
    new FieldHtml("diagnoza", "C: Druh zdravotného postihnutia, rozhodujúca diagnóza"),
    new FieldHtml("ostatne_diagnozy", "Ostatné zdravotné postihnutia, ostatné diagnózy"),
    new Field("pocet_priloh", "Počet príloh"),
  ]);
