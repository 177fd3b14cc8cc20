import type { PrepareProcedure } from "../types.ts";
import { patchBillTo0 } from "./patch-bill-to-0.ts";
import { patchBLVUnsetPriority } from "./patch-blv-unset-priority.ts";
import { patchFixDate } from "./patch-fix-date.ts";
import { patchFixPL } from "./patch-fix-pl.ts";
import { patchFixReallocateOwner, patchFixReallocateOwnerNO } from "./patch-fix-reallocate-owner.ts";
import { patchFixSearchFields } from "./patch-fix-search-fields.ts";
import { patchFixVykon } from "./patch-fix-vykon.ts";
import { patchHrCode1 } from "./patch-hr-code-1.ts";
import { patchHrPropProp } from "./patch-hr-prop-prop.ts";
import { patchPlPayoffNull } from "./patch-pl-payoff-null.ts";
import { patchRemoveEmptyDekurz } from "./patch-remove-empty-dekurz.ts";
import { patchRestoreBakData } from "./patch-restore-bak-data.ts";
import { statHr } from "./stat-hr.ts";
import { testX } from "./test-x.ts";

/** Every procedure, under the name by which it is asked for. */
export const procedures: { [name: string]: PrepareProcedure } = {
  patchRemoveEmptyDekurz,
  patchFixReallocateOwner,
  patchFixReallocateOwnerNO,
  patchFixSearchFields,
  patchFixVykon,
  patchFixPL,
  patchFixDate,
  patchBillTo0,
  "stat-hr": statHr,
  patchRestoreBakData,
  patchHrCode1,
  patchPlPayoffNull,
  patchHrPropProp,
  patchBLVUnsetPriority,
  testX,
};
