/*
 * Adds up the printed lengths of the "z" and "o" sections and refuses the record once the sum
 * passes the limit.
 */
import { sectionsOf } from "./sections.ts";
import type { Validator } from "./validator.ts";

/** Characters that the national e-health register takes for one examination. */
const MAX_SIZE = 85554;

export const validateEZdravieLength: Validator<{ maxSize: number }> = async (
  _patient,
  _hr,
  hrHelper,
  options,
) => {
  const size = ["z", "o"]
    .flatMap((code) => sectionsOf(hrHelper, code).map((section) => section.print(code).length))
    .reduce((sum, length) => sum + length, 0);
  // A sum equal to the limit passes: 85550 + 4 is accepted, 85550 + 5 isn't.
  if (size > (options?.maxSize ?? MAX_SIZE)) {
    throw new Error("text vyšetrenia prekračuje limit stanovený v eZdravie, text bude skráteny");
  }
};
