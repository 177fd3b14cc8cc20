import data from "./cs799.json" with { type: "json" };

/**
 * The list of selected diseases: diagnosis, as `normalizeKod` writes it, to the
 * number that batch 799a reports. A code counts only in the form listed.
 * `scripts/import-cs799.ts` replaces the data by a published list.
 */
export const cs799: { readonly [kod: string]: number | undefined } = data;
