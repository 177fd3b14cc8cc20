/** Repairs of the server's data, which it does by itself from here on. */
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { asText } from "../../../shared/scalar.ts";
import { qzDispatchUiMessage } from "../commands/ui-helpers.ts";
import { onlyForAdmin } from "../commands/user-permissions.ts";
import { orReport } from "../features/errors.ts";
import { UiError } from "../libs/ui-error.ts";
import {
  hxDbgStateGet,
  hxDbgStateSet,
  hxFixModels,
  hxRebuildIndexPatient,
  hxRebuildInfo,
  hxRebuildViews,
} from "../sagas/apis/hx-admin.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { choiceField } from "./list-options.ts";
import { optionsForm } from "./options-form.ts";
import { savedSettings } from "./saved-settings.ts";

/**
 * Anything but the string "true" counts as off, a missing state too, so the first toggle then
 * sends "true". The server gets the strings "true" and "false", not booleans.
 */
async function toggleDebugState(): Promise<void> {
  const { dbgState } = await hxDbgStateGet();
  const state = String(dbgState !== "true");
  qzDispatchUiMessage(`setting dbgState to ${state}`);
  await hxDbgStateSet(state);
}

interface Operation {
  id: string;
  label: string;
  run(): Promise<unknown>;
}

/**
 * An `id` here is what the options form stores and what `start` looks up. After a rename, a
 * setting saved under the old id would end in the UiError there. The type demands at least one
 * operation.
 */
const operations: readonly [Operation, ...Operation[]] = [
  { id: "rebuild-views", label: "rebuild views", run: hxRebuildViews },
  { id: "rebuild-info", label: "rebuild patient-info", run: hxRebuildInfo },
  { id: "rebuild-index-patient", label: "rebuild patient-index", run: hxRebuildIndexPatient },
  { id: "dbgState-set", label: "dbgState-toggle", run: toggleDebugState },
  {
    id: "dbgState-get",
    label: "dbgState-get",
    // The reading has no page to show, so it goes out as a UI message in JSON.
    run: async () => qzDispatchUiMessage(JSON.stringify(await hxDbgStateGet())),
  },
  { id: "fixModels", label: "fixModels", run: hxFixModels },
];

/** Does not wait: they take minutes, and the server tells how far it is. */
async function start(item: PrintSearchItem): Promise<false> {
  const id = asText((await savedSettings(item)).chosen("operation"));
  const operation = operations.find((one) => one.id === id);
  if (!operation) throw new UiError(`Neznáma operácia '${id}'.`);
  // The function itself is handed over, not a promise from calling it here. With `void` the result
  // is dropped on purpose, so `start` returns false while the operation still runs. Only an
  // unknown id makes `start` itself reject.
  void orReport("maintenance", operation.run);
  return false;
}

export const maintenance: PrintDefinition = {
  id: "maintenance",
  title: "Maintenance",
  isDisabled: () => !onlyForAdmin(),
  enableProfile: true,
  forceSetup: true,
  setup: {
    editorDef: (title) =>
      optionsForm(title, [
        new Section("print", "Maintenance", "", [
          choiceField("operation", "Operácia", operations, "rebuild-index-patient"),
        ]),
      ]),
    storageKey: true,
  },
  hasNoPage: true,
  payloadSlim: { mergeDataOnExecFn: start },
};
