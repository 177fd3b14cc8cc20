/** Thousands are written apart: "1 200". */
const GROUP = /(?<=\d)\s(?=\d{3}(?!\d))/g;

/**
 * Evaluates what a doctor types into a number field: decimal numbers with point or comma, the four basic
 * operations and parentheses. A text that is no such expression gives 0.
 */
export function evaluateArithmetic(text: string): number {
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
  return position === tokens.length && Number.isFinite(result) ? result : 0;
}
