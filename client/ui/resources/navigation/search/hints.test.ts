/*
 * Checks the completion of the search line by passing each line to hintsFor and the token it
 * returns to withSnippet, so offer and result are tested together. The chosen entry needn't be the
 * first one offered; undefined means that nothing is offered.
 */
import { expect, it } from "vitest";
import { hintsFor, withSnippet } from "./hints.ts";

const scope = "@liek\u00a0";

it.each([
  // line, first entry offered, entry chosen, line afterwards
  ["", "@zz\u00a0", scope, scope],
  ["@", "@zz\u00a0", scope, scope],
  ["@li", "@zz\u00a0", scope, scope],
  ["@li ", "@zz\u00a0", scope, `${scope} `],
  ["Novák", "@zz\u00a0", scope, scope],
  ["Novák ", "@zz\u00a0", scope, `Novák ${scope}`],
  ["@liek ", "500*", "atc=", "@liek atc="],
  ["@liek ibal ul", "500*", "ul=", "@liek ibal ul="],
  ['@liek atc="N0 2"', "500*", "atc=", "@liek atc="],
  ["@zz @vzor ", "s=r,pl ", "stitky= ", "@zz @vzor stitky= "],
  ["@tlac ", undefined, "", "@tlac "],
])('"%s" offers %s; %s makes it "%s"', (line, first, chosen, expected) => {
  const { entries, token } = hintsFor(line);
  expect(entries[0]?.key).toBe(first);
  expect(withSnippet(line, token, chosen)).toBe(expected);
});
