/*
 * Lists and deletes closing months on the data server; listing can be done under a given identity.
 */
import type { ListedMonth } from "../../../../shared/types/months.ts";
import { UiError } from "../../features/errors.ts";
import type { Month } from "../../reducers/month.ts";
import { apiAs, apiS } from "./endpoint.ts";

/** The closing months, oldest first: those of the practice in which the identity works. */
export async function fetchMonths(contextId = "auto", identity?: string): Promise<Month[]> {
  const months = await apiAs(identity).get<{ [id: string]: ListedMonth } | Month[]>(["months", "list"], {
    contextId,
  });
  if (Array.isArray(months)) return months;
  // The key becomes the month's id, over one it may carry, and ids are sorted as text. A list is
  // returned above as it came.
  return Object.entries(months ?? {})
    .map(([id, month]) => ({ ...month, id }))
    .sort((a, b) => a.id.localeCompare(b.id));
}

export const destroyMonth = async (month: string): Promise<unknown> => {
  // The month alone limits what is deleted.
  if (!month) throw new UiError("Chýba mesiac, ktorý sa má zmazať.");
  return apiS.delete("months", { where: { ref: { month } } });
};
