import type { Placeholder, XmlElement, XmlText } from "../xml.ts";

/** Identifier spaces and code lists of the national system. */
export const oids = {
  diagnoses: "1.3.158.00165387.100.10.25",
  specialisations: "1.3.158.00165387.100.10.34",
  departmentKinds: "1.3.158.00165387.100.10.37",
  professionalFocus: "1.3.158.00165387.100.10.39",
  urgency: "1.3.158.00165387.100.10.123",
  ehrSystems: "1.3.158.00165387.100.30.20",
  departments: "1.3.158.00165387.100.40.70",
  providers: "1.3.158.00165387.100.40.80",
  professionals: "1.3.158.00165387.100.40.90",
  patients: "1.3.158.00165387.100.40.110",
  records: "1.3.158.00165387.100.60.90",
  tickets: "1.3.158.00165387.100.60.110",
} as const;

/** Values that only the gateway knows: it puts them in the place of these before it passes a body on. */
export const placeholders = {
  patient: { placeholder: "ESID" },
  now: { placeholder: "NOW" },
  today: { placeholder: "TODAY" },
  professional: { placeholder: "IDZPr" },
  department: { placeholder: "IDOUPZS" },
  performer: { placeholder: "PERFORMER" },
  committer: { placeholder: "COMMITTER" },
  specialisation: { placeholder: "UserContextSpecialization" },
  specialisationText: { placeholder: "UserContextSpecialization.display" },
} satisfies { [name: string]: Placeholder };

/** The shape in which every identifier travels. */
export const identifier = (
  name: string,
  extension: XmlText,
  oid: string,
  attributes?: { [name: string]: string },
): XmlElement => [
  name,
  [
    ["extension", extension],
    ["root", [["oid", oid]]],
  ],
  attributes,
];

export const patientIdentifier = (name: string): XmlElement =>
  identifier(name, placeholders.patient, oids.patients);
