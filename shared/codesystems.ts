/** A diagnosis code in the form in which code lists have it as a key: "I20.0" gives "i200". */
export function normalizeKod(kod: string): string {
  // The dagger and asterisk of paired codes are no part of the code.
  return kod.toLowerCase().replace(/[^a-z0-9]/g, "");
}
