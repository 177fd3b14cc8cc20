/**
 * Remembers which code-list items were chosen into a field, and how often, in the storage of the page. Nothing
 * is read before it is asked for, so definitions with a history can be built anywhere.
 */
import type { FormattedValue } from "./fields/field.ts";

const STORAGE_KEY = "expandHistory";
const UPDATED_KEY = "expandHistoryUpdated";
const OFFERED_VALUES = 15;

export interface HistoryEntry {
  useCount?: number;
  value?: FormattedValue;
}

/** History key to item id to the item's use. */
export type Histories = { [historyKey: string]: { [itemId: string]: HistoryEntry } };

/** Fields with the same key share one history. */
export class ExpandHistory {
  fieldName: string;

  constructor(fieldName: string) {
    this.fieldName = fieldName;
  }

  /** An unreadable text counts as no history. */
  getData(): Histories {
    const text = globalThis.localStorage?.getItem(STORAGE_KEY);
    try {
      const data: unknown = JSON.parse(text || "{}");
      return typeof data === "object" && data !== null ? (data as Histories) : {};
    } catch {
      return {};
    }
  }

  setData(histories: Histories): void {
    globalThis.localStorage?.setItem(STORAGE_KEY, JSON.stringify(histories));
  }

  getLastUpdate(): string | null {
    return globalThis.localStorage?.getItem(UPDATED_KEY) ?? null;
  }

  setLastUpdate(): void {
    globalThis.localStorage?.setItem(UPDATED_KEY, new Date().toISOString());
  }

  /** Typed texts have no item id and are not remembered. */
  async addValue(value: FormattedValue): Promise<void> {
    if (!value.itemId) return;
    const data = this.getData();
    data[this.fieldName] ??= {};
    const entries = data[this.fieldName]!;
    entries[value.itemId] = { useCount: (entries[value.itemId]?.useCount ?? 0) + 1, value };
    this.setData(data);
  }

  async removeValue(value: FormattedValue): Promise<void> {
    const data = this.getData();
    const entries = data[this.fieldName];
    if (!value.itemId || !entries?.[value.itemId]) return;
    delete entries[value.itemId];
    this.setData(data);
  }

  /** The most used values first. */
  async getValues(): Promise<FormattedValue[]> {
    return Object.values(this.getData()[this.fieldName] ?? {})
      .filter((entry) => entry?.value)
      .sort((a, b) => (b.useCount ?? 0) - (a.useCount ?? 0))
      .slice(0, OFFERED_VALUES)
      .map((entry) => entry.value as FormattedValue);
  }
}
