import { defineModel, type Model } from "../../../lib/rest/index.ts";
import { alternativeRequire, needsRebuild } from "./builds.ts";
import * as methods from "./methods.ts";

export interface DashboardOperations {
  needsRebuild(file: string): boolean;
  /** The module of that name in the data folder `user-plugins`, read afresh, or the given one. */
  alternativeRequire<T extends object>(builtIn: T, alternative: string): Promise<T>;
}

declare module "../../../lib/application.ts" {
  interface Models {
    dashboard: Model<object> & DashboardOperations;
  }
}

/** The practice in numbers: exports, workbooks and their sheets. */
export const dashboard = defineModel<object, DashboardOperations>({
  name: "dashboard",
  plural: "dashboard",
  tag: "dashboard",
  methods,
  operations: ({ app }) => ({
    needsRebuild,
    alternativeRequire: (builtIn, alternative) => alternativeRequire(app, builtIn, alternative),
  }),
});
