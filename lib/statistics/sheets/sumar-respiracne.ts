/*
 * Counts cases of respiratory disease by reporting week and age group, in three counters. The
 * query yields the diagnoses with the newest visits first and those of one visit together. Each
 * diagnosis is mapped to its counters, and a counter grows when the patient differs from the one
 * it counted last.
 */
import { field, type Report } from "../sheet.ts";
import { ageGroup, Buckets, inWindow, reportingDay } from "./weeks.ts";

interface Diagnosis {
  dg: string;
  den: string;
  narodeny: string | null;
  /** By his birth number, else by his id. */
  pacient: string;
}

type Counter = "celkom" | "lenChripka" | "komplikacie";

/**
 * J10.1 raises the total and the influenza count, J00 the total alone. J18 and J20.9 raise just
 * the complications, which are not part of the total.
 */
function countersOf(dg: string): Counter[] {
  if (/^J(09|10|11)/.test(dg)) return ["celkom", "lenChripka"];
  return dg.startsWith("J0") ? ["celkom"] : ["komplikacie"];
}

/** Respiratory diseases by weeks. */
export const sumarRespiracne: Report = ({ db, today }) => {
  const diagnoses = db.prepare(`
    SELECT vd.value_id_props_id AS dg, den(pr.rtime) AS den, den(pr.birthdate) AS narodeny,
      coalesce(nullif(pr.rc, ''), pr.id_) AS pacient
    FROM vd JOIN _pr pr ON pr.r_ = vd.r_
    WHERE (substr(vd.value_id_props_id, 1, 2) IN ('J0', 'J1') OR substr(vd.value_id_props_id, 1, 3) = 'J20')
      AND ${inWindow("den(pr.rtime)", today)}
    ORDER BY pr.rtime DESC, pacient`);
  const weeks = new Buckets<{ [column: string]: string | number }>();
  // Remembers the last patient for each counter of a week, with the week's own object as key. This
  // relies on the sorting: J10.1 and J00 of one visit come one after the other and add 1 to the
  // total, but a patient who returns after somebody else in the same week counts again.
  const counted = new Map<object, { [counter in Counter]?: string }>();
  for (const { dg, den, narodeny, pacient } of diagnoses.iterate() as IterableIterator<Diagnosis>) {
    const [kuDnu, vek] = [reportingDay(den), ageGroup(narodeny, den)];
    const week = weeks.get([kuDnu, vek], () => ({ kuDnu, vek, celkom: 0, lenChripka: 0, komplikacie: 0 }));
    const last = counted.get(week) ?? {};
    counted.set(week, last);
    for (const counter of countersOf(dg)) {
      // Several diagnoses of one visit are one case.
      if (last[counter] !== pacient) week[counter] = Number(week[counter]) + 1;
      last[counter] = pacient;
    }
  }
  return {
    name: "Respiračné hlásenie",
    source: weeks.all(),
    columns: {
      kuDnu: field("Ku dňu", "d"),
      vek: field("Skupina"),
      celkom: field("Celkom"),
      lenChripka: field("Z toho chrípka"),
      komplikacie: field("+ komplikácie"),
    },
  };
};
