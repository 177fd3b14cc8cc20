/** Pages become PDF files as they would be printed: on A4, unless their own styles name another paper. */
import type { Browser } from "./browser.ts";

/** A page that nobody sees can't close its window; what it wants is remembered. */
const noteClosing = "window.close = () => { window.wantsToClose = true; };";

/** What is printed before it has come is missing on the paper. Tells whether the page wants to close. */
const everythingLoaded = `(async () => {
  if (document.readyState !== "complete") await new Promise((resolve) => addEventListener("load", resolve));
  await Promise.allSettled([...document.images].map((image) => image.decode()));
  await document.fonts.ready;
  return Boolean(window.wantsToClose);
})()`;

const a4 = {
  paperWidth: 210 / 25.4,
  paperHeight: 297 / 25.4,
  preferCSSPageSize: true,
  printBackground: true,
};

interface Evaluated {
  result?: { value?: unknown };
  exceptionDetails?: { text: string; exception?: { description?: string } };
}
const faultOf = ({ text, exception }: NonNullable<Evaluated["exceptionDetails"]>): string =>
  exception?.description ?? text;

/** Nothing when the page has closed itself: it had nothing to show. */
export async function pageToPdf(
  browser: Browser,
  address: string,
): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const { targetId } = await browser.call<{ targetId: string }>("Target.createTarget", {
    url: "about:blank",
  });
  const attached = { targetId, flatten: true };
  const { sessionId } = await browser.call<{ sessionId: string }>("Target.attachToTarget", attached);
  const ask = <Result>(method: string, params?: object) => browser.call<Result>(method, params, sessionId);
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
    const { data } = await ask<{ data: string }>("Page.printToPDF", a4);
    return Uint8Array.from(Buffer.from(data, "base64"));
  } finally {
    stop();
    await browser.call("Target.closeTarget", { targetId }).catch(() => {});
  }
}
