/**
 * Every patient can have a folder of documents on this computer or a shared drive: scans, letters, findings. Pages ask
 * what it holds, and put dropped files there.
 */
import { basename, sep } from "node:path";
import type { FolderInfo, HostMessages } from "../../shared/types/desktop.ts";
import { dialogs } from "../shell/dialogs.ts";
import { download } from "../shell/files.ts";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";
import { openFile, showInFolder } from "../shell/system.ts";
import type { DesktopWindow } from "../shell/window.ts";
import {
  copy,
  folderInfo,
  followCode,
  makeFolder,
  move,
  nameInAddress,
  newestIn,
  patientFolder,
  targetIn,
} from "./folders.ts";
import { storing } from "./roads.ts";
import { findRoot } from "./root.ts";

async function readInfo(folder: string): Promise<FolderInfo | null> {
  try {
    return await folderInfo(folder);
  } catch (error) {
    log.error("the folder of a patient can't be read: %s", (error as NodeJS.ErrnoException).code ?? error);
    // Tells the page that the folder couldn't be read, unlike the count of 0 for a patient who has
    // none.
    return null;
  }
}

type Upload = HostMessages["documents-upload"];

const reasonOf = (error: unknown): string => {
  const { code, message } = error as NodeJS.ErrnoException;
  // Node's own text for this code is replaced by words for the user; messages of other errors pass
  // unchanged.
  return code === "EEXIST" ? "súbor už existuje" : message;
};

/** Fails with what the user is told. */
async function storeItem(
  item: string,
  folder: string,
  { type, move: isMoved }: Upload,
  from: DesktopWindow,
): Promise<void> {
  // Stands before the try: a fault in the name itself has no target yet, so its message goes on
  // without the "do" part.
  const target = targetIn(folder, type === 2 ? nameInAddress(item) : basename(item));
  log.info("%s do %s", item, target);
  try {
    // A slow server keeps nobody else's scans waiting. A finding lies behind the login of its portal: without that, the
    // portal's login page would be stored in its place.
    if (type === 2) await download(item, target, { cookie: await from.cookiesFor(item) });
    else await storing(() => (isMoved ? move : copy)(item, target));
  } catch (error) {
    // The user sees which item failed and where it was to go; the original error stays attached as
    // the cause.
    throw new Error(`${item} do ${target}: ${reasonOf(error)}`, { cause: error });
  }
}

/** Answers what went wrong, and goes on behind it. */
async function storeAll(folder: string, upload: Upload, from: DesktopWindow): Promise<string[]> {
  const faults: string[] = [];
  // Items go one after another, so of two with the same name the first is stored and the second
  // becomes a fault. An upload of any other type stores nothing.
  for (const item of upload.type === 1 || upload.type === 2 ? upload.data : []) {
    await storeItem(item, folder, upload, from).catch((error: Error) => {
      log.error("%s", error.message);
      faults.push(error.message);
    });
  }
  return faults;
}

/** For a new file's name. */
const today = (): string => new Date().toISOString().slice(2, 10).replaceAll("-", "");

export default function documents(): void {
  // The search runs once, and the handlers await the same promise. A drive connected later is
  // therefore not noticed until the next start, which is what the message for an inactive root
  // asks for.
  const found = findRoot();

  messages.answer("documents-is-active", async () => (await found) !== undefined);
  messages.answer("documents-get-info", async ({ code }) => {
    const root = await found;
    // Without a root the page gets null, the same answer as for a folder that can't be read.
    return root ? readInfo(patientFolder(root, code)) : null;
  });
  messages.on("documents-refresh", async ({ code }, from) => {
    const root = await found;
    if (!root) return;
    messages.send(from.name, "re:documents-refresh", {
      code,
      data: await readInfo(patientFolder(root, code)),
    });
  });

  messages.on("documents-follow", async ({ old, code }, from) => {
    const root = await found;
    if (!root) return;
    // May move nothing, when the old folder is missing or empty; the page gets the state of the
    // new one in either case.
    await followCode(root, old, code);
    const data = await readInfo(patientFolder(root, code));
    messages.send(from.name, "re:documents-refresh", { code, data });
  });

  messages.on("documents-upload", async (upload, from) => {
    const root = await found;
    if (!root) {
      const wanted = process.env["OLVA_DOCUMENTS_PATH"];
      const help = wanted ? ` Pripojte disk s adresárom ${wanted} a spustite Olvu znova.` : "";
      const text = `Funkcionalita ukladania súborov pacientov nie je aktívna.${help}`;
      return dialogs.message(text, "Informácia", "info");
    }
    const { code } = upload;
    // An empty code names no patient, and nothing is stored or said.
    if (!code) return;
    const title = "Kopírovanie súborov pacienta";
    try {
      const folder = await makeFolder(root, code);
      const faults = await storeAll(folder, upload, from);
      // Sent before the dialog is awaited, so the page needn't wait for it. It goes out after
      // faults as well, because other items of the same upload may have arrived.
      messages.send(from.name, "re:documents-upload", { code, data: await readInfo(folder) });
      if (faults.length) await dialogs.message(`Chyby: ${faults.join("; ")}`, title);
    } catch (error) {
      // Reached when the folder can't be made, for instance for a code that leads out of the root;
      // faults of single items were gathered above.
      await dialogs.message(`Chyby: ${reasonOf(error)}`, title);
    }
  });

  messages.answer("documents-copy-path", async ({ code, unique }, from) => {
    const root = await found;
    if (!root) return null;
    // The path ends with a separator, so a file name can follow directly. With `unique` the date
    // in UTC comes first: for code F on 2024-05-07 the end is F/240507- on Linux.
    const path = `${await makeFolder(root, code)}${sep}${unique ? `${today()}-` : ""}`;
    // The page can't copy anything before it has its answer.
    from.copy(path).catch((error) => log.error("the path is not on the clipboard: %s", error));
    return path;
  });

  messages.on("documents-open-folder", async ({ code }) => {
    const root = await found;
    if (!root) return;
    // Made when missing, so there is something to open even for a patient without documents.
    const folder = await makeFolder(root, code);
    // Newest by the change time on this disk, not by the date that a copied file brings along: a
    // scan from 2020 stored just now comes first. An empty folder yields nothing and is opened
    // itself.
    const newest = await newestIn(folder);
    await (newest ? showInFolder(newest) : openFile(folder));
  });
}
