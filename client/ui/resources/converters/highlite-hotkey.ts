import { escapeHtml } from "../../../../shared/html-text.ts";

/** A label as markup that shows the letter which reaches its control with Alt. */
export function highliteHotkey(label: string, letter: string): string {
  if (!label) return label;
  const place = label.toLowerCase().indexOf(letter);
  if (place < 0) return `${escapeHtml(label)}<span class="hk">${escapeHtml(letter)}</span>`;
  const shown = label[place] === letter ? letter : letter.toUpperCase();
  const [before, after] = [label.slice(0, place), label.slice(place + letter.length)];
  return `${escapeHtml(before)}<span class="ihk">${escapeHtml(shown)}</span>${escapeHtml(after)}`;
}
