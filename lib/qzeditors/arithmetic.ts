/** Thousands are written apart: "1 200". */
const GROUP = /(?<=\d)\s(?=\d{3}(?!\d))/g;
/** Begins with no sign of a calculation. Before a digit, a slash divides: "72/min". */
const UNIT = /^([ )]*[.,]?) ?(\/? ?\(?[^ ()*/+.,\p{N}-].*)$/u;
/** Behind a price: "200,-". */
const NO_CENTS = /(?<=\d)[.,] ?[-–—]+(?! ?\d)/g;
/** Dictation ends each sentence: "82,5." */
const SENTENCE_END = /(?<=\d,\d+)\.$/;
/** "1-0-1", typed into the field beside its own: nobody takes 0 away. */
const DOSAGE = /^(?=(?:.*-)? ?0 ?(?:-|$))[\d.,/ ]+(?:-[\d.,/ ]+){2,3}$/;

/** The calculation that was typed, and the unit behind it: "1/2 tbl." are "1/2" and "tbl.". */
export function splitUnit(typed: string): { expression: string; unit: string } {
  const text = typed.trim().replace(/\s+/g, " ").replace(NO_CENTS, "").replace(SENTENCE_END, "");
  const end = (Array.from(text.matchAll(/\d/g)).at(-1)?.index ?? -1) + 1;
  const [, brackets = "", unit = ""] = (end && UNIT.exec(text.slice(end))) || [];
  return unit ? { expression: (text.slice(0, end) + brackets).trim(), unit } : { expression: text, unit };
}

/**
 * Evaluates what a doctor types into a number field: decimal numbers with point or comma, the four basic
 * operations and parentheses. Nothing for a text that is no such expression, as "10-15": that is a range.
 */
export function evaluateArithmetic(text: string): number | undefined {
  if (DOSAGE.test(text)) return undefined;
  const tokens =
    text
      .replace(GROUP, "")
      .replace(/,/g, ".")
      .match(/\d+\.?\d*|\.\d+|\S/g) ?? [];
  let position = 0;

  const operand = (): number => {
    const token = tokens[position++];
    if (token === "-") return -operand();
    if (token === "+") return operand();
    if (token === "(") {
      const inner = sum();
      return tokens[position++] === ")" ? inner : Number.NaN;
    }
    return token === undefined ? Number.NaN : Number(token);
  };
  const product = (): number => {
    let result = operand();
    while (tokens[position] === "*" || tokens[position] === "/") {
      result = tokens[position++] === "*" ? result * operand() : result / operand();
    }
    return result;
  };
  const sum = (): number => {
    let result = product();
    while (tokens[position] === "+" || tokens[position] === "-") {
      result = tokens[position++] === "+" ? result + product() : result - product();
    }
    return result;
  };

  const result = sum();
  const isRange = result < 0 && tokens[0] !== "-";
  return position === tokens.length && Number.isFinite(result) && !isRange ? result : undefined;
}
