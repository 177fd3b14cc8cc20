/** Files and links that are dropped on the summary go into the patient's folder on this workstation. */
import { ref } from "vue";
import { Store } from "../../features/store-adaptor.ts";
import { desktop } from "../../libs/environment.ts";
import { redSetPluginData } from "../../reducers/app.ts";
import { selCurrentPatient } from "../../reducers/patient.ts";

const kinds = { files: 1, links: 2 } as const;

const currentCode = (): string | null => selCurrentPatient(Store.instance.getState())?.code ?? null;

const linksOf = (uriList: string): string[] =>
  uriList.split(/\r?\n/).filter((line) => line && !line.startsWith("#"));

let stopListening = (): void => {};

/** What the folder holds afterwards comes back, unless the host refuses. */
function listenForAnswer(): void {
  stopListening();
  stopListening =
    desktop()?.on("re:documents-upload", ({ code, data }) => {
      stopListening();
      if (code === currentCode()) Store.instance.dispatch(redSetPluginData({ documents: data }));
    }) ?? stopListening;
}

export function useDocumentsDrop() {
  /** How many elements the pointer has entered and not left again. */
  const depth = ref(0);

  /** With Ctrl the files stay where they are, too. A browser has no folder for them, and the pointer says so. */
  function accept(event: DragEvent): void {
    event.preventDefault();
    const effect = event.ctrlKey ? "copy" : "move";
    if (event.dataTransfer) event.dataTransfer.dropEffect = desktop() ? effect : "none";
  }

  return {
    depth,
    dragEnter(event: DragEvent): void {
      if (desktop()) depth.value++;
      accept(event);
    },
    dragLeave(event: DragEvent): void {
      depth.value = Math.max(0, depth.value - 1);
      accept(event);
    },
    dragOver: accept,
    async dragDrop(event: DragEvent): Promise<void> {
      event.preventDefault();
      event.stopPropagation();
      depth.value = 0;
      const host = desktop();
      if (!host || !event.dataTransfer) return;
      // All of it is read now: the event is empty once the host has been asked for the paths.
      const { dataTransfer, ctrlKey } = event;
      const code = currentCode();
      const files = [...dataTransfer.files];
      const links = linksOf(dataTransfer.getData("text/uri-list"));
      const data = files.length ? await Promise.all(files.map((file) => host.filePath(file))) : links;
      if (data.length === 0) return;
      listenForAnswer();
      host.send("documents-upload", {
        code,
        data,
        type: files.length ? kinds.files : kinds.links,
        move: !ctrlKey,
      });
    },
  };
}
