import { isOn } from "../scalar.ts";
import { latestCertificate } from "./certificate.ts";

/** Fitness to hold a weapon. */
export const tDrzanieZbrane = latestCertificate("t-drzanie-zbrane", "Držanie zbrane", (section) => ({
  value: isOn(section.getPropertyValueFromField("sposobily") ?? section.print("sposobily")) ? "+" : "-",
}));
