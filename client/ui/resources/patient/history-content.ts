/** What the mouse and the clipboard do with the records that the history shows. */
import { EditorMultiCtl } from "../../../../lib/qzeditors/editor-multi/index.ts";
import { membersOf, sectionAt } from "../../../../lib/qzeditors/editor-multi/record-dom.ts";
import { hideMessage, showMessage } from "../../../../lib/qzeditors/message.ts";
import { cleanHtml } from "../../../../shared/clean-html.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import { showTooltip } from "../attributes/tooltip.ts";

function fold(section: HTMLElement, isFolded: boolean): void {
  section.classList.toggle("collapsed", isFolded);
  if (!section.classList.contains("group-parent") || !section.parentElement) return;
  for (const member of membersOf(section.parentElement, section)) member.classList.toggle("hidden", isFolded);
}

/** Shows a section's comment, or what a chip (`data-tip`, markup) stands for. Gives back how to hide it. */
function showHint(element: Element): () => void {
  const comment = element.closest<HTMLElement>("aside .comment");
  if (comment) {
    showMessage(comment, "info", escapeHtml(sectionAt(comment)?.dataset["comment"]));
    return () => hideMessage(comment);
  }
  const chip = element.closest<HTMLElement>("[data-tip]");
  return chip ? showTooltip(chip, { text: cleanHtml(chip.dataset["tip"] ?? ""), html: true }) : () => {};
}

/** One set of listeners serves thousands of records. */
export function serveRecords(root: HTMLElement) {
  // Without an editable element it only copies, in the format that the editor pastes.
  const editor = new EditorMultiCtl(root);
  const listeners = new AbortController();
  const on = <Name extends keyof HTMLElementEventMap>(
    name: Name,
    handler: (event: HTMLElementEventMap[Name]) => void,
  ): void => root.addEventListener(name, handler, { signal: listeners.signal });

  on("copy", (event) => editor.copy(event));
  on("cut", (event) => editor.copy(event));
  on("click", ({ target }) => {
    const icon = target as Element;
    const section = sectionAt(icon);
    if (section && icon.matches(".section-collapse")) fold(section, true);
    if (section && icon.matches(".section-uncollapse")) fold(section, false);
  });
  let hide = (): void => {};
  on("mouseover", ({ target }) => {
    hide();
    hide = showHint(target as Element);
  });
  on("mouseleave", () => hide());
  return {
    copyText: (event: KeyboardEvent) => editor.copyText(event as never),
    stop: () => {
      hide();
      listeners.abort();
    },
  };
}
