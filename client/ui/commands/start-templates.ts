/** What other parts of the page ask of templates and masks, and the templates' way to the server. */

import masks from "../sagas/apis/masks.ts";
import templates, { initTemplates } from "../sagas/apis/templates.ts";
import { provideTemplates } from "./callbacks.ts";
import { provideSearchActions } from "./search-bar-config.ts";
import { provideWindowFunctions } from "./window-functions.ts";

provideTemplates(async (id) => ({ ...(await templates.getById(id)) }));
provideWindowFunctions({ qzGetTemplates: (tags) => templates.findAll(false, true, tags) });
provideSearchActions({
  deleteTemplates: async (ids) => {
    for (const id of ids) await templates.remove(id);
  },
  deleteMask: async (id) => {
    await masks.remove(id);
  },
});

export const startTemplates = (): Promise<void> => initTemplates();
