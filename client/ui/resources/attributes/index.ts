/** Directives that templates share. */
import type { Directive } from "vue";
import { showTooltip } from "./tooltip.ts";

/** Gives the focus to the first field inside the element once the page has drawn it. */
export const vAutoFocus: Directive<HTMLElement> = {
  mounted: (element) => {
    setTimeout(() => {
      const field = element.querySelector<HTMLElement>("input") ?? element.querySelector("textarea");
      if (field) field.focus();
      else console.warn("No input element found for auto-focus", element);
    });
  },
};

export interface Tooltip {
  /** Without a text there is no tooltip. */
  text?: string | null | undefined;
  /** The text is markup. */
  html?: boolean;
  position?: "top" | "bottom" | "left" | "right";
  /** Milliseconds. */
  delay?: number;
}

const tooltips = new WeakMap<HTMLElement, { tooltip: Tooltip; hide?: () => void }>();

/** A text that shows itself to the pointer; chips without one get nothing. */
export const vTooltipConditional: Directive<HTMLElement, Tooltip> = {
  mounted: (element, { value }) => {
    const state: { tooltip: Tooltip; hide?: () => void } = { tooltip: value };
    tooltips.set(element, state);
    const hide = (): void => {
      state.hide?.();
      delete state.hide;
    };
    element.addEventListener("mouseenter", () => {
      hide();
      if (state.tooltip.text) state.hide = showTooltip(element, state.tooltip);
    });
    for (const end of ["mouseleave", "mousedown"]) element.addEventListener(end, hide);
  },
  updated: (element, { value }) => {
    const state = tooltips.get(element);
    if (state) state.tooltip = value;
  },
  beforeUnmount: (element) => tooltips.get(element)?.hide?.(),
};

/** On a repeated element, true for the last one: the list hears "loop-last" when all of it is drawn. */
export const vWatchLoopLast: Directive<HTMLElement, boolean> = {
  mounted: (element, { value }) => {
    if (value) setTimeout(() => element.dispatchEvent(new CustomEvent("loop-last", { bubbles: true })));
  },
};
