/** Milliseconds after which long work lets keys and drawing in. */
const sliceLength = 8;

/** To be awaited between the steps of long work; it waits only when the present slice is over. */
export function inSlices(): () => Promise<void> {
  let sliceEnd = performance.now() + sliceLength;
  return async () => {
    if (performance.now() <= sliceEnd) return;
    await new Promise<void>((resolve) => setTimeout(resolve));
    sliceEnd = performance.now() + sliceLength;
  };
}
