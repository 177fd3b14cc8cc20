import { createReadStream, createWriteStream } from "node:fs";
import { mkdir, readFile, rename, writeFile } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { Readable, Writable } from "node:stream";
import { configure, ZipWriter } from "@zip.js/zip.js";
import type { ServerApp } from "../../../lib/application.ts";
import { filesBelow } from "../../../lib/files-below.ts";

declare module "../../../lib/application.ts" {
  interface Settings {
    /** Where the report pages lie that go into every closing; by default those of the built user interface. */
    closingReportPages: string | undefined;
  }
}

type Content = string | Uint8Array;

export interface BundleFiles {
  /** By name; what is a function is produced when its turn comes. */
  files: { [name: string]: Content | (() => Content | Promise<Content>) };
  /** The job list for the desktop. */
  script: unknown;
}

const builtPages = join(import.meta.dirname, "../../../dist/ui/data/reports");
const reportPages = ["davka-soc-poist.report.js", "doklady.report.js"];

/** What is written later says that these files are whole, also after a power cut. */
const writeThrough = (path: string, data: Content): Promise<void> => writeFile(path, data, { flush: true });

/** The desktop prints the documents with them, without a server. */
async function copyPages(app: ServerApp, folder: string): Promise<void> {
  const pages = app.get("closingReportPages") ?? builtPages;
  for (const page of reportPages)
    await writeThrough(join(folder, page), await readFile(join(pages, page), "utf8"));
}

export async function makeUzavierkaBundle(
  app: ServerApp,
  folder: string,
  { files, script }: BundleFiles,
): Promise<{ bundlePath: string }> {
  await mkdir(folder, { recursive: true });
  for (const [name, content] of Object.entries(files)) {
    const data = typeof content === "function" ? await content() : content;
    await writeThrough(join(folder, name.replaceAll("/", "-")), data);
  }
  await copyPages(app, folder);
  await writeThrough(join(folder, "_post-proc.json"), JSON.stringify(script, null, 2));
  return { bundlePath: folder };
}

/** Each byte as one sign: insurers' files are not all in the same encoding. */
const bytesOf = (text: string): string => Buffer.from(text).toString("latin1");

export async function replaceInFolder(folder: string, map: { [expression: string]: string }): Promise<void> {
  const rules = Object.entries(map).map(
    ([expression, value]) => [new RegExp(bytesOf(expression), "g"), bytesOf(value)] as const,
  );
  for (const path of await filesBelow(folder)) {
    const old = await readFile(path, "latin1");
    // Given as a function, the value's "$&" means nothing.
    const text = rules.reduce((text, [expression, value]) => text.replace(expression, () => value), old);
    if (text !== old) await writeFile(path, text, "latin1");
  }
}

/** Gives the path of the archive in the temporary folder. */
export async function zipFolder(app: ServerApp, folder: string, name: string): Promise<string> {
  // Its workers would keep the process alive.
  configure({ useWebWorkers: false });
  const path = app.olvaPath("tmp", `${name}.zip`);
  await mkdir(app.olvaPath("tmp"), { recursive: true });
  const unfinished = `${path}.new`;
  const writer = new ZipWriter(Writable.toWeb(createWriteStream(unfinished)));
  for (const file of await filesBelow(folder)) {
    const content = Readable.toWeb(createReadStream(file)) as ReadableStream;
    await writer.add(relative(folder, file).split(sep).join("/"), content);
  }
  await writer.close();
  await rename(unfinished, path);
  return path;
}
