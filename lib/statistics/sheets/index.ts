import type { Report } from "../sheet.ts";
import { chybneRc } from "./chybne-rc.ts";
import { duplicitnyPacient } from "./duplicitny-pacient.ts";
import { fob } from "./fob.ts";
import { hypertonici } from "./hypertonici.ts";
import { lieky } from "./lieky.ts";
import { lipidemia } from "./lipidemia.ts";
import { lv } from "./lv.ts";
import { poctInr } from "./poct-inr.ts";
import { pomocky } from "./pomocky.ts";
import { preventivky } from "./preventivky.ts";
import { recovery } from "./recovery.ts";
import { sumarOckovanie } from "./sumar-ockovanie.ts";
import { sumarRespiracne } from "./sumar-respiracne.ts";
import { tetanus } from "./tetanus.ts";
import { userPerformance } from "./user-performance.ts";
import { vykony } from "./vykony.ts";

/** All overviews by the names under which workbooks ask for them. */
export const reports: { [name: string]: Report } = {
  vykony,
  lieky,
  "chybne-rc": chybneRc,
  "duplicitny-pacient": duplicitnyPacient,
  lv,
  preventivky,
  fob,
  hypertonici,
  "poct inr": poctInr,
  lipidemia,
  tetanus,
  "user-performance": userPerformance,
  pomocky,
  recovery,
  "sumar-respiracne": sumarRespiracne,
  "sumar-ockovanie": sumarOckovanie,
};
