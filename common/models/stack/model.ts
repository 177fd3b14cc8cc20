import { defineModel, type Model } from "../../../lib/rest/index.ts";
import type { StackData } from "../../../shared/types/stack.ts";
import * as methods from "./methods.ts";
import { type StackOperations, stackOperations } from "./operations.ts";

export interface Stack {
  /** Its id: the time of its creation in milliseconds. */
  date: string;
  stackData: StackData;
}

declare module "../../../lib/application.ts" {
  interface Models {
    stack: Model<Stack> & StackOperations;
  }
}

/** The day's waiting room, which all windows share. */
export const stack = defineModel<Stack, StackOperations>({
  name: "stack",
  plural: "stacks",
  database: "ambdata",
  tag: "stack",
  idFrom: "date",
  required: ["date", "stackData"],
  methods,
  operations: stackOperations,
});
