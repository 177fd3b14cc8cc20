import { escapeHtml } from "../../../shared/html-text.ts";
import type { Section } from "../sections/index.ts";

/** As the user interface shows it; the message list replaces an earlier one with the same id. */
export interface ShortcutMessage {
  id: string;
  text: string;
  severity: number;
}

/** Section code to the shortcut that the user wants for it, and how to tell him of those that he can't have. */
export type ShortcutMap = {
  [code: string]: string | ((message: ShortcutMessage) => void) | undefined;
  qzDispatchUiMessage?: (message: ShortcutMessage) => void;
};

/** Changes the sections themselves. A shortcut that another section has at that moment is refused. */
export function _applyShortcutMap(sections: Section[], shortcutMap?: ShortcutMap | null): Section[] {
  const { qzDispatchUiMessage: dispatch, ...wishes } = shortcutMap ?? {};
  const shortcuts = new Map(sections.map(({ code, shortcut }) => [code, shortcut]));
  const duplicates: string[] = [];
  for (const [code, wish] of Object.entries(wishes)) {
    const shortcut = String(wish);
    const isTaken = [...shortcuts].some(([other, taken]) => other !== code && taken === shortcut);
    if (isTaken) duplicates.push(`${escapeHtml(code)} => ${escapeHtml(shortcut)}`);
    else shortcuts.set(code, shortcut);
  }
  if (duplicates.length && dispatch) {
    dispatch({
      id: "duplicatedSectionShortcuts",
      text: `Duplicitné skratky pre sekcie: ${duplicates.join(", ")}`,
      severity: 10,
    });
  } else if (duplicates.length) {
    console.error("Duplicated shortcuts found", duplicates);
  }
  for (const section of sections) section.shortcut = shortcuts.get(section.code) ?? section.shortcut;
  return sections;
}
