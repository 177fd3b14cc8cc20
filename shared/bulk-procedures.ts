/** Who may choose an entry; nothing means everybody. */
export interface Permission {
  userName?: readonly string[];
  /** One of them, in the identity in which the user works. */
  roles?: readonly string[];
}

export interface BulkProcedure {
  code: string;
  v: string;
  perm?: Permission;
}

const onlyAdmin: Permission = { userName: ["admin"] };

/** The procedures over many visit records that an administrator is offered. The server has some more. */
export const bulkProcedures: readonly BulkProcedure[] = [
  { code: "patchRemoveEmptyDekurz", v: "patchRemoveEmptyDekurz", perm: onlyAdmin },
  { code: "patchFixSearchFields", v: "patchFixSearchFields", perm: onlyAdmin },
  { code: "stat-hr", v: "stat-hr", perm: onlyAdmin },
  { code: "patchHrCode1", v: "patchHrCode1", perm: onlyAdmin },
  { code: "patchHrPropProp", v: "patchHrPropProp" },
  { code: "patchPlPayoffNull", v: "patchPlPayoffNull" },
  { code: "patchBLVUnsetPriority", v: "sekcia B-LV: označiť ako prečítané", perm: { roles: ["lekar"] } },
  { code: "patchRestoreBakData", v: "restore bak_data", perm: { roles: ["admin"] } },
];
