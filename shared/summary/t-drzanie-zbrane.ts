import { isOn } from "../scalar.ts";
import { latestCertificate } from "./certificate.ts";

/** Fitness to hold a weapon. Old records hold the label alone. */
export const tDrzanieZbrane = latestCertificate("t-drzanie-zbrane", "Držanie zbrane", (section) => {
  const opinion = section.getPropertyValueFromField("sposobily") ?? section.print("sposobily").trim();
  return { value: isOn(opinion) && !/^nesp/i.test(String(opinion)) ? "+" : "-" };
});
