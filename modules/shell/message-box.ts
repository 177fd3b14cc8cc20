/** A message or a question with buttons, where the system has no program for it. */
import { join } from "node:path";
import { readOwnPage } from "./own-page.ts";
import { openQuestion } from "./question.ts";

const page = readOwnPage(join(import.meta.dirname, "message-box.html"));

/** The place of the pressed button; nothing when the window was closed. The first one has the keyboard. */
export const messageBox = (
  title: string,
  text: string,
  buttons: readonly string[],
): Promise<number | undefined> =>
  openQuestion({ page, globals: { box: { title, text, buttons } }, size: [460, 260] }, (say) =>
    say<number>("pressed"),
  );
