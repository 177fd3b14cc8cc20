/*
 * Builds the section "ab", which asks about smoking, alcohol, coffee and drugs. Each of the four
 * groups opens with a list on a new line, and the fields after it consult that list through
 * `showIf(chosen(...))`. Ids mean the same in all groups, 0 for no, 1 for yes and 2 for a former
 * user, while alcohol adds 3 for occasional use. Choosing 1 admits amount, starting date and note;
 * 2 admits the abstinence date as well.
 */
import { Field, FieldDate, FieldList, FieldN } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen } from "../rules.ts";

/**
 * The condition is added by the caller, because it names a different list in each group.
 */
const began = (name: string) =>
  new FieldDate(name, "začal užívať od", "dátum odkedy začal pacient požívať dané množstvo").yearWillDo();
const gaveUp = (name: string) =>
  new FieldDate(name, "abstinuje od", "dátum od kedy pacient začal abstinovať").yearWillDo();

/**
 * The ids given to `chosen` have to match the list named beside them. Alcohol 3 admits only
 * "alkpoznamka", without amount or dates. The `notIn` pattern matches text starting with "krab" or
 * "bal" in either case, such as "Balenie", since cigarettes are counted in pieces.
 */
export const ab = () =>
  new Section("ab", "Abúzy", "", [
    new FieldList("fajciar", "Fajčiar", "", [
      { id: "0", label: "Nie" },
      { id: "1", label: "Áno" },
      { id: "2", label: "Ex-fajčiar" },
    ]).onNextLine(),
    new FieldN("cigariet", "denná dávka(počet cigariet)", "udajte v kusoch")
      .notIn(/^(?:krab|bal)/i)
      .showIf(chosen("fajciar", 1, 2)),
    began("fajciardlzka").showIf(chosen("fajciar", 1, 2)),
    gaveUp("fajciarexdate").showIf(chosen("fajciar", 2)),
    new Field("fajciarpoznamka", "poznámka").showIf(chosen("fajciar", 1, 2)),
    new FieldList("alkohol", "Alkohol", "", [
      { id: "0", label: "Nie" },
      { id: "1", label: "Áno - závislosť" },
      { id: "2", label: "Ex-alkoholik" },
      { id: "3", label: "Príležitostne" },
    ]).onNextLine(),
    new FieldN(
      "alkdavka",
      "denná dávka(v jednotkách alkoholu)",
      "1 jednotka = 10 g absolutného (100%) etanolu",
    ).showIf(chosen("alkohol", 1, 2)),
    began("alkdlzka").showIf(chosen("alkohol", 1, 2)),
    gaveUp("alkexdate").showIf(chosen("alkohol", 2)),
    new Field("alkpoznamka", "poznámka").showIf(chosen("alkohol", 1, 2, 3)),
    new FieldList("kava", "Káva", "", [
      { id: "0", label: "Nie" },
      { id: "1", label: "Áno" },
      { id: "2", label: "Ex-kavičkár" },
    ]).onNextLine(),
    new FieldN("kavadavka", "denná dávka(počet espress)", "zadajte equivalent počtu espress").showIf(
      chosen("kava", 1, 2),
    ),
    began("kavadlzka").showIf(chosen("kava", 1, 2)),
    gaveUp("kavaexdate").showIf(chosen("kava", 2)),
    new Field("kavapoznamka", "poznámka").showIf(chosen("kava", 1, 2)),
    new FieldList("drogy", "Drogy", "", [
      { id: "0", label: "Nie" },
      { id: "1", label: "Áno" },
      { id: "2", label: "Ex-užívateľ" },
    ]).onNextLine(),
    new FieldN("drogydavka", "denná dávka(číselne)").showIf(chosen("drogy", 1, 2)),
    began("drogydlzka").showIf(chosen("drogy", 1, 2)),
    gaveUp("drogyexdate").showIf(chosen("drogy", 2)),
    new Field("drogypoznamka", "poznámka").showIf(chosen("drogy", 1, 2)),
  ])
    .once()
    .useLastValue();
