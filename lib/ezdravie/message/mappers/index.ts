import type { Mapper } from "../content.ts";
import { anamneza } from "./anamneza.ts";
import { casOdoslania } from "./cas-odoslania.ts";
import { casVysetrenia } from "./cas-vysetrenia.ts";
import { diagnostickyZaver } from "./diagnosticky-zaver.ts";
import { diagnozaPriOdoslani } from "./diagnoza-pri-odoslani.ts";
import { dispenzarizacia } from "./dispenzarizacia.ts";
import { odosielajuciLekar } from "./odosielajuci-lekar.ts";
import { odporucaneVysetrenie } from "./odporucane-vysetrenie.ts";
import { odporucanie } from "./odporucanie.ts";
import { popis } from "./popis.ts";
import { poziadavka } from "./poziadavka.ts";
import { urgentnost } from "./urgentnost.ts";

/** The items of the entry in the order in which the national schema wants them. */
export const mappers: Mapper[] = [
  casOdoslania,
  casVysetrenia,
  popis,
  anamneza,
  dispenzarizacia,
  odporucanie,
  urgentnost,
  diagnostickyZaver,
  odosielajuciLekar,
  diagnozaPriOdoslani,
  odporucaneVysetrenie,
  poziadavka,
];
