/*
 * Shows medical services and works out their points and price. A value can come from the
 * practice's own prices, from the insurer's fields or from the general ones, and the first that is
 * set wins. getBody looks at the insurer's points and, on request, the general ones; vvInfo goes
 * through all three for both points and price.
 */
import { billto2ZP } from "../../../shared/clever-utils.ts";
import { asText } from "../../../shared/scalar.ts";
import { CodeList } from "../code-list.ts";
import { render } from "../rendering.ts";
import type { SearchItem } from "../types.ts";

type InsurerCode = Parameters<typeof billto2ZP>[0];
type Priced = Pick<SearchItem, "payloadSlim">;

/** A practice's own prices by the code of the service. */
export interface CustomPrices {
  [code: string]: { body?: unknown; cena?: unknown } | undefined;
}

export interface VvInfo {
  /** False when nothing is known. */
  body: unknown;
  cena: unknown;
}

/**
 * Zero counts as set, so a price of 0 isn't replaced by a later source.
 */
const isSet = (value: unknown): boolean => value !== undefined && value !== null && value !== "";

/** What the insurer has agreed on; older lists write "p25body" for "p25_body". */
function insurersOwn({ payloadSlim }: Priced, insurer: string, name: string): unknown {
  const { props } = payloadSlim;
  // For insurer "25" and "body" this reads p25_body, then p25body when the first is empty.
  const value = props?.[`p${insurer}_${name}`];
  return isSet(value) ? value : props?.[`p${insurer}${name}`];
}

/** Services. */
export class Vykon extends CodeList {
  protected override readonly options = {
    props: render({ "payloadSlim.props.body": "body" }),
    detail: render(
      {
        displayCode1: "kód",
        displayName: "názov",
        "payloadSlim.props.body": { label: "body", labelAbove: "Body a cena" },
        "payloadSlim.props.cena": "cena €",
        "payloadSlim.props.p24_body": "body Dôvera",
        "payloadSlim.props.p25_body": "body VšZP",
        "payloadSlim.props.p27_body": "body Union",
      },
      "Výkon",
    ),
  };

  /** The item's points for the insurer, with `fallback` the general ones when those are empty. */
  getBody(item: Priced, insurer: string | number, fallback = false): unknown {
    const own = insurersOwn(item, asText(insurer), "body");
    // Without `fallback` an empty value is returned as it is, not as false.
    return isSet(own) || !fallback ? own : item.payloadSlim.props?.["body"];
  }

  async vvInfo(billTo: InsurerCode, code: string, customPrices?: CustomPrices | null): Promise<VvInfo> {
    // The own-property check keeps a code such as "constructor" from finding an inherited member.
    const custom = customPrices && Object.hasOwn(customPrices, code) ? customPrices[code] : undefined;
    // An unknown code may give no item; the practice's own prices still count then.
    const item = await this.getItemByIdCached(code);
    const insurer = billto2ZP(billTo) || "";
    const priceOf = (name: "body" | "cena"): unknown => {
      // Points and price are chosen separately: with own prices of { body: 0 } the points are 0,
      // while the price still comes from the insurer or the general list.
      const known = [
        custom?.[name],
        item && insurersOwn(item, insurer, name),
        item?.payloadSlim.props?.[name],
      ];
      return known.find(isSet) ?? false;
    };
    return { body: priceOf("body"), cena: priceOf("cena") };
  }
}
