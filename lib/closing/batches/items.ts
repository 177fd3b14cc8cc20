import type { SectionHelper } from "../../../shared/hr-helper.ts";
import { codeOf } from "../../../shared/hrval/sections.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { roundAmount } from "../../../shared/money.ts";
import type { PriceBuilder } from "../../../shared/price-builder.ts";
import { asNumber, asText } from "../../../shared/scalar.ts";
import { type FactGroupId, type FactRecord, factGroups } from "../facts.ts";
import type { Tell } from "./report-builder.ts";

/** What is reported beside a performance: a given drug, a supplement, a cardiovascular score. */
export interface Polozka {
  kod: string;
  mnozstvo: number;
  cena: number;
  /** Bought by the insurer for all. */
  jeCentralnyNakup?: boolean;
  /** The amount that flows into the invoice. */
  fact?: { group: FactGroupId; r: FactRecord };
}

const vPodozrivaSuma = 5000;

/** A number that a field holds, with a decimal point or comma; nothing when it holds none. */
function decimalOf(section: SectionHelper, name: string): number | undefined {
  const typed = section.getPropertyValueFromField(name) ?? htmlToText(section.getValueFromField(name));
  const text = asText(typed).trim().replace(",", ".");
  return text && Number.isFinite(Number(text)) ? Number(text) : undefined;
}

/** The practice's own price wins over that of the price list, and that over the one of the code list. */
function unitPrice(pl: SectionHelper, cennik: PriceBuilder): number {
  return (
    decimalOf(pl, "payoff") ??
    (asNumber(cennik.liekByCode(codeOf(pl))?.price) || asNumber(pl.getPropertyFromField("uzp_1zvj", "id")))
  );
}

function podanyLiek(pl: SectionHelper, cennik: PriceBuilder, tell: Tell): Polozka {
  const liekKod = codeOf(pl);
  const jeCentralnyNakup = Boolean(pl.getPropertyValueFromField("typ") || pl.getValueFromField("typ"));
  const mnozstvo = decimalOf(pl, "qty") ?? 0;
  const cena = jeCentralnyNakup ? 0 : roundAmount(unitPrice(pl, cennik) * mnozstvo);
  const polozka: Polozka = { kod: `C${liekKod}`, mnozstvo, cena, jeCentralnyNakup };

  if (!liekKod) tell("PL bez udania lieku");
  if (cena === 0 && liekKod && !jeCentralnyNakup) tell("liek bez sumy", { comment: `kod lieku: ${liekKod}` });
  else {
    polozka.fact = { group: factGroups.gPL, r: { price: cena, count: mnozstvo, code: liekKod } };
    if (cena > vPodozrivaSuma) tell("podozriva suma za lieky", { comment: `suma: ${cena}`, severity: 0 });
  }
  const spUhr = asText(pl.getPropertyFromField("spUhr", "id"));
  if (liekKod && spUhr !== "A" && spUhr !== "AS") {
    tell("liek nevhodný pre PL?", { comment: `kód: ${liekKod}, spôsob úhrady: "${spUhr}"`, severity: 0 });
  }
  return polozka;
}

function skore(hScore: SectionHelper, tell: Tell): Polozka {
  const text = htmlToText(hScore.getValueFromField("risk")).trim();
  const risk = Number(text.replace(",", "."));
  if (!text) {
    tell("Pri výkone <strong>H0006</strong> je potrebné pridať aj sekciu <strong>h-score</strong>");
  }
  const kod = risk < 1 ? "SKOR01" : risk < 5 ? "SKOR02" : risk < 10 ? "SKOR03" : "SKOR04";
  return { kod: text && kod, mnozstvo: 1, cena: 0 };
}

export const polozkaOf = (section: SectionHelper, cennik: PriceBuilder, tell: Tell): Polozka =>
  section.getSectionType() === "pl" ? podanyLiek(section, cennik, tell) : skore(section, tell);
