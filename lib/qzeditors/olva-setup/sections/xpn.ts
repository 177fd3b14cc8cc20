/*
 * Builds the section that ends a sick leave and proposes the number of the certificate found in
 * the same record.
 */
import { FieldDate, FieldSearchHistory } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/** The certificate that the same record opens. */
function numberOfFirstPn(field: FieldSearchHistory): string | undefined {
  // A field without a parent or editor, or a record without "pn" sections, ends up as an empty
  // list.
  const certificates = field.parent?.editor?.toJSON()["pn"] ?? [];
  // The lowest order wins: of orders 3 and 1 the second is taken. An empty list gives undefined,
  // hence no default.
  return certificates.toSorted((a, b) => a.order - b.order)[0]?.value["id"]?.value;
}

export class SectionPraceNeschopnostEnd extends Section {
  constructor() {
    super("xpn", "Koniec PN", "Ukončenie práce neschopnosti", [
      new FieldSearchHistory("id", "číslo", "", ["pn"])
        .ofPatient()
        .allowUserOverride()
        .setDefault(numberOfFirstPn),
      new FieldDate("date", "práceschopný od").ofOneCase(),
    ]);
  }
}
