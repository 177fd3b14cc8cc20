/*
 * Brings files to the user, through the desktop host where there is one and otherwise through the
 * browser. `saveFiles` checks the names first, then has a folder chosen, fetches content that is
 * known only by its address and writes file by file. `handleDownload` picks one way for the file
 * of a message and falls back on `saveFiles` for bare content.
 */
import { desktop } from "../libs/environment.ts";
import type { FileToSave } from "../reducers/app.ts";
import type { Download } from "../reducers/messages.ts";
import { serverAddress } from "../sagas/apis/endpoint.ts";
import { qzDispatchUiMessage } from "./ui-helpers.ts";

const folderKey = "saveFilesDefaultPath";
const baseName = (path: string): string => path.split(/[\\/]/).at(-1) ?? "";

function downloadLink(href: string, name: string): void {
  const link = document.createElement("a");
  link.href = href;
  link.download = name;
  link.click();
}

function downloadContent(content: NonNullable<FileToSave["content"]>, name: string): void {
  const address = URL.createObjectURL(content instanceof Blob ? content : new Blob([content]));
  downloadLink(address, name);
  // The browser may still be reading the content after the click, so the address is kept for a
  // minute before its memory is released.
  setTimeout(() => URL.revokeObjectURL(address), 60_000);
}

async function fetchContent(url: string): Promise<Uint8Array<ArrayBuffer>> {
  const answer = await fetch(url);
  // Throws the response itself, not an `Error`, so whoever catches it can still read the status.
  if (!answer.ok) throw answer;
  return new Uint8Array(await answer.arrayBuffer());
}

/** File names come from uploads and plugins: none may lead out of the chosen folder. */
export function isInside(path: string): boolean {
  // Both separators count on every system: `lab/a.pdf` passes, while `/a.pdf`, `C:a.pdf`,
  // `lab\..\a.pdf` and `lab/` are refused.
  const steps = path.split(/[\\/]/);
  return !/^([\\/]|[a-z]:)/i.test(path) && !steps.includes("..") && baseName(path) !== "";
}

/** Saves files: in the desktop host below a chosen folder, in a browser as downloads. */
export async function saveFiles(files: readonly FileToSave[], finalMessage?: string): Promise<void> {
  if (files.length === 0) return;
  // One bad name stops the whole batch before the first file is written or downloaded.
  const refused = files.find(({ fn }) => fn !== undefined && !isInside(fn));
  if (refused) throw new Error(`Súbor "${refused.fn}" by sa uložil mimo zvoleného adresára.`);
  const host = desktop();
  if (!host) {
    for (const { fn, content, url } of files) {
      if (content !== undefined) downloadContent(content, baseName(fn ?? "subor"));
      else if (url) downloadLink(url, fn ? baseName(fn) : baseName(new URL(url, location.href).pathname));
    }
    return;
  }
  const folder = await new Promise<string | undefined>((resolve) => {
    // Listens before it asks, and takes itself off with the first answer so that it doesn't react
    // to a later choice.
    const stop = host.on("ui-folder-selected", (answer) => {
      stop();
      resolve(answer?.path);
    });
    const defaultPath = localStorage.getItem(folderKey);
    host.send("ui-folder-select", { defaultPath, title: "Zvoľte cieľový adresár" });
  });
  if (!folder) return;
  localStorage.setItem(folderKey, folder);
  // The address is fetched only when `content` is undefined, one file after another; files written
  // before a failure stay in the folder.
  for (const { fn, url, content = url && (await fetchContent(url)) } of files) {
    if (content === undefined || !fn) continue;
    const answer = host.sendSync("ui-write-file", { folder, fn, content });
    if (!answer || answer.error)
      throw new Error(`Súbor "${fn}" sa nepodarilo uložiť. ${answer?.error ?? ""}`.trim());
  }
  if (finalMessage) host.send("ui-show-message", { message: finalMessage });
}

const bytesOf = (base64: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(base64), (char) => char.charCodeAt(0));

/** The file that a message offers. */
export async function handleDownload({
  url,
  fnUrl,
  content,
  fn = "subor",
  prefix = "",
  pdf,
}: Download): Promise<void> {
  const host = desktop();
  if (host && pdf && content) {
    // In the Documents folder, only the last part of a name counts.
    host.send("ui-open-document", { prefix: baseName(prefix), fn: baseName(fn), content });
  } else if (host && pdf && url) {
    host.send("ui-open-address", { url });
  } else if (fnUrl) {
    const address = serverAddress(fnUrl);
    if (host) host.send("ui-download", { url: address, fn: baseName(fn) });
    else downloadLink(address, baseName(fn));
  } else if (url) {
    window.open(url, "_blank", "noopener");
  } else if (content) {
    await saveFiles([{ fn: baseName(fn), content: bytesOf(content) }]);
    qzDispatchUiMessage({ text: "Súbor bol úspešne uložený.", autoremove: 5000 });
  }
}
