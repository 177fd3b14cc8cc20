/** Questions and messages of the system, in front of every window. */
import { spawn } from "node:child_process";
import { sep } from "node:path";
import { messageBox } from "./message-box.ts";

/** Nobody could try those of other systems yet. There, windows of our own ask and tell. */
const hasProgram = process.platform === "linux";

/** What the dialog answers; nothing when the user cancels it. */
async function zenity(...options: string[]): Promise<string | undefined> {
  const child = spawn("zenity", options, { stdio: ["ignore", "pipe", "ignore"] });
  let answer = "";
  child.stdout.setEncoding("utf8");
  child.stdout.on("data", (text: string) => {
    answer += text;
  });
  const code = await new Promise<number | null>((resolve, reject) => {
    child.once("error", reject);
    child.once("close", resolve);
  });
  if (code === 0) return answer.replace(/\n$/, "");
  if (code === 1) return undefined;
  throw new Error(`zenity sa ukončil s kódom ${code}`);
}

async function choose(title: string, ...options: string[]): Promise<string | undefined> {
  if (hasProgram) return zenity("--file-selection", `--title=${title}`, ...options);
  await messageBox(title, "Výber súborov a adresárov zatiaľ nie je na tomto systéme podporovaný.", ["Ok"]);
  return undefined;
}

/** An object, so that a test can answer in the user's place. */
export const dialogs = {
  folder: (title: string, start: string): Promise<string | undefined> =>
    choose(title, "--directory", `--filename=${start}${sep}`),

  /** Where to save a file, whose proposed path or name is `start`. It asks before it answers with one that is there. */
  save: (title: string, start: string): Promise<string | undefined> =>
    choose(title, "--save", "--confirm-overwrite", `--filename=${start}`),

  async message(text: string, title = "Olva", kind: "info" | "warning" | "error" = "error"): Promise<void> {
    if (!hasProgram) return void (await messageBox(title, text, ["Ok"]));
    await zenity(
      `--${kind}`,
      "--no-markup",
      "--ok-label=Ok",
      "--width=400",
      `--title=${title}`,
      `--text=${text}`,
    );
  },

  /** True for the first button alone: closing the box is the second one. */
  async ask(text: string, title: string, yes: string, no: string): Promise<boolean> {
    if (!hasProgram) return (await messageBox(title, text, [yes, no])) === 0;
    const buttons = [`--ok-label=${yes}`, `--cancel-label=${no}`];
    const answer = await zenity(
      "--question",
      "--no-markup",
      "--width=400",
      `--title=${title}`,
      `--text=${text}`,
      ...buttons,
    );
    return answer !== undefined;
  },
};
