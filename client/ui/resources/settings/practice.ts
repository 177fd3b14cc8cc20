/*
 * Builds the settings of one practice: a heading, a section with its names, numbers and addresses,
 * and one for eČasenka where the practice has it. Values come from the stored record by field
 * name, and absent ones leave their fields empty.
 */
import { FieldAddress } from "../../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import { password, text } from "./fields.ts";

/** A practice as its administrators get it. */
export interface PracticeSettings {
  config?: { ecasenka?: { key?: string } };
  /**
   * Values are unknown on purpose: text() and String() turn them into what the fields show.
   */
  [name: string]: unknown;
}

export function practiceSections(code: string, stored: PracticeSettings): Section[] {
  const address = (name: string, label: string, prefix: string) => {
    // The prefix chooses between two addresses in one flat record: "reg_" reads reg_street,
    // reg_city and reg_zip. An absent part becomes empty text.
    const [street, city, zip] = ["street", "city", "zip"].map((part) => String(stored[prefix + part] ?? ""));
    return new FieldAddress(name, label).setDefault({ props: { street, city, zip } });
  };
  // An empty object is enough for the section to appear, then with an empty key. The secret is
  // never filled in, even when one is stored.
  const ecasenka = stored.config?.ecasenka;
  return [
    new Section(`g-${code}`, `Poskytovateľ zdravotnej starostlivosti: ${escapeHtml(code)}`).makeGroupable(),
    new Section(code, "", "", [
      text("name", "Názov PZS", stored["name"]),
      text("name_short", "Skrátene meno", stored["name_short"]),
      address("address", "Adresa", ""),
      text("ico", "IČO", stored["ico"]),
      text("dic", "DIČ", stored["dic"]),
      text("icdph", "IČ DPH", stored["icdph"]),
      text("vz", "Vyššia zložka", stored["vz"]),
      text("authority", "Schvaľovateľ", stored["authority"]),
      text("reg_name", "Registrované meno", stored["reg_name"]),
      address("reg_address", "Registrovaná adresa", "reg_"),
      text("odborny_zastupca_name", "Meno odborného zastupcu", stored["odborny_zastupca_name"]),
      text("odborny_zastupca_kod", "Kód odborného zastupcu", stored["odborny_zastupca_kod"]),
    ]),
    ...(ecasenka
      ? [
          new Section(`${code}ecasenka`, "eČasenka", "", [
            text("key", "Kľúč", ecasenka.key),
            password("secret", "Tajný kód"),
          ]),
        ]
      : []),
  ];
}
