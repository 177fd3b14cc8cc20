import type { ListedMonth } from "../../../../shared/types/months.ts";
import { UiError } from "../../features/errors.ts";
import type { Month } from "../../reducers/month.ts";
import { apiS } from "./endpoint.ts";

/** The closing months, oldest first. */
export async function fetchMonths(contextId = "auto"): Promise<Month[]> {
  const months = await apiS.get<{ [id: string]: ListedMonth } | Month[]>(["months", "list"], {
    contextId,
  });
  if (Array.isArray(months)) return months;
  return Object.entries(months ?? {})
    .map(([id, month]) => ({ ...month, id }))
    .sort((a, b) => a.id.localeCompare(b.id));
}

export const destroyMonth = async (month: string): Promise<unknown> => {
  if (!month) throw new UiError("Chýba mesiac, ktorý sa má zmazať.");
  return apiS.delete("months", { where: { ref: { month } } });
};
