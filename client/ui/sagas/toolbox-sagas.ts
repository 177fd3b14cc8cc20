/** Deletes the attachments that were removed from a record's file gallery. */
import { call } from "typed-redux-saga";
import { parseFileLocation, splitLocations } from "../../../shared/file-location.ts";
import { filesConfig } from "../configs/files-config.ts";
import { promisesSettle } from "../libs/texts.ts";
import { toolboxCleanEditorFiles } from "../reducers/toolbox.ts";
import { destroy } from "./apis/hx-files.ts";
import { takeEvery } from "./saga-helpers.ts";

/** The same file may stand in another gallery, or again in its own after an undo. */
function removedFiles(editorHtml: string): string[] {
  const page = new DOMParser().parseFromString(editorHtml, "text/html");
  const galleries = [...page.querySelectorAll<HTMLElement>(".FieldFiles")];
  const kept = new Set(
    galleries.flatMap(({ dataset: { ignoreDeleted: _, ...shown } }) => Object.values(shown)),
  );
  return galleries
    .flatMap(({ dataset }) => splitLocations(dataset["ignoreDeleted"]))
    .filter((location) => !kept.has(location));
}

/** Nobody waits for this: a file that stays behind harms no one. */
export function* workCleanEditorFiles({ payload: editorHtml }: { payload: string }) {
  const deletions = removedFiles(editorHtml).flatMap((location) => {
    const { protocol, pathname } = parseFileLocation(location);
    if (protocol === "hx" && pathname) return destroy(filesConfig, pathname);
    console.warn(`${protocol} protocol is not supported`);
    return [];
  });
  yield* call(promisesSettle, deletions);
}

export default function* toolboxSagas() {
  yield* takeEvery(toolboxCleanEditorFiles, workCleanEditorFiles);
}
