/**
 * A selector that builds a list or object gives the same one while its inputs are the same; otherwise every
 * action would look like a change and redraw the page.
 */
export function derived<A extends readonly unknown[], B>(compute: (...inputs: A) => B): (...inputs: A) => B {
  let last: { inputs: A; result: B } | undefined;
  return (...inputs) => {
    if (!last || inputs.some((input, index) => input !== last?.inputs[index])) {
      last = { inputs, result: compute(...inputs) };
    }
    return last.result;
  };
}
