import type { DekurzHTML, Hr } from "../../../../shared/types/record.ts";
import { addResponseListener, dispatchTask, restartWorker } from "../../libs/worker-helpers.ts";

let runs = 0;

/** A record takes milliseconds: a worker that says nothing for so long has died. */
const SILENCE = 10_000;

/** Records as the history shows them, made beside the page: a patient of many years has thousands. */
export function renderRecords(records: readonly Hr[]): Promise<DekurzHTML[]> {
  const run = `print ${runs++}`;
  const rendered = new Map<string, DekurzHTML>();
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error("Obsah dekurzu sa nepodarilo pripraviť na tlač."));
    let isSilent = false;
    // Behind an open print dialog it rings late, before the replies that have come meanwhile: only the second one counts.
    const watch = setInterval(() => {
      if (isSilent) {
        stop();
        restartWorker();
        fail();
      }
      isSilent = true;
    }, SILENCE / 2);
    const stopListening = addResponseListener(run, ({ refId, res }) => {
      isSilent = false;
      const [name, index = ""] = refId?.split("#") ?? [];
      if (name !== run) return;
      if (index !== "end") {
        rendered.set(index, res);
        return;
      }
      stop();
      // One that fails gets no reply, and the next one is rendered.
      if (rendered.size === records.length) resolve([...rendered.values()]);
      else fail();
    });
    const stop = () => {
      clearInterval(watch);
      stopListening();
    };
    for (const [index, { type, data }] of records.entries()) {
      dispatchTask("print", { refId: `${run}#${index}`, type, json: data });
    }
    dispatchTask("print", { refId: `${run}#end` });
  });
}
