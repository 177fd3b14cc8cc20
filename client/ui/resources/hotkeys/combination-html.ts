/*
 * Turns the notation of a key combination into markup. The text is split at "/" into alternatives,
 * at "," into steps and at "+" into keys, and each key gets its shown name, or its own name in
 * capitals when the table has none.
 */
import { escapeHtml } from "../../../../shared/html-text.ts";

const keyNames: { readonly [name: string]: string } = {
  ctrl: "Ctrl",
  alt: "Alt",
  shift: "Shift",
  meta: "Meta",
  space: "Medzera",
  enter: "Enter",
  esc: "Esc",
  tab: "Tab",
  ins: "Insert",
  del: "Delete",
  delete: "Delete",
  home: "Home",
  end: "End",
  pgdown: "PgDn",
  "↖": "PgUp",
  "↘": "PgDn",
  "⇞": "Home",
  "⇟": "End",
};

const key = (name: string): string => {
  const bare = name.trim().toLowerCase();
  // A range such as [f1-f4] becomes two keys, F1 and F4, with a dash between them.
  const range = /^\[(f\d+)-(f\d+)\]$/.exec(bare);
  if (range) return `${key(range[1] as string)} – ${key(range[2] as string)}`;
  return `<kbd>${escapeHtml(keyNames[bare] ?? bare.toUpperCase())}</kbd>`;
};

/**
 * In "ctrl++" the second plus is itself a key. It is swapped for a null character before the
 * split, which gives Ctrl and + instead of empty names.
 */
const step = (text: string): string =>
  text
    .trim()
    .replace("++", "+\u0000")
    .split("+")
    .map((name) => (name === "\u0000" ? "<kbd>+</kbd>" : key(name)))
    .join("+");

/** A combination as keys to press: "/" between alternatives, "," between steps. */
export const combinationHtml = (combination: string | readonly string[]): string =>
  (typeof combination === "string" ? combination : combination.join(","))
    .split("/")
    .map((alternative) => alternative.split(",").map(step).join(", "))
    .join(" / ");
