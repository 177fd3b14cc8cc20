import { defineModel, type Model } from "../../../lib/rest/index.ts";

/** A code system under its own id. Who watches the server sees every change of one in its output. */
export interface DoCodesystem {
  [field: string]: unknown;
}

declare module "../../../lib/application.ts" {
  interface Models {
    DoCodesystem: Model<DoCodesystem>;
  }
}

export const doCodesystem = defineModel<DoCodesystem>({
  name: "DoCodesystem",
  database: "amb-info",
  tag: "DoCodesystem",
});
