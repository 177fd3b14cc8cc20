/*
 * Defines the stored link between a role and an account in "amb-users" and enters it in the app's
 * typed models; all three fields are required.
 */
import { defineModel, type Model } from "../../../lib/rest/index.ts";

declare module "../../../lib/application.ts" {
  interface Models {
    RoleMapping: Model<RoleMapping>;
  }
}

/** Gives a role to an account. */
export interface RoleMapping {
  roleId: string;
  /** "account" */
  principalType: string;
  principalId: string;
}

export const roleMapping = defineModel<RoleMapping>({
  name: "RoleMapping",
  database: "amb-users",
  tag: "role-mapping",
  required: ["roleId", "principalType", "principalId"],
});
