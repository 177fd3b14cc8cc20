/**
 * Pages and dialogs are downloads of their own, so that the first page comes quickly. Afterwards all of them are loaded:
 * a record has to be closed also while the server is away, or when it has a newer version and these files no more.
 */
import { partsOnDemand } from "../libs/on-demand.ts";
import { routerConfig } from "./router-config.ts";

const parts: readonly (() => Promise<unknown>)[] = [
  ...routerConfig.map(({ page }) => page),
  () => import("./check-hr-dialog.ts"),
  () => import("./template-language.ts"),
  () => import("../resources/calendar/day-calendar.vue"),
  () => import("../resources/calendar/prompt-calendar-view.vue"),
  () => import("../resources/navigation/components/message-dialog.vue"),
  () => import("../resources/navigation/components/message-forms.ts"),
  () => import("../resources/navigation/search/search-item-detail.vue"),
  () => import("../resources/patient/components/month-remote-zp.vue"),
  () => import("../resources/patient/overview/patient-overview-dialog.vue"),
  () => import("../resources/summary/chip-dialog/chip-dialog-contacts.vue"),
  () => import("../resources/summary/event-messages.ts"),
  () => import("../resources/wizards/patient-code.vue"),
  () => import("../resources/stack/new-stack-prompt.vue"),
  () => import("../resources/scanner/barcode-scanner-dialog.vue"),
  () => import("../resources/exchange/export-data.vue"),
  () => import("../resources/exchange/import-data.vue"),
  () => import("../resources/exchange/data-exchange.vue"),
  () => import("../resources/templates/mask-panel.vue"),
  () => import("../resources/templates/mask-wizard.ts"),
  () => import("../resources/hotkeys/hotkey-help-dialog.vue"),
  () => import("../prints/index.ts"),
  () => import("../prints/run/print-content.ts"),
  () => import("../sagas/apis/masks.ts"),
];

async function loadAll(all: typeof parts): Promise<void> {
  for (const load of all) await load().catch((error) => console.warn("load ahead", error));
}

export async function loadAhead(): Promise<void> {
  // Whoever asks for a comment types it at once: until the question stands there, the letters go elsewhere.
  await loadAll(partsOnDemand());
  await loadAll(parts);
  // Pages bring more of them: the wizards of fields.
  await loadAll(partsOnDemand());
}
