import type { CallOptions, Model } from "../../../lib/rest/index.ts";
import type { Hr } from "../../../shared/types/record.ts";

export type HrCommand =
  | { operation: "delete"; ids: string[] }
  | { operation: "create"; data: Hr }
  /** Whole records with their ids. */
  | { operation: "update"; data: Hr[] }
  /** As new records, whatever ids they bring. */
  | { operation: "bulk-create"; data: Hr[] };

export async function applyCmd(hr: Model<Hr>, command: HrCommand, options?: CallOptions): Promise<void> {
  // Bulk procedures repair records: nothing is sent to the insurers once more.
  const quietly = { ...options, skipChanged: true };
  switch (command.operation) {
    case "delete":
      for (const id of command.ids) await hr.deleteById(id, options);
      break;
    case "create":
      await hr.create(command.data, options);
      break;
    case "update":
      for (const record of command.data) await hr.upsert(record, quietly);
      break;
    case "bulk-create":
      for (const { id: _id, _id: __id, ...record } of command.data) await hr.create(record, options);
      break;
    default:
      throw new TypeError(`unsupported hr command '${(command as { operation: string }).operation}'`);
  }
}
