import { hrStates } from "../../../shared/cs.ts";
import { isOn } from "../../../shared/scalar.ts";
import type { ListedVisit, VisitList, VisitOptions } from "../../../shared/types/print-lists.ts";
import { Busy } from "../commands/busy.ts";
import { fetchAmbulantnaKniha } from "../sagas/apis/hx-report.ts";
import { renderRecords } from "./run/render-records.ts";

/** What the rules of the claims read. */
const CHECKED = ["vv", "vd", "pn", "t-preukaz-trvania-dpn", "b-pd", "r", "r-p", "r-ml", "pl"];

/** A month has thousands of records: only what is shown or checked comes of each. */
function neededSections({ filterSections, show, check }: VisitOptions): string[] | undefined {
  if (show.includes("dekurz")) return undefined;
  return [...new Set([...filterSections, "vd", "vv", ...(isOn(check) ? CHECKED : [])])];
}

/** With the open ones the server answers the cancelled ones, too. */
const isAsked = ({ state }: ListedVisit, hrState: VisitOptions["hrState"]): boolean =>
  String(hrState) !== String(hrStates.open) || state !== hrStates.canceled;

/** The visits of some days. False: they did not come, and the user knows. */
export const printAmbulantnaKniha = (options: VisitOptions): Promise<VisitList | false> =>
  Busy.instance.whileReading(async () => {
    const answer = await fetchAmbulantnaKniha({ ...options, filterSections: neededSections(options) });
    if (!answer) return false;
    const answered = (answer.hrs ?? []) as readonly ListedVisit[];
    let hrs = answered.filter((record) => isAsked(record, options.hrState));
    if (options.show.includes("dekurz")) {
      const contents = await renderRecords(hrs);
      hrs = hrs.map((record, index) => ({ ...record, _content: contents[index] ?? "" }));
    }
    return { hrs, _options: options };
  });
