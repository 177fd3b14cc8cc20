import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ServerApp } from "../lib/application.ts";
import { startPluginHost } from "../server/hxplugins/host.ts";
import type { PluginResult, PredpisResult } from "../shared/types/plugin.ts";
import type { Hr } from "../shared/types/record.ts";

type Answer = PredpisResult["result"] | Error | "never";

export interface FakeInsurer {
  /** What it was told, in order: "DATA_SESSION_CLOSE" with the record as the plugin got it ... */
  told: { msg: string; session: Hr }[];
  /** Its answer to each prescription section; after `delay` milliseconds. */
  answer: (sectionCode: string, sectionId: string) => Answer;
  delay: number;
  close(): void;
}

/** Registers prescriptions through the real plugin host, which gives it `patience` milliseconds to answer. */
export function startFakeInsurer(app: ServerApp, patience = 10_000): FakeInsurer {
  const folder = mkdtempSync(join(tmpdir(), "olva-insurer-"));
  const insurer: FakeInsurer = {
    told: [],
    answer: (_code, id) => ({ status: 1, barcode: `B${id}`, note_zp: null }),
    delay: 0,
    close: () => {},
  };

  const register = (session: Hr): PluginResult<PredpisResult[]>["data"] | Error | "never" => {
    const results: PredpisResult[] = [];
    for (const sectionCode of ["r", "r-ml", "pp"]) {
      for (const { id } of session.data?.[sectionCode] ?? []) {
        const sectionId = String(id);
        const result = insurer.answer(sectionCode, sectionId);
        if (result instanceof Error || result === "never") return result;
        results.push({ sectionCode, sectionId, result });
      }
    }
    return results;
  };

  const key = "insurer";
  const messages = ["DATA_SESSION_CLOSE", "DATA_SESSION_CANCEL", "DATA_SESSION_CLOSE_SUCCESS"];
  const host = startPluginHost({
    app,
    folder,
    patience,
    readPatient: async (id) => ({ id }),
    isTrue: async () => true,
    loaded: {
      plugins: {
        [key]: {
          config: { waitForMe: true, data: ["session"] },
          fn: (msg, { session }, response) => {
            insurer.told.push({ msg, session });
            const answer = msg === "DATA_SESSION_CLOSE" ? register(session) : false;
            if (answer === "never") return true;
            setTimeout(
              () => response.end(answer, answer instanceof Error ? undefined : false),
              insurer.delay,
            );
            return true;
          },
        },
      },
      subscriptions: Object.fromEntries(messages.map((msg) => [msg, [{ key, config: {} }]])),
    },
  });
  app.set("msgToHx", host.msgToHx);
  insurer.close = () => {
    host.close();
    rmSync(folder, { recursive: true, force: true });
  };
  return insurer;
}
