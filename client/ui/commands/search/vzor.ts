/*
 * Finds record templates, opens them for editing, hands them to an editor, and exports or deletes
 * several at once. Actions on one result navigate or go through `fromResult`, while the bulk ones
 * work on the whole selection through the templates API. Deleting asks first and announces each
 * removed template by an event. Exporting loads the full documents before it passes them to a
 * saga.
 */
import { escapeHtml } from "../../../../shared/html-text.ts";
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { Store } from "../../features/store-adaptor.ts";
import { publish, TEMPLATE_DELETED } from "../../libs/events.ts";
import { prompt } from "../../libs/prompt.ts";
import { sagaCreateVzor, sagaExportVzor } from "../../reducers/patient.ts";
import type { SearchItem } from "../../reducers/search.ts";
import templates from "../../sagas/apis/templates.ts";
import { createCbNavigateTo } from "../callbacks.ts";
import { fromResult, idOf, textOf } from "./common.ts";
import type { SearchKind } from "./kind.ts";

async function deleteTemplates(items: readonly SearchItem[]): Promise<void> {
  // The names are joined into HTML for the prompt, so each is escaped before the line breaks are
  // added.
  const names = items.map(({ displayName }) => escapeHtml(displayName)).join("<br>");
  // The focus starts on cancel, so a stray Enter doesn't delete anything.
  const { wasCancelled } = await prompt({ header: "Zmazať vzory", body: names, focusCancel: true });
  if (wasCancelled) return;
  for (const item of items) await templates.remove(idOf(item));
  // A second loop on purpose: the removals run one after another, and the events go out only once
  // the last has succeeded.
  for (const item of items) publish(TEMPLATE_DELETED, idOf(item));
}

/** Results hold only some of a template's fields. */
export async function exportTemplates(items: readonly SearchItem[]): Promise<void> {
  const { rows } = await templates.getByIds(items.map(idOf));
  // The database's own `_id` and `_rev` are taken off, so the exported data holds only the
  // template's content.
  const data = rows.map(({ doc: { _id, _rev, ...template } }) => template);
  // If none of the ids yields a document, no export is started.
  if (data.length > 0) Store.instance.dispatch(sagaExportVzor({ data }));
}

export const vzor: SearchKind = {
  tag: "vzor",
  scope: {
    engine: "vzor",
    label: "vzorové dekurzi",
    hintsHelp: { "vsetky=1 ": "aj skryté vzory", "stitky= ": "podľa štítkov" },
  },
  results: {
    vzor: {
      icon: "assignment",
      actions: [
        {
          id: "edit-template",
          label: "upraviť",
          icon: "mode_edit",
          callback: (_store, _index, item) => createCbNavigateTo("template", { id: idOf(item) })(),
        },
        {
          id: "continue_with_vzor",
          label: "pokračovať so vzorom",
          icon: "repeat",
          callback: fromResult("continue_with_vzor"),
          // The token comes from whoever asks for the actions. Without one, only editing is left
          // for a single result.
          available: (_store, _item, token) => Boolean(token),
        },
        {
          id: "insert_template_text",
          label: "vložiť ako text",
          icon: "note",
          keyShortcut: hotkeyMap.insertTemplateAsText,
          callback: fromResult("insert_template_text"),
          available: (_store, _item, token) => Boolean(token),
        },
      ],
      defaultAction: () => "edit-template",
      // Leaves out the `run` parameter: both actions take the whole selection in one call, so
      // there is one prompt and one export instead of one for each template.
      bulkActions: (_store, items) => [
        {
          label: "exportovať",
          icon: "import_export",
          keyShortcut: hotkeyMap.sbActionExport,
          action: () => void exportTemplates(items),
        },
        {
          label: "zmazať",
          icon: "delete",
          keyShortcut: hotkeyMap.delete,
          action: () => void deleteTemplates(items),
        },
      ],
    },
  },
  create: [
    {
      label: "Nový vzor",
      icon: "assignment",
      // The typed text becomes the title of the new template.
      fnCreate: (query) => Store.instance.dispatch(sagaCreateVzor({ data: { title: textOf(query) } })),
    },
  ],
};
