import type { InlineGrid } from "../../../shared/types/grid.ts";
import type { PrintJob } from "../../../shared/types/print.ts";
import { handleErrorFromApi } from "../features/errors.ts";
import { accessToken, apiS } from "../sagas/apis/endpoint.ts";

/** The grid viewer asks the data server by itself. */
export const gridAccess = (): { baseUrl: string; accessToken: string | null } => ({
  baseUrl: apiS.baseUrl,
  accessToken: accessToken(),
});

function open(job: Omit<PrintJob, "src">): void {
  import("../prints/run/report-window.ts")
    .then(({ openPrintWindow }) =>
      openPrintWindow({ src: "grid-view", role: "viewer", maximize: true, ...job }),
    )
    .catch((error) => handleErrorFromApi("grid-view", error));
}

/** Shows a table in the grid viewer; `true` stands for the server's own tables. */
export const openGrid = (grid: InlineGrid | true): void =>
  open(grid === true ? { data: gridAccess() } : { grid });

/** A spreadsheet of this computer, by its path there. */
export const openGridFile = (file: string): void => open({ api: "file", file });
