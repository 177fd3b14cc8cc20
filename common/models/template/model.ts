import { defineModel, type Model } from "../../../lib/rest/index.ts";
import { syncVzory } from "./sync.ts";

/** A prepared visit record. Workstations write their own ones by replication, with any further fields. */
export interface Template {
  title: string;
  /** Typed in the editor; of one template only. */
  shortcut?: string;
  description?: string;
  type?: string;
  summary?: string;
  data?: object;
  /** In which case it is offered. */
  if?: string;
  tags?: string[];
  /** The collection from which it is kept up to date. */
  source?: string;
  [field: string]: unknown;
}

export interface TemplateOperations {
  /**
   * Brings the templates of a collection to what the folder holds: one JSON file each, told apart by their titles.
   * Those of other collections and the practice's own stay as they are.
   */
  syncVzory(source: string, folder: string): Promise<void>;
}

declare module "../../../lib/application.ts" {
  interface Models {
    template: Model<Template> & TemplateOperations;
  }
}

const viewOf = (field: string) => ({ map: `function (doc) { if (doc.${field}) emit(doc.${field}, null); }` });

export const template = defineModel<Template, TemplateOperations>({
  name: "template",
  database: "amb-templates",
  designDocs: {
    // Workstations get these views by replication and ask them by name.
    template: {
      views: { byTitle: viewOf("title"), bySource: viewOf("source"), byShortcut: viewOf("shortcut") },
    },
  },
  operations: (model) => ({ syncVzory: (source, folder) => syncVzory(model, source, folder) }),
});
