import { addMonths, startOfDay } from "../date-math.ts";
import type { SectionHelper } from "../hr-helper.ts";
import { escapeHtml } from "../html-text.ts";
import { mayPrescribe } from "../odbornost.ts";
import { asText, isOn } from "../scalar.ts";
import { toDate } from "../time-helper.ts";
import { codeOf } from "./sections.ts";
import { getValidatorStore } from "./store.ts";

/** Months for which a specialist's recommendation counts. */
const PERIOD = 12;

/** Restriction codes of the item: a list, or one text of the older code lists. */
function restrictionsOf(section: SectionHelper): string[] {
  const field = section.getField("id");
  if (!field) return [];
  const list = field.getPropertyAsArray("po");
  const codes = list.length > 0 ? list : asText(field.getProperty("po")).split(",");
  return codes.map((code) => asText(code).trim()).filter(Boolean);
}

function checkRecommendation(section: SectionHelper, isAid: boolean): string | undefined {
  const recommendedDate = asText(section.getPropertyValueFromField("recommendedDate"));
  const isRecommended = section.getValueFromField("recommendedBy") && recommendedDate;
  if (!isRecommended && !isOn(section.getPropertyValueFromField("force"))) {
    return (
      `predpis ${isAid ? "na pomôcku " : ""}${escapeHtml(codeOf(section))} má preskripčné obmedzenia, ` +
      "nezadali ste odporúčajúcého lekára alebo dátum odporúčania, " +
      'ak si želáte pokračovať nastavte vynútený zápis na "áno"'
    );
  }
  const willNotCount = `predpis ${isAid ? "na pomǒcku " : ""}nebude platný`;
  if (recommendedDate && toDate(recommendedDate) < addMonths(new Date(), -PERIOD)) {
    return `dátum odporúčania je starší ako ${PERIOD} mesiacov, ${willNotCount}`;
  }
  const untilDate = asText(section.getPropertyValueFromField("untilDate"));
  if (untilDate && startOfDay(untilDate) < startOfDay(new Date())) {
    return `platnosť odporúčania vypršala, ${willNotCount}`;
  }
  return undefined;
}

/** Some drugs and aids may be prescribed only by certain specialists or on their recommendation. */
export function checkPrescribingRestrictions(sections: SectionHelper[], isAid = false): void {
  const info = getValidatorStore().currentUserIdentity()?.info;
  const error = sections
    .filter((section) => !mayPrescribe(info, restrictionsOf(section)))
    .map((section) => checkRecommendation(section, isAid))
    .findLast(Boolean);
  if (error) throw new Error(error);
}
