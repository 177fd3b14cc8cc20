/*
 * Builds a cash receipt from a purpose, a document number and a date that defaults to today.
 * Purposes come from the configuration reached through the field.
 */
import { Field, FieldDate, FieldList, type ListItem } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { identityInfo } from "../app-data.ts";
import { today } from "../rules.ts";

/** What a receipt is made out for; the amounts stand in the item's id. */
const PURPOSES: ListItem[] = [
  {
    id: {
      price: "1.99",
      priceWithVat: "1.99",
      vat: "0",
      currency: "Eur",
      byWord: "jedno euro a (99 centov)",
    },
    label: "Úhrada za poskytnutie LSPP",
  },
];

/**
 * `PURPOSES` steps in only when the configuration is null or undefined; an empty configured list
 * stays empty.
 */
export const bPd = () =>
  new Section("b-pd", "Príjmový doklad", "", [
    new FieldList(
      "ucel",
      "Účel",
      "",
      (field: Field) => identityInfo(field).config?.receiptDocument ?? PURPOSES,
    ).allowUserOverride(),
    new Field("cislo_dokladu", "Poradové číslo dokladu").documentNumber(),
    new FieldDate("datum", "Dňa").setDefault(today()),
  ]);
