/** Questions and messages of the system, in front of every window. */
import { spawn } from "node:child_process";
import { sep } from "node:path";

/** What the dialog answers; nothing when the user cancels it. */
async function zenity(...options: string[]): Promise<string | undefined> {
  if (process.platform !== "linux") throw new Error("Dialógy zatiaľ nie sú na tomto systéme podporované.");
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

/** An object, so that a test can answer in the user's place. */
export const dialogs = {
  folder: (title: string, start: string): Promise<string | undefined> =>
    zenity("--file-selection", "--directory", `--title=${title}`, `--filename=${start}${sep}`),

  /** Where to save a file, whose proposed path or name is `start`. It asks before it answers with one that is there. */
  save: (title: string, start: string): Promise<string | undefined> =>
    zenity("--file-selection", "--save", "--confirm-overwrite", `--title=${title}`, `--filename=${start}`),

  async message(text: string, title = "Olva", kind: "info" | "warning" | "error" = "error"): Promise<void> {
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
