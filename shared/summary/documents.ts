import type { SummaryTransform } from "./types.ts";

/** The patient's folder; what is known of it stays until the plugin tells more. */
export const documents: SummaryTransform = {
  unset: false,
  final(summary, _sessions, patient, { pluginDocuments }) {
    if (patient.code && pluginDocuments?.enabled !== false) summary.documents = pluginDocuments?._data ?? {};
    return summary;
  },
};
