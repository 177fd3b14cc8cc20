/*
 * Builds the form of a medical opinion on fitness for a particular job. Two choices steer it: the
 * kind of employer decides which identification fields appear, and the conclusion decides which
 * explanation is asked for. The conditions refer to fields and options by their string ids, so
 * those ids have to agree within the section.
 */
import { WORK_CATEGORIES } from "../../../../shared/official-wording.ts";
import { Field, FieldList, FieldSequence } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen } from "../rules.ts";

/**
 * Choosing "pravnik" shows the business name and seat, "podnikatel" shows the personal name and
 * place of business, and "fizycka_osoba" shows none of the four. Three of the five conclusions
 * open a text field of their own; "sposobily" and "nesposobily_dlhodobo" open none. The
 * explanation fields are named after the option with "_info" added, but the link is made by the
 * condition alone, so renaming an option means changing its condition too. The work categories
 * text is handed over twice, as the field's third argument and through info().
 */
export const tVykonCinnosti = () =>
  new Section("t-vykon-cinnosti", "Posudok o zdravotnej spôsobilosti na výkon konkretnej činnosti", "", [
    new FieldSequence("EC", "Evidenčné číslo posudku", undefined, {
      name: "vykon-cinnosti",
      defaultPattern: "{RRRR}{MM}-{NNN}",
    }),
    new FieldList("zamestnavatel", "Údaje o zamestnávateľovi", "", [
      { id: "pravnik", label: "Zamestnávateľ je právnická osoba" },
      { id: "podnikatel", label: "Zamestnávateľ je fyzická osoba, podnikateľ" },
      { id: "fizycka_osoba", label: "Fyzická osoba – podnikateľ, ktorý nezamestnáva iné fyzické osoby" },
    ]),
    new Field("obchodne_meno", "Obchodné meno a právna forma").showIf(chosen("zamestnavatel", "pravnik")),
    new Field("sidlo", "Sídlo").showIf(chosen("zamestnavatel", "pravnik")),
    new Field("meno_priezvisko", "Meno a priezvisko").showIf(chosen("zamestnavatel", "podnikatel")),
    new Field("miesto_podnikania", "Miesto podnikania").showIf(chosen("zamestnavatel", "podnikatel")),
    new Field("profesia", "Profesia - pracovné zaradenie - posudzovaná práca"),
    new Field("faktory_prace", "Faktory práce a pracovného prostredia"),
    new Field(
      "kategoria",
      "Kategória práce pre jednotlivé faktory práce a pracovného prostredia",
      WORK_CATEGORIES,
    ).info(WORK_CATEGORIES),
    new FieldList("zaver", "Záver posudku", "", [
      { id: "sposobily", label: "Spôsobilý na výkon posudzovanej práce" },
      {
        id: "sposobily_docasne_obmedzenie",
        label: "Spôsobilý na výkon posudzovanej práce s dočasným obmedzením",
      },
      {
        id: "sposobily_trvale_obmedzenie",
        label: "Spôsobilý na výkon posudzovanej práce s trvalým obmedzením",
      },
      { id: "nesposobily_docasne", label: "Dočasne nespôsobilý na výkon posudzovanej práce" },
      { id: "nesposobily_dlhodobo", label: "Dlhodobo nespôsobilý na výkon posudzovanej práce" },
    ]),
    new Field(
      "sposobily_docasne_obmedzenie_info",
      "uviesť pracovné operácie, ktoré nemôže vykonávať a časové obmedzenie",
    ).showIf(chosen("zaver", "sposobily_docasne_obmedzenie")),
    new Field("sposobily_trvale_obmedzenie_info", "uviesť pracovné operácie, ktoré nemôže vykonávať").showIf(
      chosen("zaver", "sposobily_trvale_obmedzenie"),
    ),
    new Field("nesposobily_docasne_info", "uviesť časové obmedzenie").showIf(
      chosen("zaver", "nesposobily_docasne"),
    ),
  ]);
