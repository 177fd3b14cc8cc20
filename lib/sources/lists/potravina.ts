/*
 * Shows what a dietetic food costs and what the patient pays extra, in the line of properties and
 * again in the detail; the inherited hints and number readings stay unchanged.
 */
import { CodeList } from "../code-list.ts";
import { lastUse, render } from "../rendering.ts";

/** Foods for special diets. */
export class Potravina extends CodeList {
  protected override readonly options = {
    props: render({
      ...lastUse,
      "payloadSlim.props.dpl": "doplatok €",
      "payloadSlim.props.cena": "cena €",
    }),
    detail: render(
      {
        displayName: "názov",
        displayCode1: "kód",
        displaySubtitle: "popis",
        "payloadSlim.props.cena": "cena €",
        "payloadSlim.props.dpl": "doplatok €",
      },
      "Dietetická potravina",
    ),
  };
}
