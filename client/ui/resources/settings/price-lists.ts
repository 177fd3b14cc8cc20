/*
 * Builds one section for each payer's price list, the social insurance company first and then the
 * payers of billTo. A payer with nothing stored still gets its section, filled with defaults.
 */
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { billTo } from "../../../../shared/cs.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import type { IdentityInfo } from "../../reducers/current-user.ts";
import { text, yesNo } from "./fields.ts";

interface PriceList {
  src?: string;
  /**
   * Stored as a refusal but shown as a consent: true gives "nie" in the field "sync", and absent
   * gives "áno".
   */
  nosync?: boolean;
  /**
   * Both shapes end as the same text in the form, with a decimal comma.
   */
  params?: string | { [name: string]: number };
  bezfaktury?: boolean;
}

/** "cenaBodu=0,042;koef=1,2", as it is typed; some are stored as a map. */
const paramsText = (params: PriceList["params"]): string =>
  typeof params === "object" && params !== null
    ? Object.entries(params)
        .map(([name, value]) => `${name}=${String(value).replace(".", ",")}`)
        .join(";")
    : (params ?? "");

/** What each payer pays for a procedure. */
export function priceLists(identity: string, config: NonNullable<IdentityInfo["config"]>): Section[] {
  const all = (config["cenniky"] ?? {}) as { [payer: string]: PriceList };
  // Shared by all payers; bezfaktury is added only to those of billTo, so "soc" has no such field.
  const fields = ({ src, nosync, params }: PriceList) => [
    text("src", "Zdroj cenníka", src),
    yesNo("sync", "synchronizovať", !nosync, 1),
    text("params", "Premenné", paramsText(params)).onNextLine(),
  ];
  return [
    new Section(`${identity}ceny_soc`, "Cenník pre Sociálnu poisťovňu", "", fields(all["soc"] ?? {})),
    ...billTo
      .filter(({ code }) => code !== "0")
      .map(({ code, v }) => {
        const stored = all[code] ?? {};
        return new Section(`${identity}ceny_${code}`, `Cenník pre ${escapeHtml(v)}`, "", [
          ...fields(stored),
          yesNo("bezfaktury", "Bez faktúry", stored.bezfaktury, 0).onNextLine(),
        ]);
      }),
  ];
}
