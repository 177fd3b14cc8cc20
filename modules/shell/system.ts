import { spawn } from "node:child_process";
import { once } from "node:events";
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

/** Where a program of the desktop keeps its own settings for this user. */
export function userDataFolder(program: string): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env;
  if (process.platform === "win32") return join(APPDATA || join(homedir(), "AppData/Roaming"), program);
  if (process.platform === "darwin") return join(homedir(), "Library/Application Support", program);
  return join(XDG_CONFIG_HOME || join(homedir(), ".config"), program);
}
