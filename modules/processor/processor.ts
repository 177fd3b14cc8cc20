/*
 * Fetches a zip bundle, unpacks it and carries out the jobs listed in its "_post-proc.json", by
 * copying files or by printing data through a report page into a PDF. The calls build on each
 * other: downloadData gives the path for prepareData, which fills `script` for process, and
 * cleanup belongs at the end of good and failed runs alike. The temporary folder and the browser
 * are made when first needed and then shared by the later steps. Paths named in the bundle go
 * through below() before they are used.
 */
import { createWriteStream, openAsBlob } from "node:fs";
import { access, copyFile, mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { Writable } from "node:stream";
import { pathToFileURL } from "node:url";
import { BlobReader, configure, ZipReader } from "@zip.js/zip.js";
import type { PostProcJob, PostProcScript } from "../../shared/types/closing-bundle.ts";
import { below } from "../shell/below.ts";
import { Browser } from "../shell/browser.ts";
import { download } from "../shell/files.ts";
import { pageToPdf } from "../shell/pdf.ts";
import { temporaryFolder } from "../shell/temporary.ts";

configure({ useWebWorkers: false });

/** The server writes the separators of its own system. */
const slashes = (path: string): string => path.replaceAll("\\", "/");

/** Names the file that failed, for the user. */
async function about<Result>(file: string, work: () => Promise<Result>): Promise<Result> {
  // The await matters: a promise returned without it would reject outside this try, and the file's
  // name would be missing from the message.
  try {
    return await work();
  } catch (error) {
    throw new Error(`${file}: ${(error as Error).message}`, { cause: error });
  }
}

const printPage = (data: unknown, report: string): string => `<!doctype html>
<html lang="sk">
<head>
<meta charset="utf-8">
<title>__gen__</title>
<script>var qzprint = ${JSON.stringify({ data }).replaceAll("<", "\\u003c")};</script>
</head>
<body><script src="${encodeURIComponent(report)}"></script></body>
</html>
`;

/** One bundle on its way into the chosen folder. Everything temporary lies in a folder of its own. */
export class Processor {
  private readonly folder: string;
  private temporary: string | undefined;
  private script: PostProcScript | undefined;
  private browser: Browser | undefined;
  private pages = 0;

  constructor(folder: string) {
    this.folder = folder;
  }

  /**
   * Calls have to follow one another. Two at once would each make a folder, and cleanup would know
   * only the one stored last.
   */
  private async temporaryFolder(): Promise<string> {
    this.temporary ??= await temporaryFolder("olva-processing");
    return this.temporary;
  }

  private async unpacked(): Promise<string> {
    return join(await this.temporaryFolder(), "bundle");
  }

  async downloadData(url: string): Promise<string> {
    const zip = join(await this.temporaryFolder(), "bundle.zip");
    await about("Stiahnutie výsledkov", () => download(url, zip));
    return zip;
  }

  async prepareData(zip: string): Promise<true> {
    const folder = await this.unpacked();
    // Fails if the folder exists, so a Processor can unpack only one bundle.
    await mkdir(folder);
    await about("Rozbalenie výsledkov", async () => {
      const reader = new ZipReader(new BlobReader(await openAsBlob(zip)));
      for (const entry of await reader.getEntries()) {
        // Checked before directories are skipped, so an entry for a directory outside fails as
        // well.
        const path = below(folder, slashes(entry.filename));
        if (entry.directory) continue;
        // An archive need not have entries for the folders of its files.
        await mkdir(dirname(path), { recursive: true });
        // With checkSignature, an entry whose content doesn't match its CRC-32 fails instead of
        // being written unnoticed.
        await entry.getData(Writable.toWeb(createWriteStream(path)), { checkSignature: true });
      }
    });
    this.script = await about("_post-proc.json", async () =>
      JSON.parse(await readFile(join(folder, "_post-proc.json"), "utf8")),
    );
    return true;
  }

  async process(): Promise<void> {
    const { head, jobs } = this.script as PostProcScript;
    const destination = below(this.folder, slashes(head.dest));
    // One after another, and the first failure ends the loop. What earlier jobs have put into the
    // chosen folder stays there.
    for (const job of jobs) await about(job.src, () => this.run(job, destination));
  }

  private async run({ cmd, src, dest, data }: PostProcJob, destination: string): Promise<void> {
    if (cmd !== "cp" && cmd !== "print-pdf") return;
    const source = below(await this.unpacked(), slashes(src));
    const name = slashes(dest);
    // For example, `dest` "sp\" with `src` "soc.xml" gives "sp/soc.xml", while "25/a.001" already
    // names the file.
    const target = below(destination, name.endsWith("/") ? name + basename(slashes(src)) : name);
    await mkdir(dirname(target), { recursive: true });
    if (cmd === "cp") return copyFile(source, target);
    const pdf = await this.print(source, `${data?._print}.report.js`);
    // No PDF means that the page had nothing to show, which is no failure.
    if (pdf) await writeFile(target, pdf);
  }

  private async print(source: string, report: string): Promise<Uint8Array<ArrayBuffer> | undefined> {
    const folder = await this.unpacked();
    // A missing report is found here; the page itself would merely load without its script.
    await access(below(folder, report));
    // The page lies beside the unpacked files because it names the report by a relative address.
    // The counter gives every print job a page of its own.
    const page = join(folder, `olva-processing-${++this.pages}.html`);
    await writeFile(page, printPage(JSON.parse(await readFile(source, "utf8")), report));
    this.browser ??= await Browser.startHidden();
    return pageToPdf(this.browser, pathToFileURL(page).href);
  }

  /** Whatever has happened before. What can't be removed must not hide how the run ended. */
  async cleanup(): Promise<void> {
    // The browser goes first, as its pages come from the folder that is removed next.
    await this.browser?.close().catch(() => {});
    if (this.temporary) await rm(this.temporary, { recursive: true, force: true }).catch(() => {});
  }
}
