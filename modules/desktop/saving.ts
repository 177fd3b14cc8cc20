/** Files that a page wants to have on this computer. */
import { mkdir, realpath, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { dirname, join, resolve, sep } from "node:path";
import type { HostMessages, HostQuestions } from "../../shared/types/desktop.ts";
import { dialogs } from "../shell/dialogs.ts";
import { download, fileName, isThere, replaceWhole } from "../shell/files.ts";
import { messages } from "../shell/messages.ts";
import { openFile, userFolder } from "../shell/system.ts";
import type { DesktopWindow } from "../shell/window.ts";

/** Folders that the user has chosen since the start. A page may write nowhere else. */
const chosen = new Set<string>();

/**
 * The dialog starts in the folder that the page suggests if it exists, else in the home folder. A
 * cancelled question answers with undefined. So does a failed one, whose error still reaches the
 * caller after the answer is sent.
 */
export async function selectFolder(
  { defaultPath, title }: HostMessages["ui-folder-select"],
  from: DesktopWindow,
): Promise<void> {
  let path: string | undefined;
  try {
    path = await dialogs.folder(title, defaultPath && (await isThere(defaultPath)) ? defaultPath : homedir());
    // Resolved here as in writeChosen, so that "/home/a/davky/" and "/home/a/davky" are the same
    // entry.
    if (path) chosen.add(resolve(path));
  } finally {
    // The page waits for it, whatever happens.
    messages.send(from.name, "ui-folder-selected", path ? { path } : undefined);
  }
}

const bytesOf = (content: unknown): Uint8Array =>
  typeof content === "string" ? new TextEncoder().encode(content) : (content as Uint8Array);

/**
 * Every refusal or failure comes back as an error text instead of a rejection. The folder must be
 * exactly one that was chosen: a folder below it doesn't count as root, but fn may lead into one.
 */
export async function writeChosen({
  folder,
  fn,
  content,
}: HostQuestions["ui-write-file"]["payload"]): Promise<HostQuestions["ui-write-file"]["answer"]> {
  try {
    const root = resolve(folder);
    // With the root /home/a/davky, "25\x.001" becomes /home/a/davky/25/x.001, while "../x" becomes
    // /home/a/x and an absolute name stays as it is; the next check refuses both.
    const path = resolve(root, fn.replaceAll("\\", "/"));
    // The separator at the end matters: without it /home/a/davky2/x would pass as lying in
    // /home/a/davky. The root "/" has one already, and a second would match nothing.
    if (!chosen.has(root) || !path.startsWith(root.endsWith(sep) ? root : root + sep))
      return { error: "Adresár nebol zvolený." };
    // This comes before the check below because realpath fails on a folder that doesn't exist.
    await mkdir(dirname(path), { recursive: true });
    // A link in that folder could lead out of it.
    if (!`${await realpath(dirname(path))}${sep}`.startsWith(join(await realpath(root), sep)))
      return { error: "Súbor by sa uložil mimo zvoleného adresára." };
    await replaceWhole(path, (temporary) => writeFile(temporary, bytesOf(content)));
    return {};
  } catch (error) {
    return { error: (error as Error).message };
  }
}

const failed = (error: unknown): Promise<void> =>
  dialogs.message(`Súbor sa nepodarilo uložiť.\n\n${(error as Error).message}`);

/** Asks where; false when nothing was saved. */
export async function saveAs(name: string, source: Uint8Array | { url: string }): Promise<boolean> {
  // A bare name such as "x.pdf" has the dirname "." and is offered in the documents folder; a name
  // with a folder is offered as it stands.
  const start = dirname(name) === "." ? join(userFolder("documents") ?? homedir(), name) : name;
  const path = await dialogs.save("Uložiť súbor", start);
  // A cancelled dialog is no failure, so no message follows.
  if (!path) return false;
  try {
    if ("url" in source) await download(source.url, path, { replaces: true });
    else await replaceWhole(path, (temporary) => writeFile(temporary, source));
    return true;
  } catch (error) {
    await failed(error);
    return false;
  }
}

export const saveFile = (file: HostMessages["ui-dialog-save-file"]): Promise<boolean> =>
  "data" in file ? saveAs(file.defaultPath, file.data) : saveAs(file.fn, { url: file.fnUrl });

/** Below the user's documents. A newer one of the same name takes its place. */
export async function openDocument({ prefix, fn, content }: HostMessages["ui-open-document"]): Promise<void> {
  const folder = join(userFolder("documents") ?? homedir(), fileName(prefix || "Olva"));
  try {
    const path = join(folder, fileName(fn));
    await replaceWhole(path, (temporary) => writeFile(temporary, content, "base64"));
    // The file stays where it is even if nothing can open it, so the message tells its path.
    if (!(await openFile(path))) await dialogs.message(`Súbor je uložený, ale nedá sa otvoriť.\n\n${path}`);
  } catch (error) {
    await failed(error);
  }
}
