/** The about window of a program that has no windows of its own. */
import { Browser } from "../shell/browser.ts";
import { windows } from "../shell/windows.ts";
import about from "./index.ts";

let isOpen = false;

/** `profile` is the folder of the browser's settings. Ends when the window is closed. */
export async function showAbout(profile: string): Promise<void> {
  if (isOpen) return windows.find("about")?.focus();
  isOpen = true;
  const browser = Browser.startVisible(profile);
  try {
    await windows.start(browser);
    const window = await about();
    await Promise.race([window.closed, browser.ended]);
  } finally {
    isOpen = false;
    await browser.close();
  }
}
