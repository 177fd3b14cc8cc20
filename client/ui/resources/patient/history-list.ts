/** Which records the history lists, and how many of the lines are drawn. */
import { type ComputedRef, computed, ref, shallowRef, watch } from "vue";
import { toDate } from "../../../../shared/time-helper.ts";
import { redSetPageHistoryLegend, selBusy, selPageHistory } from "../../reducers/app.ts";
import {
  selCurrentPatientId,
  selCurrentPatientReportingsCollection,
  selCurrentPatientSessionsCollection,
} from "../../reducers/patient.ts";
import { dispatch, useSelector } from "../elements/use-store.ts";
import { HistoryEntries, type HistoryEntry } from "./history-entries.ts";

/** The newest lines are there at once; a long list grows behind them, frame by frame. */
const firstLines = 40;
/**
 * With 400 lines the drawn count goes 40, 190, 340, 490, one step a frame.
 */
const moreLines = 150;

/** While the list is hidden, or another patient is being opened, it costs nothing. */
export function useHistoryList(isVisible: ComputedRef<boolean>) {
  const records = useSelector(selCurrentPatientSessionsCollection);
  const reportings = useSelector(selCurrentPatientReportingsCollection);
  const page = useSelector(selPageHistory);
  const isReady = useSelector((state) => selBusy(state).active === 0);

  const source = new HistoryEntries();
  const entries = shallowRef<HistoryEntry[]>([]);
  const expanded = shallowRef<ReadonlySet<string>>(new Set());
  // Empties the list at once, so the former patient's lines don't stay while the next one loads.
  // It also brings the drawn count back to its start.
  watch(useSelector(selCurrentPatientId), () => {
    entries.value = [];
  });
  watch(
    [isVisible, isReady, records, reportings, () => page.value.showYears],
    () => {
      // Both flags are watched as well, so a change that was passed over here is caught up with
      // when the list is shown and nothing is busy.
      if (!isVisible.value || !isReady.value) return;
      entries.value = source.list(records.value, reportings.value, page.value.showYears);
      expanded.value = new Set(records.value.expandedItems);
      const total = records.value.storeKeys.length;
      const shown = entries.value.length;
      // With no lines, the current year stands in for the last one.
      const lastYear = toDate(entries.value.at(-1)?.slice.time ?? new Date()).getFullYear();
      const { total: oldTotal, shown: oldShown, lastYear: oldYear } = page.value;
      // The legend lives in the same page state that is read here, so it is dispatched only when
      // one of its numbers differs.
      if (total === oldTotal && shown === oldShown && lastYear === oldYear) return;
      dispatch(redSetPageHistoryLegend({ total, shown, lastYear }));
    },
    { immediate: true },
  );

  const drawn = ref(firstLines);
  const drawnEntries = computed(() => entries.value.slice(0, drawn.value));
  // Watching `drawn` too makes each step start the next, until it reaches the length of the list.
  // A refreshed list that isn't empty keeps the count it had.
  watch([entries, drawn], () => {
    if (entries.value.length === 0) drawn.value = firstLines;
    else if (drawn.value < entries.value.length) {
      requestAnimationFrame(() => {
        drawn.value += moreLines;
      });
    }
  });
  return { records, page, isReady, entries, expanded, drawnEntries };
}
