/*
 * Builds the medical opinion on holding or carrying a firearm, with a numbered certificate, the
 * verdict and the patient's own statement of illnesses and medicines.
 */
import { NO_SPACE } from "../../../../shared/official-wording.ts";
import { Field, FieldDate, FieldList, FieldSequence } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { today } from "../rules.ts";

/**
 * The verdict has no default, so it stays open until chosen; its id 0 means unfit and must not be
 * read as unanswered. NO_SPACE is passed as the hint of both fields in the patient's statement.
 */
export const tDrzanieZbrane = () =>
  new Section("t-drzanie-zbrane", "Preukaz pre držanie zbrane", "", [
    new FieldSequence("EC", "Evidenčné číslo posudku", undefined, {
      name: "drzanie-zbrane",
      defaultPattern: "{RRRR}{MM}-{NNN}",
    }),
    new Field("pobyt", "Miesto pobytu").ofPatient(),
    new FieldList("sposobily", "Na držanie alebo nosenie strelnej zbrane a streliva je zdravotne", "", [
      { id: 1, label: "spôsobilý" },
      { id: 0, label: "nespôsobilý" },
    ]).onNextLine(),
    new Field("ochorenia", "prekonal/a som alebo mám tieto ochorenia (uveďte)", NO_SPACE).ofPatient(),
    new Field("lieky", "užívam pravidelne tieto lieky (uveďte)", NO_SPACE).ofPatient(),
    new FieldDate("datum", "Dátum").setDefault(today()),
  ]);
