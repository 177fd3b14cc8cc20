// Every code list, one line each.
export { Atc } from "./atc.ts";
export { Cinnost } from "./cinnost.ts";
export { Diagnoza } from "./diagnoza.ts";
export { Labvys } from "./labvys.ts";
export { Lekar } from "./lekar.ts";
export { Liek } from "./liek.ts";
export { Ockovanie } from "./ockovanie.ts";
export { Odbornost } from "./odbornost.ts";
export { Pomocka } from "./pomocka.ts";
export { Potravina } from "./potravina.ts";
export { Psc } from "./psc.ts";
export { Pzs } from "./pzs.ts";
export { Stat } from "./stat.ts";
export { Vykon } from "./vykon.ts";
export { Zameranie } from "./zameranie.ts";
