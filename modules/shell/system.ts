import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";

/** Ends with true when the program could be started and reports success. */
async function run(program: string, args: string[]): Promise<boolean> {
  const child = spawn(program, args, { stdio: "ignore" });
  try {
    const [code] = await once(child, "close");
    return code === 0;
  } catch {
    return false;
  }
}

/** Opens the file manager with this file or folder selected; false when there is none. */
export async function showInFolder(path: string): Promise<boolean> {
  if (process.platform === "darwin") return run("open", ["-R", path]);
  if (process.platform === "win32") {
    // Its exit code says nothing.
    await run("explorer", [`/select,${path}`]);
    return true;
  }
  const items = `array:string:${pathToFileURL(path).href.replaceAll(",", "%2C")}`;
  const method = "org.freedesktop.FileManager1.ShowItems";
  const target = ["--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1"];
  return (
    (await run("dbus-send", ["--session", "--print-reply", ...target, method, items, "string:"])) ||
    run("xdg-open", [dirname(path)])
  );
}

/** With the program that the system has for it, as a folder with its file manager; false when there is none. */
export async function openFile(path: string): Promise<boolean> {
  if (process.platform === "darwin") return run("open", [path]);
  if (process.platform === "win32") {
    await run("explorer", [path]);
    return true;
  }
  return run("xdg-open", [path]);
}

/** Opens an address in the system's browser or mail program; false when there is none, or no such address. */
export async function openAddress(address: string): Promise<boolean> {
  if (!/^(https?|mailto):/i.test(address) || !URL.canParse(address)) return false;
  if (process.platform === "darwin") return run("open", [address]);
  if (process.platform === "win32") return run("explorer", [address]);
  return run("xdg-open", [address]);
}

/** Where a program of the desktop keeps its own settings for this user. */
export function userDataFolder(program: string): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === "win32") return join(APPDATA || join(homedir(), "AppData/Roaming"), program);
  if (process.platform === "darwin") return join(homedir(), "Library/Application Support", program);
  return join(XDG_CONFIG_HOME || join(homedir(), ".config"), program);
}

const userFolders: { [name: string]: string } = {
  desktop: "Desktop",
  documents: "Documents",
  downloads: "Downloads",
  music: "Music",
  pictures: "Pictures",
  videos: "Videos",
};

/** One of the folders that the system makes for every user; `home` is above them. Nothing for another name. */
export function userFolder(name: string): string | undefined {
  if (name === "home") return homedir();
  const usual = Object.hasOwn(userFolders, name) ? userFolders[name] : undefined;
  if (!usual) return undefined;
  if (process.platform !== "linux") return join(homedir(), usual);
  // There they bear names in the user's language.
  const list = join(process.env["XDG_CONFIG_HOME"] || join(homedir(), ".config"), "user-dirs.dirs");
  const key = name === "downloads" ? "DOWNLOAD" : name.toUpperCase();
  const text = existsSync(list) ? readFileSync(list, "utf8") : "";
  const own = new RegExp(`^XDG_${key}_DIR="(.+)"$`, "m").exec(text)?.[1];
  return own ? own.replace(/^\$HOME/, () => homedir()) : join(homedir(), usual);
}
