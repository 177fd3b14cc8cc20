/*
 * Builds a tooltip box at once, but puts it into the page and places it only when the delay is
 * over. The function given back works before and after that moment.
 */
import type { Tooltip } from "./index.ts";
import "./tooltip.css";

const gap = 6;

/** Shows the text beside the element after its delay. Gives back how to take it away. */
export function showTooltip(
  element: HTMLElement,
  { text, html = false, position = "bottom", delay = 50 }: Tooltip,
): () => void {
  const box = document.createElement("div");
  box.className = "tooltip";
  box.setAttribute("role", "tooltip");
  if (html) box.innerHTML = text ?? "";
  else box.textContent = text ?? "";

  const timer = setTimeout(() => {
    // The element may have left the page during the delay.
    if (!element.isConnected) return;
    document.body.append(box);
    const anchor = element.getBoundingClientRect();
    // The box has a size only once it is in the page.
    const { offsetWidth: width, offsetHeight: height } = box;
    const middle = {
      x: anchor.left + (anchor.width - width) / 2,
      y: anchor.top + (anchor.height - height) / 2,
    };
    const [x, y] = {
      top: [middle.x, anchor.top - height - gap],
      bottom: [middle.x, anchor.bottom + gap],
      left: [anchor.left - width - gap, middle.y],
      right: [anchor.right + gap, middle.y],
    }[position] as [number, number];
    // Keeps 4 pixels from the window's edges: with a window of 1000 and a box of 200, 900 becomes
    // 796.
    box.style.left = `${Math.max(4, Math.min(x, innerWidth - width - 4))}px`;
    box.style.top = `${Math.max(4, Math.min(y, innerHeight - height - 4))}px`;
  }, delay);
  return () => {
    clearTimeout(timer);
    box.remove();
  };
}
