/*
 * Builds the informed-consent section from three switches and three rich-text parts. By their
 * hints, VD adds diagnoses to the reasons, while PV and R* add planned procedures and drugs to the
 * proposed course.
 */
import { FieldHtml, FieldSwitchX } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const tInformovanySuhlas = () =>
  new Section("t-informovany-suhlas", "Informovaný súhlas", "", [
    new FieldSwitchX("incVD", "VD", "k odôvodneniu pridá zoznam diagnóz z dekurzu"),
    new FieldSwitchX("incPV", "PV", "k postupu pridá zoznam plánovaných výkonov z dekurzu"),
    new FieldSwitchX("incR", "R*", "k postupu pridá zoznam liekov z dekurzu"),
    new FieldHtml("dovod", "na základe:", "dôvody pre získanie informovaného súhlasu pacianta"),
    new FieldHtml("postup", "návrh postupu:", "návrh postupu"),
    new FieldHtml("doplnok", "dodatok:", "dadatočné informácie"),
  ]);
