/*
 * Builds the settings of one identity: a heading with its roles, the basic data, then the sections
 * for services, price lists, laboratories and prescription limits. Each section code starts with
 * the identity's code, so that several identities fit in one form.
 */
import { FieldFiles } from "../../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import type { UserIdentity } from "../../reducers/current-user.ts";
import { choice, text } from "./fields.ts";
import { laboratories } from "./laboratories.ts";
import { priceLists } from "./price-lists.ts";
import { services } from "./services.ts";

/**
 * Ids are text because of the leading zeros. A stored "001" is not among them, and choice() then
 * adds it to the list.
 */
const specializations = [
  { id: "020", label: "všeobecný lekár (dospelí)" },
  { id: "008", label: "všeobecný lekár (deti)" },
  { id: "009", label: "gynekológ" },
  { id: "A", label: "diabetológ" },
  { id: "B", label: "rehabilitácia" },
  { id: "C", label: "RTG a SVLZ" },
  { id: "D", label: "ADOS" },
  { id: "E", label: "urológ" },
  { id: "F", label: "oftalmológ" },
  { id: "G", label: "iné" },
];

/** All that a doctor has set in one practice. Whoever is no administrator there may read it. */
export function identitySections(code: string, { roles, info }: UserIdentity): Section[] {
  const config = info.config ?? {};
  const { prescrObmedzenia } = config;
  // Only a path is stored, while the field holds a map of files: the path goes in as its file f0,
  // and no stamp is an empty map.
  const stamp = new FieldFiles("stamp", "pečiatka", "Obrázok pečiatky, najviac 1000 × 1000 bodov")
    .validator({ fn: "smallImage", width: 1000, height: 1000 })
    .setDefault(info.stamp ? { props: { f0: { path: info.stamp } } } : {});
  const sections = [
    new Section(code, "", "", [
      text("name", "Názov indentity", info.name),
      choice("specialization", "Špecializácia ambulancie", specializations, info.specialization, ""),
      stamp,
    ]),
    ...services(code, config),
    ...priceLists(code, config),
    ...laboratories(code, config),
    new Section(`${code}prescrObmedzenia`, "Preskripčné obmedzenia ignoruj pre špecializácie", "", [
      text("prescrObmedzenia", "", Array.isArray(prescrObmedzenia) ? prescrObmedzenia.join(",") : ""),
    ]),
  ];
  // Runs once all sections are put together, so that the fields from the other builders are locked
  // too.
  if (!roles.includes("admin")) {
    for (const field of sections.flatMap(({ fields }) => fields)) field.readonly(true, "Mení to správca");
  }
  const title = escapeHtml(`Identita ${code} oprávnenia: ${roles.join(", ")}`);
  // Codes with "g-" are headings: changedFields() passes them on whole, and hasChanges() doesn't
  // count them.
  return [new Section(`g-${code}`, title).makeGroupable(), ...sections];
}
