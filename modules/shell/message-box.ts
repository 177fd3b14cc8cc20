/** A small window of our own that asks something, where the system has no program for it. */
import { join } from "node:path";
import { readOwnPage } from "./own-page.ts";
import { windows } from "./windows.ts";

const page = readOwnPage(join(import.meta.dirname, "message-box.html"));
let last = 0;

/** The place of the pressed button; nothing when the window was closed. The first one has the keyboard. */
export async function messageBox(
  title: string,
  text: string,
  buttons: readonly string[],
): Promise<number | undefined> {
  const box = await windows.open(`message-${++last}`, {
    page,
    globals: { box: { title, text, buttons } },
    size: [460, 260],
    parent: "main",
  });
  const pressed = box.run<number>("new Promise((resolve) => { globalThis.press = resolve; })");
  const place = await Promise.race([pressed.catch(() => undefined), box.closed.then(() => undefined)]);
  if (place !== undefined) await box.close();
  return place;
}
