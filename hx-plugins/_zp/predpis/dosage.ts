import type { FieldHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { asText } from "../../../shared/scalar.ts";

/** What is prescribed: a drug, a medical aid, or a preparation that the pharmacy makes. */
export type PrescriptionKind = "liek" | "pomocka" | "ml";

const asRecommended = "D.S. podľa doporučenia";

/** Numbers that say how often: those types tell it in words alone. */
const inWords = ["VAR", "AMM", "DOP", "ROZ", "RAD"];

const given = (value: unknown): unknown => (value === 0 || asText(value) === "" ? undefined : value);

function dosageOfDrug(schedule: FieldHelper | false): object {
  const text = schedule ? htmlToText(schedule.getValue()) : "";
  const property = (name: string) => (schedule ? schedule.getProperty(name) : undefined);
  const type = asText(property("type"));
  const common = {
    DobaLiecby: given(property("forDays")),
    Poznamka: given(property("text")),
    PrepisDavkovania: given(text),
  };
  // Typed freely: the insurer takes it as what the doctor has advised.
  if (!type)
    return text ? { ...common, TypDavkovania: "RAD", PrepisDavkovania: `dľa rady, ${text}` } : common;
  if (inWords.includes(type)) return { ...common, TypDavkovania: type };

  const parts = ["parts_morning", "parts_noon", "parts_evening", "parts_sleepTime"];
  const amounts =
    type === "PEV2"
      ? {
          DenneDavkovanie2: {
            PocetJednotiek: property("unitsperhour"),
            OpakovanieVHodinach: property("hours"),
          },
        }
      : { DenneDavkovanie1: { DenneDavkovanie1: parts.map((part) => given(property(part)) ?? 0) } };
  return {
    ...common,
    ...amounts,
    TypDavkovania: "PEV",
    JednotkaDavkovania: given(property("unit_id")),
    SposobPodania: given(property("way_id")),
    Periodicita: given(property("period_id")),
  };
}

/** The element `Davkovanie` of a prescription. */
export function dosageOf(kind: PrescriptionKind, section: SectionHelper): object {
  if (kind === "liek") return dosageOfDrug(section.getField("schedule"));
  const reason = kind === "pomocka" ? htmlToText(section.print("reason")) : "";
  return { TypDavkovania: "DOP", Poznamka: given(reason), PrepisDavkovania: asRecommended };
}
