import { expect, it } from "vitest";
import { orderOf, wordsOf } from "./text.ts";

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
  const byKey = [...names].sort((a, b) => (orderOf(a) < orderOf(b) ? -1 : 1));
  expect(byKey).toEqual([...names].sort(new Intl.Collator("sk").compare));
});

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
