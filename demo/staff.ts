/** Who works in the demo practice. The roles within the identities stand in `config-pzs`. */
export const staff = [
  { username: "doktor", display: "MUDr. Katarína Lipová", what: "všeobecná lekárka pre dospelých" },
  { username: "pediater", display: "MUDr. Zuzana Gaštanová", what: "pediatrička" },
  { username: "internista", display: "MUDr. Peter Javor, PhD.", what: "internista" },
  { username: "sestra", display: "Mária Brezová", what: "sestra" },
  { username: "recepcia", display: "Jana Borová", what: "recepčná" },
  { username: "admin", display: "Správca", what: "správca" },
] as const;

/**
 * The owners repeat the `display` names of three members of `staff`, and no type ties the two
 * together: a name changed there has to be changed here too. The keys are not usernames: `adults`
 * goes with "doktor".
 */
export const doctors = {
  adults: { ownerId: "A90001020@P90001020101", owner: "MUDr. Katarína Lipová" },
  internist: { ownerId: "A90002001@P90001020101", owner: "MUDr. Peter Javor, PhD." },
  children: { ownerId: "A90003008@P90002008201", owner: "MUDr. Zuzana Gaštanová" },
} as const;
/**
 * Follows the keys above, so a doctor added there is accepted here at once.
 */
export type Doctor = keyof typeof doctors;
