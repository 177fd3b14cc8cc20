/*
 * Lets a town be asked for by its postcode, which is the item's own code, and shows its district
 * in the detail.
 */
import { CodeList, type Hints } from "../code-list.ts";
import { render } from "../rendering.ts";

/** Towns with their postcodes. */
export class Psc extends CodeList {
  protected override readonly hints: Hints = { psc: ({ displayCode1 }) => displayCode1 };
  protected override readonly options = {
    props: false,
    detail: render({ displayCode1: "PSČ", displayName: "mesto", displaySubtitle: "okres" }, "Mesto"),
  };
}
