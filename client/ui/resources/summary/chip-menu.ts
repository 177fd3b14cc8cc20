/** The menu of one chip, or of all that the panel shows: what can be done with them and with their items. */
import { escapeHtml } from "../../../../shared/html-text.ts";
import { Store } from "../../features/store-adaptor.ts";
import { actionDropdown, type DropdownEntry } from "../components/action-dropdown.ts";
import type { Chip, ChipAction, SummaryItem } from "./types.ts";
import { standardActions } from "./utils.ts";

const SUBMENU = { right: 20, below: 30, height: 40 };

const isAvailable = ({ available, isEnabled }: ChipAction): boolean =>
  (!available || available(Store.instance.getState())) && isEnabled?.() !== false;

/** Rows that do something are chosen by a digit, too, as far as there are digits. */
const numbered = (entries: readonly DropdownEntry[]): DropdownEntry[] => {
  let last = 0;
  return entries.map((entry) =>
    entry.callback && last < 9 ? { ...entry, keyShortcut: String(++last) } : entry,
  );
};

export const actionEntries = (actions: readonly ChipAction[]): DropdownEntry[] =>
  numbered(
    actions
      .filter(isAvailable)
      .map(({ label, callback, icon }) => ({ label: escapeHtml(label), callback, icon })),
  );

/** A second list over a picture of the first one, at the row that was chosen. */
function openSubmenu(target: Element, rowId: string, { label = "", actions }: SummaryItem): void {
  const row = actionDropdown.getItemNodePosition(rowId);
  const ghost = actionDropdown.ghostIt();
  const place = (): void => {
    if (row) actionDropdown.position(row.left + SUBMENU.right, row.top + SUBMENU.below, SUBMENU.height);
    else actionDropdown.move(SUBMENU.right / 2, SUBMENU.below);
  };
  const entries = actionEntries(actions ?? []).map((entry) => ({ ...entry, group: label }));
  setTimeout(() => {
    actionDropdown.dropdown.close();
    actionDropdown.open((row && ghost) || target, entries, {
      search: true,
      onOpen: place,
      onClose: () => {
        if (ghost) ghost.remove();
      },
    });
  });
}

export function buildDropdownItems(
  chip: Chip,
  openItem: (rowId: string, item: SummaryItem) => void,
  idPrefix = "",
): DropdownEntry[] {
  const { actions, items } = chip;
  // Whoever works by keyboard can't click the chip.
  const detail = standardActions
    .hrPreview(chip)
    .filter(({ label }) => !actions.some((other) => other.label === label));
  const ofChip = [...actions, ...detail]
    .filter(isAvailable)
    .map(({ label, callback }) => ({ label: escapeHtml(label), callback, icon: "directions_run" }));
  const ofItems = items
    .filter(({ label }) => label)
    .map((item, index) => {
      const id = `${idPrefix}item ${index}`;
      return {
        id,
        label: item.label!,
        cssClass: `severity-${item.severity}`,
        ...(item.actions?.length && {
          icon: "menu",
          callback: () => {
            openItem(id, item);
            return false;
          },
        }),
      };
    });
  return numbered([...ofChip, ...ofItems]).map((entry, index) => ({ id: `${idPrefix}${index}`, ...entry }));
}

/** Behind other rows, those of each chip stand under its label. */
export function popupItems(
  target: Element,
  chips: readonly Chip[],
  first: readonly DropdownEntry[] = [],
): void {
  const openItem = (rowId: string, item: SummaryItem) => openSubmenu(target, rowId, item);
  const entries = chips.flatMap((chip, index) => {
    const rows = buildDropdownItems(chip, openItem, `chip ${index} `);
    return first.length ? rows.map((row) => ({ ...row, group: `${chip.label} ${chip.value ?? ""}` })) : rows;
  });
  if (first.length + entries.length === 0) return;
  actionDropdown.open(target, [...first, ...entries], { search: true });
}
