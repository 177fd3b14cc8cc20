import { oids, placeholders } from "../../identifiers.ts";
import { firstOf, type Mapper, ownSpecialisation } from "../content.ts";
import { cluster, ENTRY, element, value, ZPRAC } from "../items.ts";

/** For a patient sent by a doctor. The national system wants the writing doctor here, not the one who sent him. */
export const odosielajuciLekar: Mapper = (record) => {
  if (firstOf(record, "od")?.getPropertyValueFromField("reason") !== "O") return [];
  return [
    cluster("Odosielajúci lekár", `${ENTRY}/at0200`, [
      element(
        "Identifikácia ZPrac",
        `${ZPRAC}/at0002`,
        value.id(placeholders.professional, oids.professionals),
      ),
      element("Identifikácia OÚ PZS", `${ZPRAC}/at0007`, value.id(placeholders.department, oids.departments)),
      element("Špecializácia lekára", `${ZPRAC}/at0012`, value.code(ownSpecialisation)),
    ]),
  ];
};
