/*
 * Builds a stroke-risk form section whose total adds up the points of seven answers. Age and
 * gender take their starting points from the current patient, the other risks are switched by
 * hand, and the locked total is calculated from the answers named in one shared list.
 */
import { asNumber } from "../../../../shared/scalar.ts";
import { getAge } from "../../../../shared/time-helper.ts";
import type { SectionData } from "../../data/index.ts";
import { type Field, FieldN, FieldSwitch, FieldSwitchLogical } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { propValue } from "../rules.ts";

function pointsForAge(field: Field): number | undefined {
  // The patient may be absent, so the optional chaining turns a missing patient into undefined.
  const birthDate = field.getAppData("currentPatient")()?.birthDate;
  // Unknown is kept apart from 0: without a birth date no option is proposed, while 0 would claim
  // the youngest group.
  if (!birthDate) return undefined;
  const age = getAge(birthDate);
  // The higher limit has to be tested first, or an 80-year-old would stop at 65 and get 1. Ages
  // 75, 74, 65 and 64 give 2, 1, 1 and 0, which match the option ids of the age switch.
  return age >= 75 ? 2 : age >= 65 ? 1 : 0;
}

function pointsForGender(field: Field): number | undefined {
  const gender = field.getAppData("currentPatient")()?.gender;
  // A missing gender is passed on as it is, so no option is proposed; "female" gives 1 and another
  // filled value gives 0.
  return gender && (gender === "female" ? 1 : 0);
}

/**
 * These strings must equal the field names in the section below. The list is both what the total
 * watches and what it adds up, so a new risk has to be entered here as well as among the fields.
 * The total itself must stay out, or it would feed its own sum.
 */
const RISKS = [
  "vek",
  "pohlavie",
  "hypertenzia",
  "diabet",
  "prekonana_cmp",
  "srdcove_zlyhavanie",
  "ateroskleroza",
];

/**
 * Option ids are the points, so no table of weights is needed. A woman of 70 with a previous
 * stroke gets 1 + 1 + 2 = 4 when the other risks count 0.
 */
const sumOfPoints = (data: SectionData) =>
  RISKS.reduce((sum, name) => sum + asNumber(propValue(data, name)), 0);

/**
 * A previous stroke is a switch with its own ids because it weighs 2 points, and it starts at 0.
 * The total is locked, so its value comes from the calculation over the risks and not from typing.
 */
export const tStratifikaciaCmp = () =>
  new Section("t-stratifikacia-cmp", "Stratifikácia CMP", "", [
    new FieldSwitch("vek", "Vek", "", [
      { id: 2, label: ">= 75r" },
      { id: 1, label: ">= 65r" },
      { id: 0, label: "<= 64r" },
    ]).setDefault(pointsForAge),
    new FieldSwitch("pohlavie", "Pohlavie", "", [
      { id: 1, label: "Žena" },
      { id: 0, label: "Muž" },
    ]).setDefault(pointsForGender),
    new FieldSwitchLogical("hypertenzia", "Hypertenzia  (aj v anamnéze a liečbe)"),
    new FieldSwitchLogical("diabet", "Diabetik"),
    new FieldSwitch("prekonana_cmp", "Prekonaná cievna mozgová príhoda", "", [
      { id: 2, label: "áno" },
      { id: 0, label: "nie" },
    ]).setDefault(0),
    new FieldSwitchLogical("srdcove_zlyhavanie", "Srdcové zlyhávanie (aj v anamnéze a liečbe)"),
    new FieldSwitchLogical("ateroskleroza", "Ateroskleróza iných tepien (srdce, končatiny, aorta) "),
    new FieldN("pocet", "Spolu počet bodov").setLock().setDefault(0).setCalc(RISKS, sumOfPoints),
  ]).findings();
