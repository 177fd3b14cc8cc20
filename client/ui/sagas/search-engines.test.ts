/*
 * Checks which queries `buildEngineQueries` makes of a typed line, with no server and no real
 * source behind it. `asked` calls the `fn` of each query: a string is the text meant for a server,
 * while an object means that one of the window's own sources was called, so the tags, words and
 * hints are written out after "local". A table row pairs a line with these texts in the order of
 * its scopes, and an empty list means that nothing is searched. The order of drugs has a test of
 * its own, since `special` does not show in the texts.
 */
import { describe, expect, it } from "vitest";
import { buildEngineQueries, type LocalSources } from "./search-engines.ts";

/**
 * The answer is empty because `asked` looks only at its not being a string.
 */
const local = () => ({ items: [], sources: [] });
const sources: LocalSources = { zz: local, vzor: local, maska: local, tlac: local };

/** What goes to a server; for this window's own sources the scope with its words and hints. */
const asked = (line: string) =>
  buildEngineQueries(line, sources).map((query) => {
    const answer = query.fn(query);
    const hints = Object.entries(query.hints).map(([name, { val }]) => `${name}=${val}`);
    return typeof answer === "string" ? answer : ["local", ...query.tags, ...query.words, ...hints].join(" ");
  });

describe("the search line", () => {
  it.each([
    // Patients
    ["Novák Ján", ["@pacient Novak Jan"]],
    ["7602", ['@pacient kod="7602*" rc="7602*"']],
    ["760216/1237", ['@pacient rc="7602161237"']],
    ["7602161237", ['@pacient kod="7602161237*" rc="7602161237"']],
    ["Novak 760299", ['@pacient Novak kod="760299*" rc="760299*"']],
    ["tel=0905123456", ['@pacient tel="+421905123456"']],
    ["tel=0905 123 456 novak", ['@pacient novak tel="+421905123456"']],
    ["tel=0905* novak", ['@pacient novak tel="+421905*"']],
    ["tel=x", []],
    ['kod="NOV 1"', ['@pacient kod="NOV 1"']],
    // Code lists: a code among the words is also looked for as one
    ["@diagnoza J45", ['@diagnoza J45 kod="J45*"']],
    ["@diagnoza j", ['@diagnoza kod="j*"']],
    ["@diagnoza J", []],
    ["@diagnoza J4 astma", ['@diagnoza astma kod="J4*"']],
    ["@liek ibal 400", ['@liek ibal 400 kod="400*"']],
    ["@liek ibalgin 5 400", ["@liek ibalgin 5 400"]],
    ["@liek warfarin 5mg", ["@liek warfarin 5 mg"]],
    ["@liek sirup 20MG/ml 1g", ["@liek sirup 20 MG/ml 1 g"]],
    ["@liek 5 400", ["@liek 5 400"]],
    ["@liek 1234G", ['@liek 1234G kod="1234G*"']],
    ["@liek 5", []],
    ["@liek 500* ol=1", ['@liek 500* ol="1"']],
    ["@liek 123456", ['@liek 123456 kod="123456"']],
    ["@liek", []],
    ["@vykon 1", ['@vykon kod="1*"']],
    ["@mesto 841 01", ['@psc 841 psc="841*"']],
    ["@lab 12345", ["@labvys 12345"]],
    ["@stat 703", ['@stat 703 kod="703"']],
    ["@ockovanie chripka", ['@ockovanie chripka kod="chripka"']],
    ["@cinnost", ["@cinnost *"]],
    ["@ODBORNOST *", ["@odbornost *"]],
    // Several scopes, and one named twice
    ["@liek @liek ibalgin", ["@liek ibalgin"]],
    ["@atc @liek ibalgin", ["@atc ibalgin", "@liek ibalgin"]],
    ["@liek ibalgin paralen spoj=alebo", ["@liek ibalgin", "@liek paralen"]],
    ["@vzor spoj=alebo", []],
    // This window's own
    ["@vzor ch stitky=a,b", ["local vzor ch stitky=a,b"]],
    ["@zz ab chripka", ["local zz chripka"]],
    ["@zz ab", []],
    ["@zz s=r", ["local zz s=r"]],
    ["@maska", ["local maska"]],
    ["@tlac *", ["local tlac *"]],
    // The knowledge base
    ["@? ako objednat", ["ako objednat"]],
    ["@?", []],
    ["  ", []],
  ])("%s", (line, expected) => {
    expect(asked(line)).toEqual(expected);
  });

  it("sorts drugs by payment unless it names an order", () => {
    const specialOf = (line: string) => buildEngineQueries(line, sources)[0]?.special;
    expect(specialOf("@liek ibalgin")).toEqual({ hore: { val: "doplatok", op: null } });
    // `toEqual` would also fail if the default `hore` were added beside the typed `dole`.
    expect(specialOf("@liek ibalgin dole=doplatok")).toEqual({ dole: { val: "doplatok", op: null } });
  });
});
