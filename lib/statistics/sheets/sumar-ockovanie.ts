/*
 * Counts vaccinations by reporting week, kind, gender and age group. The query gives one row for
 * each vaccination, with the day it was given or, where that is blank, the day of the record. The
 * loop finds the bucket for the row and adds one, and the buckets become the rows of the sheet.
 */
import { field, type Report } from "../sheet.ts";
import { ageGroup, Buckets, inWindow, reportingDay } from "./weeks.ts";

interface Vaccination {
  kod: string;
  ockovanie: string;
  den: string;
  gender: string | null;
  narodeny: string | null;
}

/** Vaccinations by weeks. */
export const sumarOckovanie: Report = ({ db, today }) => {
  const vaccinations = db.prepare(`
    WITH podane AS (
      SELECT CAST(oc.value_id_props_id AS TEXT) AS kod, text(oc.value_id_value) AS ockovanie,
        den(coalesce(nullif(oc.value_datum_props_propvalue, ''), pr.rtime)) AS den,
        pr.gender, den(pr.birthdate) AS narodeny, pr.rtime
      FROM oc JOIN _pr pr ON pr.r_ = oc.r_
    )
    SELECT * FROM podane WHERE ockovanie <> '' AND ${inWindow("den", today)} ORDER BY rtime DESC, ockovanie`);
  const weeks = new Buckets<{ [column: string]: string | number }>();
  for (const {
    kod,
    ockovanie,
    den,
    gender,
    narodeny,
  } of vaccinations.iterate() as IterableIterator<Vaccination>) {
    const kuDnu = reportingDay(den);
    // CHR is counted for both genders together. Otherwise anything but "male", an empty gender
    // too, goes to the women.
    const pohlavie = kod === "CHR" ? "*" : gender === "male" ? "muž" : "žena";
    // The age is taken on the day of vaccination, not today.
    const vek = kod === "T" ? "*" : ageGroup(narodeny, den);
    // The starting row is made with a zero, so the first vaccination is added below like the
    // others.
    const week = weeks.get([ockovanie, kuDnu, pohlavie, vek], () => ({
      kuDnu,
      ockovanie,
      pohlavie,
      vek,
      celkom: 0,
    }));
    week["celkom"] = Number(week["celkom"]) + 1;
  }
  return {
    name: "Vykonané očkovanie obyvateľstva",
    source: weeks.all(),
    columns: {
      kuDnu: field("Ku dňu", "d"),
      ockovanie: field("Typ očkovania"),
      pohlavie: field("Pohlavie"),
      vek: field("Skupina"),
      celkom: field("Celkom"),
    },
  };
};
