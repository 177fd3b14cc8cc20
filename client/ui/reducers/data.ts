/*
 * Serves fixed lists from the shared modules through the store, so that components read them with
 * selectors like any other state.
 */
import { Map as ImmutableMap, type MapOf } from "immutable";
import { type BulkProcedure, bulkProcedures } from "../../../shared/bulk-procedures.ts";
import { billTo, type Insurer, type TypIdDokladu, typIdDokladu } from "../../../shared/cs.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";

type DataShape = {
  billTo: readonly Insurer[];
  typIdDokladu: readonly TypIdDokladu[];
  testHr: readonly BulkProcedure[];
};
export type DataState = MapOf<DataShape>;

/**
 * With no rows in the table, every action returns the same map, so the selectors keep handing out
 * the same arrays.
 */
export const data = createReducer<DataState>(
  ImmutableMap<DataShape>({ billTo, typIdDokladu, testHr: bulkProcedures }),
  () => {},
);

export const selListOfBillTo = (state: RootState) => state.get("data").get("billTo");
export const selTypDokladu = (state: RootState) => state.get("data").get("typIdDokladu");
export const selListOfTestHr = (state: RootState) => state.get("data").get("testHr");
