/** Questions and messages in front of every window: of the system where it has a program for them, else our own. */
import { spawn } from "node:child_process";
import { basename, dirname, sep } from "node:path";
import { text as textOf } from "node:stream/consumers";
import { choosePath } from "./choose-path.ts";
import { messageBox } from "./message-box.ts";

/** What the dialog answers, nothing when the user cancels it; `own` asks where the program can't be started. */
async function zenity(
  options: readonly string[],
  own: () => Promise<string | undefined>,
): Promise<string | undefined> {
  const child = spawn("zenity", options, { stdio: ["ignore", "pipe", "ignore"] });
  const ended = new Promise<number | null | "missing">((resolve) => {
    child.once("error", () => resolve("missing"));
    child.once("close", resolve);
  });
  const [answer, code] = await Promise.all([textOf(child.stdout), ended]);
  if (code === "missing") return own();
  if (code === 0) return answer.replace(/\n$/, "");
  if (code === 1) return undefined;
  throw new Error(`zenity sa ukončil s kódom ${code}`);
}

/** An object, so that a test can answer in the user's place. */
export const dialogs = {
  folder: (title: string, start: string): Promise<string | undefined> =>
    zenity(["--file-selection", `--title=${title}`, "--directory", `--filename=${start}${sep}`], () =>
      choosePath(title, start),
    ),

  /** Where to save a file, whose proposed path or name is `start`. It asks before it answers with one that is there. */
  save: (title: string, start: string): Promise<string | undefined> =>
    zenity(
      ["--file-selection", `--title=${title}`, "--save", "--confirm-overwrite", `--filename=${start}`],
      () => choosePath(title, dirname(start), basename(start)),
    ),

  async message(text: string, title = "Olva", kind: "info" | "warning" | "error" = "error"): Promise<void> {
    const options = [`--${kind}`, "--no-markup", "--ok-label=Ok", "--width=400"];
    await zenity([...options, `--title=${title}`, `--text=${text}`], async () => {
      await messageBox(title, text, ["Ok"]);
      return undefined;
    });
  },

  /** True for the first button alone: closing the box is the second one. */
  async ask(text: string, title: string, yes: string, no: string): Promise<boolean> {
    const options = ["--question", "--no-markup", "--width=400", `--ok-label=${yes}`, `--cancel-label=${no}`];
    const answer = await zenity([...options, `--title=${title}`, `--text=${text}`], async () =>
      (await messageBox(title, text, [yes, no])) === 0 ? "" : undefined,
    );
    return answer !== undefined;
  },
};
