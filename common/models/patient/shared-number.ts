import { pQueryView } from "../../../lib/model-helper.ts";
import type { HookContext } from "../../../lib/rest/index.ts";
import { deliverTo } from "../../../lib/utils.ts";
import { fixRc, verifyRC } from "../../../shared/clever-utils.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import type { UiMessagePayload } from "../../../shared/types/ui-message.ts";
import type { StoredPatient } from "./model.ts";

/**
 * Claims and prescriptions go by the birth number: two children with one would be taken for one child. Whoever gives a
 * card the number of another one reads it; an old double card has to stay editable, so nothing is refused. The message
 * goes when one of the cards is corrected.
 */
export async function tellSharedNumber(ctx: HookContext<StoredPatient>): Promise<void> {
  const { app, model, instance, currentInstance, options } = ctx;
  const former = currentInstance?.rcClean;
  if (instance?.rcClean === former) return;
  const emitter = { spark: options.sparkId, identity: options.identity };
  for (const rc of [former, instance?.rcClean]) {
    if (!verifyRC(rc).isValid) continue;
    const tell = (message: UiMessagePayload) =>
      app.get("hxToUI")?.("MESSAGE", { id: `rc-${rc}`, ...message }, emitter, deliverTo.onlyForEmitter);
    const { rows } = await pQueryView(model, "byRc", { key: rc, include_docs: true });
    if (rows.length > 1) {
      const cards = rows.map(
        ({ doc }) => `${doc?.["lastName"]} ${doc?.["firstName"] ?? ""} (${doc?.["code"]})`,
      );
      const text = `Rodné číslo ${fixRc(rc)} je na viacerých kartách: ${escapeHtml(cards.join(", "))}. Jednu z nich opravte.`;
      tell({ text, severity: 10, stays: true, refresh: rc === former });
    } else if (rc === former) tell({ text: true });
  }
}
