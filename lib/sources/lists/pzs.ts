/*
 * Shows a provider's code, name, address and IČO in the detail alone; as props is false, there is
 * no line of properties.
 */
import { CodeList } from "../code-list.ts";
import { render } from "../rendering.ts";

/** Providers of health care. */
export class Pzs extends CodeList {
  protected override readonly options = {
    props: false,
    detail: render(
      {
        displayCode1: "kód",
        displayName: "názov",
        displayDesc2: "adresa",
        "payloadSlim.ids.ico": "IČO",
      },
      "Poskytovateľ zdravotnej starostlivosti",
    ),
  };
}
