/**
 * Closed visits that could not be written to the national e-health system: the users are reminded of them, and have
 * them sent again once card and gateway are there.
 */
import { existsSync } from "node:fs";
import { professionalOf, WaitingVisits, writes } from "../../lib/ezdravie/waiting.ts";
import type { Response } from "../../server/hxplugins/response.ts";
import type { PluginFactory } from "../../server/hxplugins/types.ts";
import { rcDigits } from "../../shared/clever-utils.ts";
import { hrStates } from "../../shared/cs.ts";
import { listWaiting, waitingGrid } from "./list.ts";
import { resendVisits } from "./resend.ts";

interface Settings {
  /** Milliseconds between two reminders. */
  reminderPause?: number;
}

const recovery: PluginFactory<Settings> = (
  { eZdravie, olvaPath, reminderPause = 600_000 },
  toWindows,
  log,
) => {
  if (!eZdravie) {
    log.warn("plugin ezdravie-recovery will not be enabled, becasuse eZdravie.disabled");
    return false;
  }
  const waiting = new WaitingVisits(olvaPath("ez-recovery"));
  let timer: NodeJS.Timeout | undefined;
  let isRunning = false;

  /**
   * Of one doctor's visits, or for each doctor of his. A window shows the last reminder alone, so each lists the visits
   * of all doctors.
   */
  async function remind(response: Response, own?: string): Promise<void> {
    const counts = () =>
      (own === undefined ? waiting.professionals() : [own])
        .map((professional) => waiting.filesOf(professional).length)
        .filter((count) => count > 0);
    try {
      if (counts().length === 0) return;
      const list = await listWaiting(waiting, toWindows.app, log);
      // A run that has begun meanwhile reminds of what it leaves.
      if (isRunning) return;
      const data = list.filter(({ file }) => existsSync(file)).map(({ row }) => row);
      for (const count of counts())
        response.send((msg) => {
          msg
            .text(`Máte neodoslané záznamy (${count}) do eZdravie.`)
            .important()
            .toAll()
            .action("UI_EZ_RECOVERY_START", "Teraz odoslať záznamy", {});
          if (data.length > 0) msg.grid({ data, def: waitingGrid });
        }, "ez-recovery-info");
    } catch (error) {
      log.error({ err: error }, "the waiting visits can't be counted");
    }
  }

  function remindLater(): void {
    clearTimeout(timer);
    timer = setTimeout(() => {
      void remind(toWindows);
      remindLater();
    }, reminderPause);
  }

  async function run(response: Response): Promise<void> {
    if (isRunning) return;
    isRunning = true;
    clearTimeout(timer);
    try {
      await resendVisits(eZdravie!, waiting, toWindows.app, log);
    } catch (error) {
      log.error({ err: error }, "the waiting visits were not all sent");
      response.send(
        (msg) => msg.text("Opravný zápis do NCZI zlyhal. Možno karta ?").important().toAll(),
        "ez-recovery-error",
      );
    } finally {
      isRunning = false;
      void remind(toWindows);
      remindLater();
    }
  }

  /** What a visit came to last, to be done once more after a write of it that is under way. */
  const latest = new Map<string, () => void>();

  function follow(visitId: string, change: () => void): void {
    change();
    latest.set(visitId, change);
    // When that write fails, it leaves its own, older content.
    const again = () => {
      if (latest.get(visitId) !== change) return;
      latest.delete(visitId);
      change();
    };
    writes.run(visitId, again).catch((error) => log.error({ err: error }, `visit ${visitId}`));
  }

  remindLater();

  return (msg, { identity, session, patient }, response) => {
    if (msg === "UI_EZ_RECOVERY_START" && !response.isLeftOver) {
      response.send(true, "ez-recovery-error");
      setImmediate(() => {
        response.send(true, "ez-recovery-info");
        void run(response);
      });
    } else if (msg === "LOGIN_INFO") {
      void remind(response, professionalOf(identity));
    } else if (msg === "DATA_PATIENT_CHANGE") {
      waiting.correct(patient.id, rcDigits(patient.rc));
    } else if (session?.state === hrStates.closed) {
      follow(session.id, () => waiting.change(session));
    } else if (session?.state === hrStates.canceled) {
      follow(session.id, () => waiting.forget(session.id));
    }
    response.end();
    return true;
  };
};

export default recovery;
