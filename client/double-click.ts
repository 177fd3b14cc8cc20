/**
 * The second press of a double click belongs to what the first one hit. Menus, lists and questions close at the first
 * press, or come to lie under the mouse: nobody means what is there by then, and it hears nothing of the second one.
 *
 * Imported before all else that listens to the window, which would have heard it already.
 */

/** What lies over the page. A row that has gone or moved up is another one; a calendar draws its days anew. */
const layers = [
  ".editor-dropdown > li",
  ".editor-dropdown",
  ".date-picker",
  ".dialog-frame",
  ".result",
  ".search-results",
  ".search-overlay",
  ".side-overlay",
  ".toolbox",
  ".grid-menu",
].join();

/**
 * Each row opens a patient, and another one when somebody has come to the list meanwhile, or the first press has scrolled
 * it. The name of a visit's doctor goes with the first press, and the summary comes to lie there.
 */
const rows = ".patient-line, .grid-row, .chip.doctor";

const nearest = (target: EventTarget | null, among: string): Element | null =>
  target instanceof Element ? target.closest(among) : null;

/** Nothing when it belongs to the page itself. */
export const layerAt = (target: EventTarget | null): Element | null => nearest(target, layers);

/** Nobody has pressed here since another window had the focus: it may have closed, or given way, with the first press. */
let first: Element | null | undefined;
let isStray = false;

function hear(event: MouseEvent): void {
  const { type, target, detail } = event;
  if (type === "mousedown") {
    const place = nearest(target, `${rows}, ${layers}`);
    if (detail < 2) first = place;
    isStray = detail > 1 && place !== first;
  }
  // A click by keyboard has no count.
  if (!isStray || detail < 2) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

for (const type of ["mousedown", "mouseup", "click", "dblclick"] as const) {
  window.addEventListener(type, hear, true);
}
// Not in the capture phase: what loses the focus inside the page is none of it.
window.addEventListener("blur", () => {
  first = undefined;
});
