/** Pages become PDF files as they would be printed: on A4, unless their own styles name another paper. */
import type { Browser } from "./browser.ts";
import { fromBase64 } from "./wire.ts";

/** A page that nobody sees can't close its window; what it wants is remembered. */
const noteClosing = "window.close = () => { window.wantsToClose = true; };";

/** What is printed before it has come is missing on the paper. Tells whether the page wants to close. */
const everythingLoaded = `(async () => {
  if (document.readyState !== "complete") await new Promise((resolve) => addEventListener("load", resolve));
  await Promise.allSettled([...document.images].map((image) => image.decode()));
  await document.fonts.ready;
  return Boolean(window.wantsToClose);
})()`;

export const a4 = { paperWidth: 210 / 25.4, paperHeight: 297 / 25.4, preferCSSPageSize: true };
const withColours = { ...a4, printBackground: true };

interface Evaluated {
  result?: { value?: unknown };
  exceptionDetails?: { text: string; exception?: { description?: string } };
}
const faultOf = ({ text, exception }: NonNullable<Evaluated["exceptionDetails"]>): string =>
  exception?.description ?? text;

interface Tab {
  targetId: string;
  sessionId: string;
  ask<Result>(method: string, params?: object): Promise<Result>;
}

async function openTab(browser: Browser): Promise<Tab> {
  const { targetId } = await browser.call<{ targetId: string }>("Target.createTarget", {
    url: "about:blank",
  });
  const attached = { targetId, flatten: true };
  const { sessionId } = await browser.call<{ sessionId: string }>("Target.attachToTarget", attached);
  return { targetId, sessionId, ask: (method, params) => browser.call(method, params, sessionId) };
}

const inches = (length: string): number => {
  const units: { [unit: string]: number } = { mm: 25.4, cm: 2.54, in: 1 };
  const [, value = "0", unit = "mm"] = /^([\d.]+)(mm|cm|in)$/.exec(length) ?? [];
  return Number(value) / (units[unit] ?? 1);
};

/** Of a page whose scripts have done their work. The margins count where its own styles name none. */
export async function markupToPdf(
  browser: Browser,
  markup: string,
  { top, right, bottom, left }: { [side in "top" | "right" | "bottom" | "left"]: string },
): Promise<Uint8Array<ArrayBuffer>> {
  const { targetId, ask } = await openTab(browser);
  try {
    // They would run once more.
    await ask("Emulation.setScriptExecutionDisabled", { value: true });
    const { frameTree } = await ask<{ frameTree: { frame: { id: string } } }>("Page.getFrameTree");
    await ask("Page.setDocumentContent", { frameId: frameTree.frame.id, html: markup });
    await ask("Runtime.evaluate", { expression: everythingLoaded, awaitPromise: true });
    const { data } = await ask<{ data: string }>("Page.printToPDF", {
      ...withColours,
      marginTop: inches(top),
      marginRight: inches(right),
      marginBottom: inches(bottom),
      marginLeft: inches(left),
    });
    return fromBase64(data);
  } finally {
    await browser.call("Target.closeTarget", { targetId }).catch(() => {});
  }
}

/** Nothing when the page has closed itself: it had nothing to show. */
export async function pageToPdf(
  browser: Browser,
  address: string,
): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const { targetId, sessionId, ask } = await openTab(browser);
  const faults: string[] = [];
  const stop = browser.on(sessionId, (method, { exceptionDetails }) => {
    if (method === "Runtime.exceptionThrown")
      faults.push(faultOf(exceptionDetails as NonNullable<Evaluated["exceptionDetails"]>));
  });
  try {
    await ask("Runtime.enable");
    await ask("Page.enable");
    await ask("Page.addScriptToEvaluateOnNewDocument", { source: noteClosing });
    const { errorText } = await ask<{ errorText?: string }>("Page.navigate", { url: address });
    if (errorText) throw new Error(errorText);
    const { result, exceptionDetails } = await ask<Evaluated>("Runtime.evaluate", {
      expression: everythingLoaded,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) faults.push(faultOf(exceptionDetails));
    if (faults.length) throw new Error(faults.join("\n"));
    if (result?.value) return undefined;
    const { data } = await ask<{ data: string }>("Page.printToPDF", withColours);
    return fromBase64(data);
  } finally {
    stop();
    await browser.call("Target.closeTarget", { targetId }).catch(() => {});
  }
}
