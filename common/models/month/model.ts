import type { Month } from "../../../lib/closing/types.ts";
import { defineModel, type Model } from "../../../lib/rest/index.ts";
import * as methods from "./methods.ts";

declare module "../../../lib/application.ts" {
  interface Models {
    month: Model<Month>;
  }
}

/** The monthly closing. `lib/closing` does the work; stored is which contexts were built for which month. */
export const month = defineModel<Month>({
  name: "month",
  plural: "months",
  database: "amb-info",
  tag: "month",
  required: ["month", "context"],
  methods,
});
