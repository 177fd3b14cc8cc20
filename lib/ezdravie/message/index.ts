/*
 * Turns a stored visit into the element tree of one XML message. The visit is wrapped once as a
 * record, and each mapper reads that record with the context and returns its items, which become
 * the last children of the entry in the order of the list. The entry then goes into a single
 * composition inside the extract. A record without a valid creation time yields no message, since
 * nationalId throws.
 */
import { HrHelper, type RecordDocument } from "../../../shared/hr-helper.ts";
import type { XmlElement } from "../../xml.ts";
import { identifier, oids, patientIdentifier, placeholders } from "../identifiers.ts";
import { type MessageContext, nationalId, ownSpecialisation } from "./content.ts";
import { coded, ENTRY, simpleText, structural, timeStamp } from "./items.ts";
import { mappers } from "./mappers/index.ts";

const xsi = { "xmlns:xsi": "http://www.w3.org/2001/XMLSchema-instance" };

/**
 * A visit as the national system takes it: an extract of the health record with one entry, the record of a
 * specialist's examination. The gateway fills in what only it knows.
 */
export function examinationMessage(visit: RecordDocument, context: MessageContext): XmlElement {
  const record = new HrHelper(visit);
  const ehrSystem = identifier("ehr_system", context.ehrSystem, oids.ehrSystems);
  // A mapper with nothing to say returns an empty array, which flatMap drops, so a record without
  // history sections gets no history item.
  const entry: XmlElement = [
    "content",
    [
      simpleText("name", "Záznam o vyšetrení - Specialization: Záznam o odbornom vyšetrení"),
      ["archetype_id", `${ENTRY}/at0000.1`],
      identifier("rc_id", nationalId(record, context), oids.records),
      ["synthesised", "false"],
      ["sensitivity", String(context.citlivostVysetrenia)],
      [
        "feeder_audit",
        [
          ehrSystem,
          timeStamp("time_committed", placeholders.now),
          identifier("committer", placeholders.committer, oids.professionals),
          structural("version_status", "VER01"),
        ],
      ],
      ["uncertainty_expressed", "false"],
      [
        "info_provider",
        [
          coded("function", ownSpecialisation),
          identifier("performer", placeholders.performer, oids.professionals),
          // Spelled as the national schema has it.
          identifier("healthcare_facillity", placeholders.department, oids.departments),
        ],
      ],
      ...mappers.flatMap((map) => map(record, context)).map((item) => item("items")),
    ],
    { ...xsi, "xsi:type": "ENTRY" },
  ];
  // Taken apart to put the xsi declaration beside the xsi:type that simpleText sets without
  // declaring the prefix.
  const [name, title, type] = simpleText("name", "DefaultComposition");
  return [
    "EHR_EXTRACT",
    [
      ehrSystem,
      patientIdentifier("subject_of_care"),
      timeStamp("time_created", placeholders.now),
      ["rm_id", "EN13606"],
      ["all_compositions", [[name, title, { ...xsi, ...type }], ["synthesised", "true"], entry]],
    ],
    { xmlns: "CEN/13606/RM", ...xsi },
  ];
}
