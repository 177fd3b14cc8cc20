/*
 * Records an ECG in plain text fields, with a yes or no only for "Hypert. LK". Units such as ms
 * stand in the labels, so the values are entered without them.
 */
import { Field, FieldBool } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const ekg = () =>
  new Section("ekg", "EKG vyšetrenie", "", [
    new Field("rytmus", "Rytmus:"),
    new Field("fr", "FR (/min):"),
    new Field("ax", "ax:"),
    new Field("pq", "PQ (ms):"),
    new Field("qrs", "QRS (ms):"),
    new Field("qt", "QT:"),
    new Field("qtcb", "QTcB:"),
    new Field("rs", "R/S(v):"),
    new Field("st", "ST:"),
    new Field("t", "T:"),
    new FieldBool("hlk", "Hypert. LK:", "nad 115g na m2"),
    new Field("poznamka", "Poznámka:"),
    new Field("zaver", "Záver:"),
  ]).useLastValue();
