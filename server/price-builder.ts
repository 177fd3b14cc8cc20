/*
 * Makes a new shared PriceBuilder from the given data and configuration.
 */
import type { MakePriceBuilder } from "../lib/practice/price-lists.ts";
import { PriceBuilder } from "../shared/price-builder.ts";

export const makePriceBuilder: MakePriceBuilder<PriceBuilder> = (data, pzsConfig) =>
  new PriceBuilder(data, pzsConfig);
