/** The sections of unfolded records by keyboard: the right arrow leads into them, the left one back to their record. */
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { matchesKey } from "../../libs/keys.ts";

/** As a click with the right button would do it. */
function openMenu(label: HTMLElement): void {
  const { left, bottom } = label.getBoundingClientRect();
  label.dispatchEvent(
    new MouseEvent("contextmenu", { bubbles: true, cancelable: true, clientX: left, clientY: bottom }),
  );
}

/** True when the key was meant for a section, or leads to one. */
export function moveToSection(event: KeyboardEvent): boolean {
  const target = event.target as HTMLElement;
  const record = target.closest(".history-entry");
  const header = record?.querySelector<HTMLElement>(".history-header");
  const labels = [
    ...(record?.querySelectorAll<HTMLElement>(".preview-record section:not(._dh) > .section-label") ?? []),
  ];
  const is = (key: keyof typeof hotkeyMap): boolean => matchesKey(event, hotkeyMap[key]);
  const place = labels.indexOf(target);
  let next: HTMLElement | null | undefined;
  if (target === header && is("arrowRight")) [next] = labels;
  else if (place < 0) return false;
  else if (is("focusNext")) next = labels[place + 1] ?? target;
  else if (is("focusPrev")) next = labels[place - 1] ?? header;
  else if (is("arrowLeft") || is("esc")) next = header;
  else if (is("enter")) openMenu(target);
  else return false;
  if (next && next !== header) next.tabIndex = -1;
  next?.focus();
  return true;
}

export function focusSection(record: Element, id: string): void {
  const label = record.querySelector<HTMLElement>(`section[data-x-id="${CSS.escape(id)}"] > .section-label`);
  if (!label) return;
  label.tabIndex = -1;
  label.focus({ preventScroll: true });
}
