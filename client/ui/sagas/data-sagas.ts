/** Data brought in and out by hand, printer profiles among them, and the refresh of remembered choices. */
import { call, put, select } from "typed-redux-saga";
import { ExpandHistory, type Histories, type HistoryEntry } from "../../../lib/qzeditors/expand-history.ts";
import type { SearchItem } from "../../../lib/qzeditors/fields/field-search.ts";
import { textToValue } from "../../../shared/html-text.ts";
import type { CalendarImport, CutSeries } from "../../../shared/types/appointments.ts";
import { saveFiles } from "../commands/save-files.ts";
import { qzDispatchUiMessage } from "../commands/ui-helpers.ts";
import {
  cuLoaded,
  type PrinterProfile,
  sagaCuUpdate,
  selCurrentIdentity,
  selPrinterProfiles,
} from "../reducers/current-user.ts";
import type { RootState } from "../reducers/index.ts";
import { sagaExportData, sagaImportData, sagaImportPrintSettings } from "../reducers/patient.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { type DataImport, hxImportData } from "./apis/hx-admin.ts";
import { fetchBundlesMeta, hxFetchCodeSystemItems } from "./apis/hx-codesystem.ts";
import { workSagaCuUpdate } from "./current-user-sagas.ts";
import { handleErrorFromSaga, takeEvery } from "./saga-helpers.ts";

/**
 * The one kind of data handled by its own worker here, on import as well as on export.
 */
const printSettings = "print-settings";

/**
 * A null or missing count reads "bez konca", while 0 stays a number: a title "Kontrola" with left
 * 3 becomes "Kontrola (3)".
 */
function tellCutSeries(series: readonly CutSeries[]): void {
  const missing = series.map(({ title, left }) => `${title} (${left ?? "bez konca"})`).join(", ");
  const text = `Z opakovaných udalostí je v kalendári len prvý termín. Ďalšie doplňte: ${missing}`;
  qzDispatchUiMessage({ text, severity: 5 });
}

/**
 * Printer profiles are passed on by an action and end here; everything else goes to the server,
 * whose answer may name repeated events to be completed by hand.
 */
export function* workSagaImportData({ payload }: { payload: DataImport }) {
  if (payload.type === printSettings) {
    yield* put(sagaImportPrintSettings({ file: payload.file }));
    return;
  }
  try {
    const response = yield* call(hxImportData, payload);
    // An error status arrives as an ordinary response, so it is thrown to reach the same handler
    // as a failed request.
    if (response.status >= 400) throw response;
    const text = yield* call([response, response.text]);
    // An empty body is a valid answer; JSON.parse would throw on it, so it counts as an object
    // without series.
    const { series = [] }: Partial<CalendarImport> = text ? JSON.parse(text) : {};
    if (series.length > 0) yield* call(tellCutSeries, series);
  } catch (error) {
    yield* call(handleErrorFromSaga, "patient", error);
  }
}

/**
 * The shape of the exchanged file, for example { Recept: { ambulancia: { x: 1, y: 2 } } }.
 */
type Profiles = { [printId: string]: { [profileId: string]: PrinterProfile } };

/**
 * Turns the nested file into a flat list of sections and stores them under the current identity
 * through the same worker that saves other changes of the user's settings.
 */
export function* workSagaImportPrintSettings({ payload: { file } }: { payload: { file: File } }) {
  const identity = selCurrentIdentity((yield* select()) as RootState) ?? "";
  const profiles = JSON.parse(yield* call([file, file.text])) as Profiles;
  const { gWrapedIdentitySectionToJson, printerProfilesSections } = yield* call(
    () => import("../configs/printer-profiles.ts"),
  );
  // Recept with ambulancia gives one profile { x: 1, y: 2, profileId: "ambulancia", printId:
  // "Recept" }. The ids are spread in last, so the keys of the file win over fields of the same
  // name inside a profile.
  const sections = Object.entries(profiles).flatMap(([printId, byName]) =>
    printerProfilesSections(
      identity,
      Object.entries(byName).map(([profileId, profile]) => ({ ...profile, profileId, printId })),
      printId,
    ),
  );
  const update = sagaCuUpdate({ data: gWrapedIdentitySectionToJson(identity, sections) });
  // Called directly, not dispatched, because its result is needed: a falsy one means that nothing
  // was stored, and success must not be told.
  if (!(yield* call(workSagaCuUpdate, update))) return;
  qzDispatchUiMessage({ text: "... import bol úspešný.", severity: 1 });
}

export function* workSagaExportData({ payload: { type } }: { payload: { type: string } }) {
  if (type !== printSettings) return;
  // Without any profiles the file still comes out, holding an empty object.
  const profiles = selPrinterProfiles((yield* select()) as RootState) ?? {};
  yield* call(saveFiles, [{ fn: "print-profiles.json", content: JSON.stringify(profiles, null, 2) }]);
}

/** A remembered choice with the item's present data; its text keeps the form that its field gave it. */
function renew(entry: HistoryEntry, item: SearchItem): HistoryEntry {
  // An entry without a value is treated as an empty item, so the fields below can be read.
  const old = (entry.value ?? {}) as SearchItem;
  const { ids, props } = item.payloadSlim ?? {};
  // Only the name inside the text is exchanged: "Vyšetrenie" becomes "Komplexné vyšetrenie", and
  // whatever the field wrote around it stays. A text that lacks the old name is left as it was.
  const value = old.value?.replace(textToValue(old.displayName), textToValue(item.displayName));
  // The order matters: the item's present data covers the old, then ids, props and the kept text
  // cover both. Were value not last, the item's own could replace the field's form.
  return { ...entry, value: { ...old, ...item, ids, props, value } as HistoryEntry["value"] };
}

/** Code lists change: what was chosen before must not come back under an old price or name. */
export function* workUpdateExpandHistory() {
  const history = new ExpandHistory("");
  // Histories are grouped by key and then by item id; the set asks only once for an item chosen
  // under several keys.
  const ids = new Set(Object.values(history.getData()).flatMap(Object.keys));
  if (ids.size === 0) return;
  try {
    const meta = yield* call(fetchBundlesMeta);
    const last = history.getLastUpdate();
    // The part before the first slash names the code list: "vykon/60" gives "vykon".
    const sourceOf = (id: string): string => id.split("/")[0] ?? "";
    // An id is wanted when its list has an import date later than the last refresh: imported
    // 2026-03-01 and refreshed 2026-02-01, it is fetched. Without an earlier refresh any import
    // date will do; a list without one is left alone.
    const wanted = [...ids].filter((id) => {
      const importedOn = meta[sourceOf(id)]?.importedOn;
      return importedOn !== undefined && (!last || new Date(importedOn) > new Date(last));
    });
    if (wanted.length === 0) return;
    const items = yield* call(hxFetchCodeSystemItems, wanted);
    if (hasErr(items)) throw items.err;
    // Answers are keyed by list and then by the rest of the id. For "vykon/60" slice(6) gives
    // "60"; further slashes would stay in the code.
    const itemOf = (id: string) =>
      items[sourceOf(id)]?.[id.slice(sourceOf(id).length + 1)] as SearchItem | undefined;
    const refreshed: Histories = {};
    // Something may have been chosen since.
    for (const [key, entries] of Object.entries(history.getData())) {
      refreshed[key] = {};
      for (const [id, entry] of Object.entries(entries)) {
        // Three outcomes: an entry not asked for is kept untouched, also one added during the
        // requests; one with an answer is renewed; one asked for but not returned is dropped from
        // the history.
        const item = itemOf(id);
        if (!wanted.includes(id)) refreshed[key][id] = entry;
        else if (item) refreshed[key][id] = renew(entry, item);
      }
    }
    // Reached only after both answers came, so after a failure the old date stays and the next
    // login tries again.
    history.setLastUpdate();
    // No yield lies between the second reading of the history and this write, so no other saga can
    // add a choice in between.
    history.setData(refreshed);
    qzDispatchUiMessage({ text: "Lokálna história bola aktualizovaná...", autoremove: 4000 });
  } catch (error) {
    yield* call(handleErrorFromSaga, "workUpdateExpandHistory", error);
  }
}

/**
 * The action that workSagaImportData puts for printer profiles comes back here and starts their
 * own worker.
 */
export default function* dataSagas() {
  yield* takeEvery(sagaImportData, workSagaImportData);
  yield* takeEvery(sagaImportPrintSettings, workSagaImportPrintSettings);
  yield* takeEvery(sagaExportData, workSagaExportData);
  yield* takeEvery(cuLoaded, workUpdateExpandHistory);
}
