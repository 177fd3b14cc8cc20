/** Questions and messages of programs without a window of their own. */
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

  async message(text: string): Promise<void> {
    await zenity("--error", "--no-markup", `--text=${text}`);
  },
};
