/** Codes are stored as texts and as numbers. */
const spellings = (code: string): string => (/^\d+$/.test(code) ? `'${code}', ${code}` : `'${code}'`);
export const oneOf = (...codes: string[]): string => `IN (${codes.map(spellings).join(", ")})`;

/** When a procedure was last done for the patient `p`. */
export const lastDone = (...codes: string[]): string =>
  `(SELECT max(naposledy) FROM _pvv WHERE p_ = p.id_ AND kod ${oneOf(...codes)})`;

/** Patients with valid diagnoses that begin so, each with their codes and the date of the last one. */
export const diagnosed = (...beginnings: string[]): string => `
  SELECT p_, group_concat(DISTINCT dg) AS dg, max(odo_dna) AS odo_dna, plati
  FROM _ptd
  WHERE plati IN (1, 2) AND substr(dg, 1, 3) IN (${beginnings.map((code) => `'${code}'`).join(", ")})
  GROUP BY p_`;

/** As a card index is sorted. */
export const byName = "abeceda(lastname), abeceda(firstname)";

/**
 * Records of some days, each with its day as `den`. Who types only a day as the time of a record means midnight, which
 * is the evening before by UTC.
 */
export const recordsWithin = (first: string, last: string): string => `
  SELECT *, den(time) AS den
  FROM _r
  WHERE time >= date('${first}', '-1 day') AND den(time) BETWEEN '${first}' AND '${last}'`;
