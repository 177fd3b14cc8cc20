import type { DekurzHTML, Hr } from "../../../../shared/types/record.ts";
import { addResponseListener, dispatchTask } from "../../libs/worker-helpers.ts";

let runs = 0;

/** Records as the history shows them, made beside the page: a patient of many years has thousands. */
export function renderRecords(records: readonly Hr[]): Promise<DekurzHTML[]> {
  const run = `print ${runs++}`;
  const rendered = new Map<string, DekurzHTML>();
  return new Promise((resolve, reject) => {
    const stop = addResponseListener(run, ({ refId, res }) => {
      const [name, index = ""] = refId?.split("#") ?? [];
      if (name !== run) return;
      if (index !== "end") {
        rendered.set(index, res);
        return;
      }
      stop();
      // One that fails gets no reply, and the next one is rendered.
      if (rendered.size === records.length) resolve([...rendered.values()]);
      else reject(new Error("Obsah dekurzu sa nepodarilo pripraviť na tlač."));
    });
    for (const [index, { type, data }] of records.entries()) {
      dispatchTask("print", { refId: `${run}#${index}`, type, json: data });
    }
    dispatchTask("print", { refId: `${run}#end` });
  });
}
