import { Map as ImmutableMap, type MapOf } from "immutable";
import { billTo, type Insurer, type TypIdDokladu, typIdDokladu } from "../../../shared/cs.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";

/** A bulk procedure over records, and who may run it. */
export interface TestHr {
  code: string;
  v: string;
  perm?: { userName?: readonly string[]; roles?: readonly string[] };
}

type DataShape = {
  billTo: readonly Insurer[];
  typIdDokladu: readonly TypIdDokladu[];
  testHr: readonly TestHr[];
};
export type DataState = MapOf<DataShape>;

const onlyAdmin = { userName: ["admin"] };
const testHr: readonly TestHr[] = [
  { code: "patchRemoveEmptyDekurz", v: "patchRemoveEmptyDekurz", perm: onlyAdmin },
  { code: "patchFixSearchFields", v: "patchFixSearchFields", perm: onlyAdmin },
  { code: "stat-hr", v: "stat-hr", perm: onlyAdmin },
  { code: "patchHrCode1", v: "patchHrCode1", perm: onlyAdmin },
  { code: "patchHrPropProp", v: "patchHrPropProp" },
  { code: "patchPlPayoffNull", v: "patchPlPayoffNull" },
  {
    code: "patchBLVUnsetPriority",
    v: "sekcia B-LV: označiť ako prečítané",
    perm: { roles: ["lekar"] },
  },
  { code: "patchRestoreBakData", v: "restore bak_data", perm: { roles: ["admin"] } },
];

export const data = createReducer<DataState>(
  ImmutableMap<DataShape>({ billTo, typIdDokladu, testHr }),
  () => {},
);

export const selListOfBillTo = (state: RootState) => state.get("data").get("billTo");
export const selTypDokladu = (state: RootState) => state.get("data").get("typIdDokladu");
export const selListOfTestHr = (state: RootState) => state.get("data").get("testHr");
