/** The context menu of a section or field. Its entries run the same keys that the doctor could press. */
import { keyEventOf } from "../../../shared/keys.ts";
import { hasSelectedContent } from "../caret.ts";
import type { Field } from "../fields/index.ts";
import type { Section } from "../sections/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { fieldByName, sectionAt } from "./record-dom.ts";
import type { ContextMenuItem } from "./types.ts";

interface Target {
  node: HTMLElement;
  definition: Section | Field | undefined;
}

function targetAt(editor: EditorMultiCtl, clicked: Element): Target | undefined {
  const section = sectionAt(clicked);
  if (!section) return undefined;
  const label = clicked.closest("label");
  if (label?.classList.contains("section-label"))
    return { node: section, definition: editor.kinds.of(section) };
  const named = label && fieldByName(section, label.getAttribute("data-for") ?? "");
  const node = named ?? clicked.closest<HTMLElement>("div[data-name]");
  return node ? { node, definition: editor.kinds.fieldOf(node) } : undefined;
}

/** With a field, its menu opens below it; otherwise that of whatever was clicked, at the click. */
export function showContextMenu(editor: EditorMultiCtl, event: Event, field?: Field): void {
  editor.context.update(undefined, true);
  const menu = editor.host.getContextMenu();
  const { disableInsertSection, disableRemoveSection } = editor.options;
  if (!menu || (disableInsertSection && disableRemoveSection)) return;
  event.preventDefault();
  event.stopPropagation();

  const node = field?.node as HTMLElement | undefined;
  const { pageX, pageY, clientX, clientY } = event as MouseEvent;
  // The entries act on the section with the caret, or on what is selected if that was clicked.
  if (!node && !editor.caret.isSelectedAt(clientX, clientY)) {
    if (hasSelectedContent()) getSelection()?.collapseToStart();
    editor.context.watchMenu(event.target as Element, clientY);
  }
  const target = node ? { node, definition: field } : targetAt(editor, event.target as Element);
  if (!target?.definition) return;
  const box = target.node.getBoundingClientRect();
  const [x, y] = node ? [box.left + window.scrollX, box.bottom + window.scrollY] : [pageX, pageY];

  const hotkeys = editor.host.getHotkeys();
  const items = target.definition.getContextMenu(target.node).flatMap((entry): ContextMenuItem[] => {
    if (typeof entry !== "string") return [entry];
    const label = hotkeys[entry]?.caption;
    const callback = () => editor.elEdit.dispatchEvent(new KeyboardEvent("keydown", keyEventOf(entry)));
    return label ? [{ label, keyShortcut: entry, callback }] : [];
  });
  menu.open(items, x, y, {
    onOpen: () => {
      editor.closeOpenDropdown();
      editor._dropdownOpened = menu.dropdown;
    },
    onClose: () => {
      editor._dropdownOpened = false;
    },
  });
}
