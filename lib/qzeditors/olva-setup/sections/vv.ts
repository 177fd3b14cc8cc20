/*
 * Builds the section for a reported procedure, with a code search and a count that starts at 1.
 */
import { FieldN, FieldSearch, TIMES } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export class SectionVV extends Section {
  constructor() {
    super("vv", "Vykázaný výkon", "", [
      new FieldSearch("id", "", "", ["vykon"], "@vykon ").expandHistory("vv"),
      new FieldN("count", "počet").measuredIn(TIMES).setDefault(1),
    ]);
    // The key is the section's own, so a reported procedure is followed by another one.
    this.continueWithSection("vv");
  }
}
