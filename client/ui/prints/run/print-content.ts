import { dekurzToJSON } from "../../../../lib/qzeditors/data/index.ts";
import { currentDataForPrint, currentPrintKeys } from "../../commands/current-data-for-print.ts";
import { handleErrorFromApi } from "../../features/errors.ts";
import { finishJob } from "./job.ts";
import { openPrintWindow } from "./report-window.ts";

/** Section markup that stands in no record, such as a template's, printed as if it were the open one's content. */
export async function printContent(html: string): Promise<void> {
  const title = "Opis";
  void handleErrorFromApi(title);
  try {
    const data = currentDataForPrint(currentPrintKeys());
    const s = { ...data.s, data: dekurzToJSON(html) };
    await openPrintWindow(await finishJob({ src: "opis", _dataToHtml: true, data: { ...data, s } }, {}));
  } catch (error) {
    await handleErrorFromApi(title, error);
  }
}
