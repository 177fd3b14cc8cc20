/*
 * Adds to the general code list a hint for the maker and the prices of medical aids, shown both in
 * the line of properties and in the detail.
 */
import { CodeList, type Hints } from "../code-list.ts";
import { lastUse, render } from "../rendering.ts";

/** Medical aids. */
export class Pomocka extends CodeList {
  /**
   * The maker is kept as the item's subtitle, which the detail labels "výrobca" too.
   */
  protected override readonly hints: Hints = {
    /** The maker. */
    v: ({ displaySubtitle }) => displaySubtitle,
  };

  protected override readonly options = {
    props: render({
      ...lastUse,
      "payloadSlim.props.dpl": "doplatok €",
      "payloadSlim.props.cena": "cena €",
      "payloadSlim.props.po": "predpisuje",
    }),
    detail: render(
      {
        displayName: "názov",
        displayCode1: "kód",
        displaySubtitle: "výrobca",
        "payloadSlim.props.cena": "cena €",
        "payloadSlim.props.dpl": "doplatok €",
        "payloadSlim.props.po": "preskripčné obmedzenie",
      },
      "Zdravotnícka pomôcka",
    ),
  };
}
