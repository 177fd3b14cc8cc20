import { onBeforeUnmount, onMounted } from "vue";
import { Store } from "../../features/store-adaptor.ts";
import { selIsPrimusConnected } from "../../reducers/app.ts";
import { sagaCleanAppointments, sagaFetchAppointments } from "../../reducers/appointments.ts";
import { dispatch } from "../elements/use-store.ts";

/** Milliseconds. */
const period = 60_000;

/**
 * Nobody tells windows of appointments that others book. What a calendar shows is therefore fetched again every minute,
 * when its window comes to the front, and when the line to the server is back.
 */
export function useFetching(beforeFetch = (): void => {}): void {
  const isConnected = (): boolean => selIsPrimusConnected(Store.instance.getState()) === true;
  const fetch = (): void => {
    beforeFetch();
    if (isConnected()) dispatch(sagaFetchAppointments());
  };
  const onVisible = (): void => {
    if (document.visibilityState === "visible") fetch();
  };
  let timer: ReturnType<typeof setInterval>;
  let unsubscribe = (): void => {};
  onMounted(() => {
    timer = setInterval(fetch, period);
    window.addEventListener("focus", fetch);
    document.addEventListener("visibilitychange", onVisible);
    let wasConnected = isConnected();
    unsubscribe = Store.instance.subscribe(() => {
      const isBack = !wasConnected && isConnected();
      wasConnected = isConnected();
      if (isBack) fetch();
    });
  });
  onBeforeUnmount(() => {
    clearInterval(timer);
    window.removeEventListener("focus", fetch);
    document.removeEventListener("visibilitychange", onVisible);
    unsubscribe();
    dispatch(sagaCleanAppointments());
  });
}
