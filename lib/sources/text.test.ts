/*
 * Checks the keys by which names are sorted and the words under which items are found, each
 * against worked examples.
 */
import { expect, it } from "vitest";
import { foldWord, orderOf, wordsOf } from "./text.ts";

it("names stand in Slovak order", () => {
  const names = [
    "Chudý",
    "Cibuľa",
    "Čierny",
    "Hruška",
    "Dubový",
    "Cyprus",
    "Šípková",
    "Svetlý",
    "Zeman",
    "Žltý",
    "Ôsmy",
    "Orech",
    "Ovos",
    "Ďurica",
  ];
  // "Chudý" gets the key "h~udy" and so stands behind "Hruška", not among the names with C.
  const byKey = [...names].sort((a, b) => (orderOf(a) < orderOf(b) ? -1 : 1));
  expect(byKey).toEqual([...names].sort(new Intl.Collator("sk").compare));
});

// "2.5" comes twice because its point makes it count as a word with parts, while "20x10" is plain
// and stays whole.
it("words keep what doctors type of them", () => {
  expect(wordsOf("ÁČKO-FORTE 2,5 mg | (tbl) 20x10, č.5")).toEqual([
    "acko-forte",
    "acko",
    "forte",
    "2.5",
    "2.5",
    "mg",
    "tbl",
    "20x10",
    "c.5",
    "c",
    "5",
  ]);
});

it.each([
  ["O'Neil", ["oneil", "neil"], ["o'neil", "O’NEIL", "oneil"]],
  ["Solov’jov", ["solovjov", "jov"], ["solov'jov", "Solovjov"]],
  // Of a keyboard without "ľ".
  ["Ľubica", ["lubica"], ["L'ubica", "l´ubica"]],
])("%s is found however the apostrophe is typed", (name, words, typed) => {
  // Only what stands behind the apostrophe becomes a word of its own, so "O" is missing.
  expect(wordsOf(name)).toEqual(words);
  expect(typed.map(foldWord)).toEqual(typed.map(() => words[0]));
});
