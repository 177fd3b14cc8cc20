/** The folders of this computer, as somebody goes through them who looks for a place for a file. */
import { mkdir, readdir, stat } from "node:fs/promises";
import { homedir } from "node:os";
import nodePath, { type PlatformPath } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { isFileName, isThere } from "./files.ts";
import { userFolder } from "./system.ts";

export interface Folder {
  name: string;
  path: string;
}
export interface OpenFolder {
  path: string;
  /**
   * At the top this is the folder itself, as with `C:\`.
   */
  parent: string;
  folders: Folder[];
}

/** For the user. */
export class Refusal extends Error {}

/**
 * Numbers within names count by value: "2" comes before "10".
 */
const { compare } = new Intl.Collator("sk", { numeric: true });
const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code;

/** A network drive that has gone would keep him waiting. */
const soon = <Value>(work: Promise<Value>): Promise<Value> =>
  Promise.race([
    work,
    pause(5000, undefined, { ref: false }).then(() => {
      // The work itself isn't stopped, its result is just no longer waited for. This error has no
      // code, so `kindOf` can't mistake silence for a missing file.
      throw new Error("no answer");
    }),
  ]);

export class Folders {
  readonly path: PlatformPath;
  /**
   * Applied just before the file system is asked. Paths that are returned or shown stay as `path`
   * writes them.
   */
  private readonly at: (path: string) => string;

  /** Another system's paths, and where they lie on this one: for tests. */
  constructor(path: PlatformPath = nodePath, at = (path: string) => path) {
    this.path = path;
    this.at = at;
  }

  /**
   * Failures pass to the caller: `open` makes a refusal of them, `drives` an empty list.
   */
  private async namesIn(folder: string): Promise<string[]> {
    const entries = await soon(readdir(this.at(folder), { withFileTypes: true }));
    // A link that leads nowhere, or gives no answer in time, counts as no folder and doesn't spoil
    // the rest of the list.
    const isFolder = async (path: string) =>
      soon(stat(this.at(path))).then(
        (found) => found.isDirectory(),
        () => false,
      );
    const names = entries.map(async (entry) => {
      const { name } = entry;
      // Those of the system and of programs.
      if (/^[.$]/.test(name)) return [];
      // The entry of a link describes the link and not its target, so only `stat` can tell whether
      // a folder is behind it.
      const isOne = entry.isSymbolicLink()
        ? await isFolder(this.path.join(folder, name))
        : entry.isDirectory();
      return isOne ? [name] : [];
    });
    return (await Promise.all(names)).flat().sort(compare);
  }

  async open(folder: string): Promise<OpenFolder> {
    const { path } = this;
    try {
      const names = await this.namesIn(folder);
      const folders = names.map((name) => ({ name, path: path.join(folder, name) }));
      return { path: folder, parent: path.dirname(folder), folders };
    } catch {
      throw new Refusal(`Adresár sa nedá otvoriť: ${folder}`);
    }
  }

  /** The folder, or the nearest one above it: the one of the last time may have gone. */
  async openNearest(folder: string): Promise<OpenFolder> {
    const { dirname } = this.path;
    let at = folder;
    // At the top `dirname` gives back the same path, which ends the loop even when the drive is
    // gone. Then `open` fails below, and the home folder takes its place.
    while (at !== dirname(at) && !(await isThere(this.at(at)))) at = dirname(at);
    // If the home folder can't be opened either, its refusal reaches the caller.
    return this.open(at).catch(() => this.open(homedir()));
  }

  /** Drives, and disks that are plugged in. */
  private async drives(): Promise<Folder[]> {
    const { path } = this;
    if (path.sep === "\\") {
      // 65 is the code of "A", so the places 0 to 25 give "A:" to "Z:".
      const letters = Array.from({ length: 26 }, (_, place) => String.fromCharCode(65 + place));
      const drives = letters.map((letter) => ({ name: `${letter}:`, path: `${letter}:\\` }));
      // Asked all at once: `isThere` gives up after a second, so several dead drives take about
      // one second together instead of one each.
      const found = await Promise.all(drives.map((drive) => isThere(this.at(drive.path))));
      return drives.filter((_, place) => found[place]);
    }
    const user = path.basename(homedir());
    const places = [`/media/${user}`, `/run/media/${user}`, "/Volumes"];
    // A place that this system doesn't have can't be read, and adds no disks.
    const disks = places.map(async (place) =>
      (await this.namesIn(place).catch(() => [])).map((name) => ({ name, path: path.join(place, name) })),
    );
    return [{ name: "Počítač", path: "/" }, ...(await Promise.all(disks)).flat()];
  }

  /** Where to begin. */
  async places(): Promise<Folder[]> {
    const own = Object.entries({ home: "Domov", desktop: "Pracovná plocha", documents: "Dokumenty" });
    const folders = own.map(([kind, name]) => ({ name, path: userFolder(kind) ?? homedir() }));
    const found = await Promise.all(folders.map((folder) => isThere(this.at(folder.path))));
    return [...folders.filter((_, place) => found[place]), ...(await this.drives())];
  }

  async make(folder: string, name: string): Promise<OpenFolder> {
    // Outside the `try`, so that the refusal of a bad name keeps its own text.
    const path = this.pathOf(folder, name);
    try {
      // Not recursive: a name that is taken then fails with EEXIST, where a recursive call would
      // quietly accept an existing folder.
      await mkdir(this.at(path));
    } catch (error) {
      throw new Refusal(
        codeOf(error) === "EEXIST" ? `„${name}“ už existuje.` : "Tu sa adresár nedá vytvoriť.",
      );
    }
    return this.open(path);
  }

  /** A name leads nowhere but into its folder. */
  pathOf(folder: string, name: string): string {
    // A name passes only if mending would leave it unchanged: "a." would become "a_" and "nul"
    // would become "nul_", so both are refused.
    if (!isFileName(name))
      throw new Refusal('Zadajte názov bez znakov \\ / : * ? " < > | a bez bodky na konci.');
    return this.path.join(folder, name);
  }

  /** What lies there. */
  async kindOf(path: string): Promise<"folder" | "file" | undefined> {
    try {
      // Whatever isn't a folder counts as a file. `stat` follows links, so a link to a folder is a
      // folder.
      return (await soon(stat(this.at(path)))).isDirectory() ? "folder" : "file";
    } catch (error) {
      // Only ENOENT means that the name is free. `choosePath` takes `undefined` as leave to go on
      // without asking about replacing, so any other failure has to be a refusal.
      if (codeOf(error) === "ENOENT") return undefined;
      throw new Refusal(`K tomuto miestu sa nedá dostať: ${path}`);
    }
  }
}
