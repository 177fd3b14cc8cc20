/** Deletes the attachments that were removed from a record's file gallery. */
import { call } from "typed-redux-saga";
import { filesConfig } from "../configs/files-config.ts";
import { promisesSettle } from "../libs/texts.ts";
import { toolboxCleanEditorFiles } from "../reducers/toolbox.ts";
import { destroy } from "./apis/hx-files.ts";
import { takeEvery } from "./saga-helpers.ts";

function removedFiles(editorHtml: string): string[] {
  const page = new DOMParser().parseFromString(editorHtml, "text/html");
  const galleries = [...page.querySelectorAll<HTMLElement>(".FieldFiles[data-ignore-deleted]")];
  return galleries.flatMap((gallery) => (gallery.dataset["ignoreDeleted"] ?? "").split(",").filter(Boolean));
}

/** Nobody waits for this: a file that stays behind harms no one. */
export function* workCleanEditorFiles({ payload: editorHtml }: { payload: string }) {
  const deletions = removedFiles(editorHtml).flatMap((location) => {
    const [, scheme = "", name = ""] = /^(\w+):\/\/(.*)$/.exec(location.trim()) ?? [];
    if (scheme === "hx" && name) return destroy(filesConfig, name);
    console.warn(`${scheme} protocol is not supported`);
    return [];
  });
  yield* call(promisesSettle, deletions);
}

export default function* toolboxSagas() {
  yield* takeEvery(toolboxCleanEditorFiles, workCleanEditorFiles);
}
