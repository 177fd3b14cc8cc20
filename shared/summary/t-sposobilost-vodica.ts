import { cleanHtml } from "../clean-html.ts";
import type { SectionHelper } from "../hr-helper.ts";
import { latestCertificate } from "./certificate.ts";

/** What the driver may not drive, and what only with restrictions; nothing when both fields were left empty. */
function restrictions(section: SectionHelper): string | null {
  const fields = ["nesposobily", "obmedzene_sposobily"];
  const isUnrestricted = fields.every((name) => section.getField(name) && !section.print(name));
  if (isUnrestricted) return null;
  return `<span>${fields.map((name) => cleanHtml(section.print(name)) || "-").join("/")}`;
}

/** Fitness to drive. */
export const tSposobilostVodica = latestCertificate(
  "t-sposobilost-vodica",
  "Spôsobilosť vodiča",
  (section, hrId) => ({
    value: restrictions(section),
    data: { hrId, platiDo: section.getPropertyValueFromField("platny") },
  }),
);
