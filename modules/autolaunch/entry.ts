/** The entry by which the system starts this program when the user logs in. */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { dirname, join } from "node:path";

const entryFile = (name: string): string => {
  if (process.platform !== "linux")
    throw new Error("Spustenie pri prihlásení zatiaľ nie je na tomto systéme podporované.");
  return join(process.env["XDG_CONFIG_HOME"] || join(homedir(), ".config"), "autostart", `${name}.desktop`);
};

/** A word as the command of an entry has it: quoted for the command, then escaped for the file. */
const word = (text: string): string =>
  `"${text.replace(/["`$\\]/g, "\\$&").replaceAll("%", "%%")}"`.replaceAll("\\", "\\\\");

/** The system's own settings switch an entry off by a line in it. */
export function isSwitchedOn(name: string): boolean {
  const path = entryFile(name);
  const off = /^(Hidden\s*=\s*true|X-GNOME-Autostart-enabled\s*=\s*false)\s*$/m;
  return existsSync(path) && !off.test(readFileSync(path, "utf8"));
}

export function switchOn(name: string, command: readonly string[], folder: string): void {
  const path = entryFile(name);
  const lines = [
    "[Desktop Entry]",
    "Type=Application",
    `Name=${name}`,
    `Exec=${command.map(word).join(" ")}`,
    `Path=${folder.replaceAll("\\", "\\\\")}`,
  ];
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `${lines.join("\n")}\n`);
}

export const switchOff = (name: string): void => rmSync(entryFile(name), { force: true });
