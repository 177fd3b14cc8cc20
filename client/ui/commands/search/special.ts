/*
 * Makes knowledge base articles searchable under the tag "?" and opens the chosen one in a new
 * tab, its address taken from the result itself.
 */
import { installation } from "../../../../shared/installation.ts";
import type { SearchKind } from "./kind.ts";

/** Articles of the knowledge base. */
export const special: SearchKind = {
  tag: "?",
  scope: {
    engine: "special",
    sourceId: "special",
    label: "special",
    isOffered: () => installation.knowledgeBaseUrl !== "",
    hintsHelp: {},
  },
  results: {
    special: {
      icon: "help_outline",
      actions: [
        {
          id: "showHelp",
          label: "Zobraziť",
          icon: "help_outline",
          callback: (_store, _index, item) => {
            const url = String(item.payloadSlim?.props?.["url"] ?? "");
            // A missing address or another scheme, such as "javascript:", fails the test, and
            // nothing opens.
            if (/^https?:/.test(url)) window.open(url, "_blank", "noopener");
          },
        },
      ],
      defaultAction: () => "showHelp",
    },
  },
};
