import { appendFileSync, existsSync, readFileSync } from "node:fs";
import type { PluginFactory } from "../../../server/hxplugins/types.ts";
import type { PredpisResult } from "../../../shared/types/plugin.ts";
import type { Hr } from "../../../shared/types/record.ts";

/** What a test writes into "poistovna.json" in the data folder, before the record is closed. */
export interface InsurerMood {
  /** Of every prescription: 1 accepted, -1 refused. */
  status?: number;
  /** Milliseconds until it answers. */
  delay?: number;
}

/** An insurer for tests: it notes each prescription in "poistovna.log" and answers as it is told. */
const poistovna: PluginFactory =
  ({ olvaPath }) =>
  (msg, { session }, response) => {
    const moodFile = olvaPath("poistovna.json");
    const { status = 1, delay = 0 }: InsurerMood = existsSync(moodFile)
      ? JSON.parse(readFileSync(moodFile, "utf8"))
      : {};
    const isRefused = status < 0;
    const results: PredpisResult[] = ((session as Hr).data?.["r"] ?? []).map(({ id, value }) => {
      appendFileSync(olvaPath("poistovna.log"), `${msg} ${value["id"]?.value}\n`);
      const result = isRefused
        ? { status, note_zp: "chýba odporúčanie" }
        : { status, barcode: `B${id}`, note_zp: null };
      return { sectionCode: "r", sectionId: String(id), result };
    });
    setTimeout(() => {
      if (isRefused) response.send("Poisťovňa recept odmietla.", "recept");
      response.end(msg === "DATA_SESSION_CLOSE" ? results : undefined, false);
    }, delay);
    return true;
  };

export default poistovna;
