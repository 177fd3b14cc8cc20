import type { Component } from "vue";
import { type DialogResult, openDialog } from "./dialogs.ts";
import { blurActiveElement } from "./focus.ts";

/** Dialogs that workflows and hotkeys open without knowing the page they belong to. */
export type DialogName = "month-remote-zp" | "search-item-detail";

type Loader = () => Promise<{ default: Component }>;
const loaders = new Map<DialogName, Loader>();

/** A page or component brings its dialog along. */
export const provideDialog = (name: DialogName, loader: Loader): void => {
  loaders.set(name, loader);
};

/** What has no dialog yet is not offered. */
export const hasDialog = (name: DialogName): boolean => loaders.has(name);

export async function openNamedDialog<T = unknown>(
  name: DialogName,
  model?: unknown,
): Promise<DialogResult<T>> {
  const load = loaders.get(name);
  if (!load) throw new Error(`no dialog "${name}" was provided`);
  blurActiveElement();
  return openDialog<T>((await load()).default, model);
}
