/** How properties, attributes and stored keys are named after each other. */
import { isPage } from "../dom.ts";

export type PropMap = { [key: string]: unknown };

/** `labTestId` gives "lab-test-id". */
export function propNameToDataName(name: string): string {
  return name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);
}

/** "lab-test-id" gives `labTestId`; a hyphen before anything but a small letter stays. */
export function dataNameToPropName(name: string): string {
  return name.replace(/-([a-z])/g, (_hyphen, letter: string) => letter.toUpperCase());
}

export function upperFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export function lowerFirst(text: string): string {
  return text.charAt(0).toLowerCase() + text.slice(1);
}

/** Nested properties as one flat map for attributes: `{ parts: { noon: 1 } }` gives "parts_noon". */
export function flattenObject(nested: PropMap): PropMap {
  const flat: PropMap = {};
  for (const [key, value] of Object.entries(nested)) {
    const name = propNameToDataName(key);
    if (value instanceof Date) {
      flat[name] = value.toISOString();
    } else if (typeof value === "object" && value !== null) {
      for (const [inner, innerValue] of Object.entries(flattenObject(value as PropMap))) {
        flat[`${name}_${inner}`] = innerValue;
      }
    } else {
      flat[name] = value;
    }
  }
  return flat;
}

const isPosition = (part: string) => /^\d+$/.test(part);

/** The way back. Only parts that are digits alone make a list: "uzp_1zvj" is an object. */
export function unflattenObject(flat: unknown): unknown {
  if (typeof flat !== "object" || flat === null || Array.isArray(flat)) return flat;
  const entries = Object.entries(flat);
  if (!entries.length) return flat;
  const container = (firstPart: string) => (isPosition(firstPart) ? [] : {}) as PropMap;
  const nested = container(entries[0]![0].split("_")[0]!);
  for (const [key, value] of entries) {
    const parts = key.split("_");
    const last = parts.pop()!;
    let target = nested;
    for (const [index, part] of parts.entries()) {
      // Own members only: keys come from markup and may spell "constructor".
      const inner = Object.hasOwn(target, part) ? target[part] : undefined;
      if (typeof inner === "object" && inner !== null) {
        target = inner as PropMap;
      } else {
        const created = container(parts[index + 1] ?? last);
        target[part] = created;
        target = created;
      }
    }
    target[last] = value;
  }
  return nested;
}

/** The text of an attribute as a page reads it; codes with leading zeros and the like stay text. */
export function typedValue(text: string): unknown {
  if (text === "true") return true;
  if (text === "false") return false;
  if (text === "null") return null;
  if (/^-?\d+(\.\d+)?$/.test(text)) return String(Number(text)) === text ? Number(text) : text;
  if (/^(?:\{.*\}|\[.*\])$/s.test(text)) {
    try {
      return JSON.parse(text);
    } catch {
      return text;
    }
  }
  return text;
}

/** Typed in a page; everywhere else stored texts stay texts. */
export function readValue(text: string): unknown {
  return isPage() ? typedValue(text) : text;
}

/** A value for use inside a quoted attribute. */
export function quoteattr(value: unknown, preserveLineBreaks = false): string {
  return String(value)
    .replace(/&/g, "&amp;")
    .replace(/'/g, "&apos;")
    .replace(/"/g, "&quot;")
    .replace(/</g, "&lt;")
    .replace(/>/g, "&gt;")
    .replace(/\r\n?|\n/g, preserveLineBreaks ? "&#13;" : "\n");
}
