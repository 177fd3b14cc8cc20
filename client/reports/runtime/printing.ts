/** How a report page gets onto paper by itself, and where on it. */
import { callToEvent } from "../../../shared/main-window-calls.ts";
import type { PrintJob, PrintOptions } from "../../../shared/types/print.ts";
import { host, uiCloseWindow } from "./main-window.ts";

/** A `div` of this class directly below the body parts the printout; its text asks for the next part. */
export const SEPARATOR = "__print_wait";
const NOT_PRINTED = "__no_print";

/**
 * Moves the print to where the printer profile wants it: flowing pages by their margins, fixed sheets by the two
 * properties, since what lies in a page's margin is cut off.
 */
export function handlePrintOffset(job: PrintJob): void {
  const { x, y } = job.printerProfile || {};
  const rules: string[] = [];
  for (const [side, offset] of [
    ["left", x],
    ["top", y],
  ] as const) {
    if (offset === undefined) continue;
    rules.push(`margin-${side}: ${offset}mm;`);
    document.documentElement.style.setProperty(`--print-${side}`, `${offset}mm`);
  }
  if (!rules.length) return;
  const style = document.createElement("style");
  style.textContent = `@page { ${rules.join(" ")}}`;
  document.head.append(style);
}

/** A separator belongs to the part that it introduces. */
function showPart(part: number): void {
  let current = 1;
  for (const child of document.body.children) {
    if (child.classList.contains(SEPARATOR)) current++;
    child.classList.toggle(NOT_PRINTED, current !== part);
  }
}

/** Whether the next part is wanted. */
function printPart(
  partIdx: number,
  partsCount: number,
  message: string | null,
  opts: PrintOptions,
): boolean | Promise<boolean> {
  if (!host) {
    window.print();
    return message === null || window.confirm(message);
  }
  const desktop = host;
  return new Promise((resolve) => {
    const stop = desktop.on("ui-print-wait-next", ({ cancel }) => {
      stop();
      resolve(!cancel);
    });
    desktop.send("qzPrintPaged", callToEvent("qzPrintPaged", [partIdx, partsCount, message, opts]));
  });
}

async function printParts(messages: readonly string[], opts: PrintOptions): Promise<void> {
  const count = messages.length + 1;
  for (let part = 1; part <= count; part++) {
    showPart(part);
    if (!(await printPart(part, count, messages[part - 1] ?? null, opts))) break;
  }
  uiCloseWindow();
}

/** What is printed before it has come is missing on the paper: the stamp, or a typeface. */
async function everythingLoaded(): Promise<void> {
  // Chromium puts off printing while a page loads, and returns at once.
  if (document.readyState !== "complete")
    await new Promise((resolve) => addEventListener("load", resolve, { once: true }));
  await Promise.allSettled([...document.images].map((image) => image.decode()));
  await document.fonts.ready;
}

/** Prints the page when its job says so: at once, or part by part with a question between them. */
export async function handleAutoPrint(job: PrintJob): Promise<void> {
  if (!job.autoPrint) return;
  await everythingLoaded();
  const { printerId: printer } = job.printerProfile || {};
  const opts: PrintOptions = printer ? { deviceName: printer } : {};
  const separators = document.querySelectorAll(`div.${SEPARATOR}`);
  if (separators.length)
    await printParts(
      Array.from(separators, ({ textContent }) => textContent),
      opts,
    );
  else if (host) host.send("qzPrintAll", opts);
  else {
    window.print();
    uiCloseWindow();
  }
}
