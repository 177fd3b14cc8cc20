/** What is done with the files of the gallery that the toolbox shows. Every change goes through the store. */
import type { FileEntry, Gallery, GalleryConfig } from "../../../../lib/qzeditors/fields/index.ts";
import { parseFileLocation } from "../../../../shared/file-location.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import { saveFiles } from "../../commands/save-files.ts";
import { qzDispatchUiMessage } from "../../commands/ui-helpers.ts";
import { createError, handleErrorFromApi, orReport } from "../../features/errors.ts";
import { Store } from "../../features/store-adaptor.ts";
import { prompt } from "../../libs/prompt.ts";
import { selToolboxFiles, toolboxSetFiles } from "../../reducers/toolbox.ts";
import { dispatch } from "../elements/use-store.ts";
import { addressOf, isPicture, nameOf } from "./pictures.ts";
import "./shown-file.css";
import { canStore, refusal, storeFile } from "./store-file.ts";

export const maxFiles = ({ count }: GalleryConfig): number => count || 100;

/** The gallery as it is now; nothing when it was closed, also when another one has opened since. */
function openGallery(config: GalleryConfig): Gallery | undefined {
  const shown = selToolboxFiles(Store.instance.getState());
  return shown && shown.config === config ? shown : undefined;
}

function change(
  config: GalleryConfig,
  edit: (files: FileEntry[], gallery: Gallery) => Partial<Gallery>,
): void {
  const gallery = openGallery(config);
  if (gallery) dispatch(toolboxSetFiles({ ...gallery, ...edit([...(gallery.files ?? [])], gallery) }));
}

/** In the place of the file that it replaces, else behind the others while there is room. False when it finds no place. */
function put(config: GalleryConfig, entry: FileEntry, replaced: FileEntry | undefined): boolean {
  change(config, (files) => {
    const at = replaced ? files.indexOf(replaced) : -1;
    if (at >= 0) files[at] = entry;
    else if (files.length < maxFiles(config)) files.push(entry);
    return { files };
  });
  return openGallery(config)?.files?.includes(entry) ?? false;
}

async function upload(config: GalleryConfig, file: File, replaced: FileEntry | undefined): Promise<void> {
  const reason = await refusal(file, config);
  // True takes the last one back.
  qzDispatchUiMessage({ id: "files_validator", text: reason ?? true, severity: 5, when: new Date() });
  if (reason) return;
  try {
    // The doctor went on while it was on its way.
    if (!put(config, await storeFile(file, config), replaced)) {
      throw createError(
        `Súbor ${file.name} sa nepriložil, lebo ste medzitým zavreli súbory. Pridajte ho znova.`,
      );
    }
    await handleErrorFromApi("files");
  } catch (error) {
    await handleErrorFromApi("files", error);
  }
}

/** Of several files the first takes the place that was aimed at. */
export async function addFiles(
  config: GalleryConfig,
  chosen: readonly File[],
  replaced?: FileEntry,
): Promise<void> {
  if (!canStore(config)) return;
  for (const [index, file] of chosen.entries()) {
    const taken = openGallery(config)?.files?.length ?? 0;
    const isReplacing = index === 0 && replaced;
    if (isReplacing || taken < maxFiles(config))
      await upload(config, file, index === 0 ? replaced : undefined);
  }
}

/** The file itself stays until the form around the gallery is saved. */
export async function removeFile(config: GalleryConfig, entry: FileEntry): Promise<void> {
  const { wasCancelled } = await prompt({ body: "Ste si istý, že chcete zmazať súbor?" });
  if (wasCancelled) return;
  change(config, (files, { deleted = [] }) => ({
    files: files.filter((file) => file !== entry),
    deleted: [...deleted, entry.path, ...(entry.thumb ? [entry.thumb] : [])],
  }));
}

/** Changes places with the neighbour; the first one's left neighbour is the last. */
export function moveFile(config: GalleryConfig, entry: FileEntry, step: -1 | 1): void {
  change(config, (files) => {
    const from = files.indexOf(entry);
    const to = (from + step + files.length) % files.length;
    [files[from], files[to]] = [files[to]!, files[from]!];
    return { files };
  });
}

export async function showFile(entry: FileEntry): Promise<void> {
  if (parseFileLocation(entry.path).protocol !== "hx") return;
  const url = addressOf(entry.path);
  if (isPicture(entry)) {
    const body = `<img src="${escapeHtml(url)}" alt="${escapeHtml(nameOf(entry))}">`;
    await prompt({ body, hasCancel: false, cssClass: "shown-file" });
  } else {
    const file = { fn: nameOf(entry), url };
    await orReport("files", () => saveFiles([file], "Súbory boli úspešne uložené."));
  }
}
