/*
 * Joins the dashboard's routes with its one operation, the test of a file's age, into a model
 * without a database, and makes it known to the type of the application's models.
 */
import { defineModel, type Model } from "../../../lib/rest/index.ts";
import { needsRebuild } from "./builds.ts";
import * as methods from "./methods.ts";

export interface DashboardOperations {
  needsRebuild(file: string): boolean;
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
  operations: () => ({ needsRebuild }),
});
