/*
 * Works out a cardiovascular risk as score times coefficient, rounded up to a whole number. The
 * result field is locked and calculated from "score" and "x", and the coefficient starts at 1,
 * which leaves a whole score unchanged.
 */
import { escapeHtml } from "../../../../shared/html-text.ts";
import { installation } from "../../../../shared/installation.ts";
import { asNumber } from "../../../../shared/scalar.ts";
import type { SectionData } from "../../data/index.ts";
import { Field, FieldN, FieldR } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { hasText, propValue, shownNumber } from "../rules.ts";

/**
 * If either factor has no text the result is empty, not zero. A score of 5 with coefficient 1.5
 * gives 7.5 and so 8.
 */
function risk(data: SectionData): number | "" {
  if (!hasText("score")(data) || !hasText("x")(data)) return "";
  const product = shownNumber(data, "score") * asNumber(propValue(data, "x"));
  // 10 * 1.1 is a little more than 11 and would be rounded up to 12.
  return Math.ceil(Number(product.toFixed(6)));
}

/**
 * The note's help text exists only where a support address is configured.
 */
export const hScore = () =>
  new Section("h-score", "KV SCORE", "Kardiovaskulárne riziko", [
    new FieldN("score", "SCORE", "hodnota podľa platnej SCORE tabuľky"),
    new FieldR("x", "koeficient", "koeficient zvýšenia rizika (napr. pri diabetikovi)")
      .decimals(1)
      .setDefault(1),
    new FieldN("risk", "výsledné riziko", "SCORE*koeficient").setLock().setCalc(["score", "x"], risk),
    new Field(
      "poznamka",
      "pozn.",
      installation.supportEmail &&
        `kontaktujte ${escapeHtml(installation.supportEmail)} pre vylepšenie tejto sekcie ak potrebujete použiť toto pole`,
    ),
  ])
    .once()
    .findings();
