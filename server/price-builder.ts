import type { MakePriceBuilder } from "../lib/practice/price-lists.ts";

export const makePriceBuilder: MakePriceBuilder = () => {
  throw new Error("this version can't evaluate price lists yet");
};
