/*
 * Turns each "vl" section of a record into one cluster, so a record without such sections gives an
 * empty list. The section's place in the list goes into its national id, so a change in the order
 * or choice of sections changes the ids.
 */
import type { SectionHelper } from "../../../../shared/hr-helper.ts";
import { oids } from "../../identifiers.ts";
import { chosenCode, type Mapper, nationalId, plainText, sectionsOf, urgency } from "../content.ts";
import { cluster, ENTRY, element, value } from "../items.ts";

/** A ticket without a date of its own holds for a year. */
function validity(vl: SectionHelper<"vl">): string {
  // A chosen date goes out as it was stored. Otherwise the last day is one short of a year: 10
  // March 2026 gives 9 March 2027. On the first of a month the day becomes 0, which Date turns
  // into the last day of the month before.
  const chosen = vl.getPropertyValueFromField("platnost");
  if (chosen) return String(chosen);
  const end = new Date();
  end.setFullYear(end.getFullYear() + 1, end.getMonth(), end.getDate() - 1);
  return end.toISOString();
}

/** The exchange tickets with which the patient goes to other doctors. */
export const odporucaneVysetrenie: Mapper = (record, context) =>
  sectionsOf(record, "vl").map((vl, place) => {
    // Only this element is left out when its text is empty; the others are written even without a
    // value.
    const information = plainText(vl.getValueFromField("patientInfo"));
    // Whatever isn't exactly "neodkladne", an empty choice included, counts as "bezne".
    const isUrgent = vl.getPropertyValueFromField("urgency") === "neodkladne";
    return cluster("Odporúčané vyšetrenie", `${ENTRY}/at0.14`, [
      element(
        "Druh špecializovaného útvaru",
        `${ENTRY}/at0.18`,
        value.code(chosenCode(vl, "druh", oids.departmentKinds)),
      ),
      element(
        "Odborné zameranie",
        `${ENTRY}/at0.23`,
        value.code(chosenCode(vl, "odbor", oids.professionalFocus)),
      ),
      element(
        "Požadované vyšetrenie",
        `${ENTRY}/at0.27`,
        value.text(plainText(vl.getValueFromField("text"))),
      ),
      element("Platnosť", `${ENTRY}/at0.31`, value.time(validity(vl))),
      ...(information
        ? [element("Informácia pre pacienta", `${ENTRY}/at0.35`, value.text(information))]
        : []),
      element(
        "Urgentnosť výmenného lístku",
        `${ENTRY}/at0.20`,
        value.code(urgency(isUrgent ? "neodkladne" : "bezne")),
      ),
      element(
        "Identifikátor výmenného lístku",
        `${ENTRY}/at0.26`,
        value.id(nationalId(record, context, place), oids.tickets),
      ),
    ]);
  });
