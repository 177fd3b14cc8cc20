import type { Operation } from "fast-json-patch";
import type { StackData } from "../../reducers/stack.ts";
import { orErr } from "./api-helpers.ts";
import { apiS } from "./endpoint.ts";

type Failable<T> = Promise<T | { err: unknown }>;

export const hxFetchStack = (): Failable<StackData> => orErr(() => apiS.get(["stacks", "data"]));

export const hxPostStack = (changes: readonly Operation[]): Failable<unknown> =>
  orErr(() => apiS.post(["stacks", "data"], changes));

export const hxStartNewStack = ({ pastPatientsList, patientsList, patients }: StackData): Failable<unknown> =>
  orErr(() => apiS.post(["stacks", "start-new"], { pastPatientsList, patientsList, patients }));
