/**
 * Closed visits that could not be written to the national e-health system: the users are reminded of them, and have
 * them sent again once card and gateway are there.
 */
import { professionalOf, WaitingVisits, writes } from "../../lib/ezdravie/waiting.ts";
import type { Response } from "../../server/hxplugins/response.ts";
import type { PluginFactory } from "../../server/hxplugins/types.ts";
import { rcDigits } from "../../shared/clever-utils.ts";
import { hrStates } from "../../shared/cs.ts";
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

  function remind(professional: string, response: Response): void {
    const count = waiting.filesOf(professional).length;
    if (count === 0) return;
    response.send(
      (msg) =>
        msg
          .text(`Máte neodoslané záznamy (${count}) do eZdravie.`)
          .important()
          .toAll()
          .action("UI_EZ_RECOVERY_START", "Teraz odoslať záznamy", {}),
      "ez-recovery-info",
    );
  }

  function remindLater(): void {
    clearTimeout(timer);
    timer = setTimeout(() => {
      try {
        for (const professional of waiting.professionals()) remind(professional, toWindows);
      } catch (error) {
        log.error({ err: error }, "the waiting visits can't be counted");
      }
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
      setImmediate(() => response.send(true, "ez-recovery-info"));
      void run(response);
    } else if (msg === "LOGIN_INFO") {
      remind(professionalOf(identity), response);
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
