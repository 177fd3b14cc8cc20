/** A small window of our own that asks something, in front of the main one. */
import { Browser } from "./browser.ts";
import { temporaryFolder } from "./temporary.ts";
import type { WindowOptions } from "./window.ts";
import { windows } from "./windows.ts";

/** Gives an expression to the page, and its value back; nothing when the user has closed the window. */
export type Say = <Answer>(expression: string) => Promise<Answer | undefined>;

const loaded = `new Promise((resolve) => {
  if (document.readyState === "complete") resolve();
  else addEventListener("load", () => resolve());
})`;
let last = 0;

/** The window stays until `talk` has ended. */
export async function openQuestion<Result>(
  options: Pick<WindowOptions, "page" | "globals" | "size">,
  talk: (say: Say) => Promise<Result>,
): Promise<Result> {
  // What goes on behind the last window may still have to say that it failed.
  if (!windows.hasBrowser()) await windows.start(Browser.startVisible(await temporaryFolder("olva-browser")));
  const window = await windows.open(`message-${++last}`, { ...options, parent: "main" });
  const nothing = () => undefined;
  // A page that was loaded again doesn't know any more what it was asked.
  const say = <Answer>(expression: string) =>
    Promise.race([window.run<Answer>(expression).catch(nothing), window.closed.then(nothing)]);
  try {
    await say(loaded);
    return await talk(say);
  } finally {
    await window.close();
  }
}
