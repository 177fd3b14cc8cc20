/** The one bubble beside a field or section: an error, an information, a comment. Its content is markup. */
import { parseValue, type SectionData } from "./data/read.ts";
import type { DomElement } from "./dom.ts";

export type MessageType = "info" | "error";
export type MessageContent = string | false | null | undefined | ((data: SectionData) => string | false);

const BUBBLE_ID = "editor-message";

/** Elements of a page alone have a place where a bubble could stand. */
const inPage = (node: DomElement) => node as unknown as HTMLElement;

export function hideMessage(node: DomElement): void {
  document.getElementById(BUBBLE_ID)?.remove();
  // Marks are cleared in the whole record around the node, not on the node alone, because the
  // bubble just removed may have belonged to another field.
  for (const marked of inPage(node).closest(".dekurz")?.querySelectorAll(".show-message") ?? []) {
    const marks = [...marked.classList].filter((name) => name.startsWith("message-"));
    marked.classList.remove("show-message", ...marks);
  }
}

export function showMessage(node: DomElement, type: MessageType, content: MessageContent): void {
  hideMessage(node);
  const html = typeof content === "function" ? content(parseValue(node.innerHTML)) : content;
  // The former bubble and its marks are gone by now, so showing empty content amounts to hiding.
  if (!html) return;
  const bubble = document.createElement("div");
  bubble.id = BUBBLE_ID;
  bubble.className = `editor-message-${type}`;
  bubble.innerHTML = html;
  document.body.append(bubble);
  // Measured only once the bubble is in the page, as an element outside the document has a width
  // and height of 0.
  const { left, right, top, bottom } = inPage(node).getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = bubble;
  // In a window 1000 wide, a bubble of 200 over a node from 900 to 950 would end at 1100, so it is
  // aligned with the right edge and starts at 750.
  bubble.style.left = `${Math.max(0, window.innerWidth > left + width ? left : right - width)}px`;
  bubble.style.top = `${top > height ? top - height : bottom}px`;
  node.classList.add("show-message", `message-${type}`);
}

export function toggleMessage(node: DomElement, type: MessageType, content: MessageContent): void {
  // A bubble of the other type does not count as shown: it is replaced, not closed.
  const isShown = node.classList.contains("show-message") && node.classList.contains(`message-${type}`);
  if (isShown) hideMessage(node);
  else showMessage(node, type, content);
}
