import { defineModel, type Model } from "../../../lib/rest/index.ts";

declare module "../../../lib/application.ts" {
  interface Models {
    Role: Model<Role>;
  }
}

/** A role of the access control. What a user may do within an identity comes from the practice's configuration. */
export interface Role {
  name: string;
}

export const role = defineModel<Role>({
  name: "Role",
  database: "amb-users",
  tag: "role",
  required: ["name"],
  relations: { principals: { type: "hasMany", model: "RoleMapping", foreignKey: "roleId" } },
  designDocs: {
    Role: {
      views: {
        byName: { map: "function (doc) { if (doc.loopbackModel === 'role') emit(doc.name, null); }" },
      },
    },
  },
});
