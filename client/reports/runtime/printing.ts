/** How a report page gets onto paper by itself, and where on it. */
import { callToEvent } from "../../../shared/main-window-calls.ts";
import type { PrintJob, PrintOptions } from "../../../shared/types/print.ts";
import { printingHost, uiCloseWindow } from "./main-window.ts";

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

/** A separator belongs to the part that it introduces. False when there is nothing else in that part. */
function showPart(part: number): boolean {
  let current = 1;
  let hasSheets = false;
  for (const child of document.body.children) {
    const isSeparator = child.classList.contains(SEPARATOR);
    if (isSeparator) current++;
    child.classList.toggle(NOT_PRINTED, current !== part);
    hasSheets ||= current === part && !isSeparator;
  }
  return hasSheets;
}

function showAll(): void {
  for (const child of document.body.children) child.classList.remove(NOT_PRINTED);
}

/** Whether the next part is wanted. */
function printPart(
  partIdx: number,
  partsCount: number,
  message: string | null,
  opts: PrintOptions,
): boolean | Promise<boolean> {
  if (!printingHost) {
    window.print();
    return message === null || window.confirm(message);
  }
  const desktop = printingHost;
  return new Promise((resolve) => {
    const stop = desktop.on("ui-print-wait-next", ({ cancel }) => {
      stop();
      resolve(!cancel);
    });
    desktop.send("qzPrintPaged", callToEvent("qzPrintPaged", [partIdx, partsCount, message, opts]));
  });
}

const questions = (): string[] =>
  Array.from(document.querySelectorAll(`div.${SEPARATOR}`), ({ textContent }) => textContent);

const optionsOf = ({ printerProfile }: PrintJob): PrintOptions => {
  const { printerId: printer } = printerProfile || {};
  return printer ? { deviceName: printer } : {};
};

/** While it prints part by part, the browser's own print command is this page's doing. */
let isPrinting = false;

async function printParts(messages: readonly string[], opts: PrintOptions, first = 1): Promise<void> {
  const count = messages.length + 1;
  isPrinting = true;
  for (let part = first; part <= count; part++) {
    const message = messages[part - 1] ?? null;
    // For an empty part the printer would feed a blank: only its question is asked.
    const goesOn = showPart(part)
      ? await printPart(part, count, message, opts)
      : message === null || window.confirm(message);
    if (!goesOn) break;
  }
  isPrinting = false;
}

/** Prints because somebody asked for it, in the same parts as by itself. The window stays open. */
export async function printPage(job: PrintJob): Promise<void> {
  if (isPrinting) return;
  const messages = questions();
  if (!messages.length) return window.print();
  await printParts(messages, optionsOf(job));
  showAll();
}

/** The print command of the window's menu asks nobody: it gets the first part, and the others follow. */
export function printByCommand(job: PrintJob): void {
  let part = 0;
  addEventListener("beforeprint", () => {
    const messages = questions();
    if (isPrinting || !messages.length) return;
    part = 1;
    // An empty part only asks for other paper. Whoever declines ends the print in the browser's own dialog.
    while (part && !showPart(part)) {
      const message = messages[part - 1];
      part = message !== undefined && window.confirm(message) ? part + 1 : 0;
    }
  });
  addEventListener("afterprint", () => {
    const messages = questions();
    if (isPrinting || !messages.length) return;
    const message = part ? messages[part - 1] : undefined;
    // Only behind this event may the page print again.
    setTimeout(async () => {
      if (message !== undefined && window.confirm(message))
        await printParts(messages, optionsOf(job), part + 1);
      showAll();
    });
  });
}

/** What is printed before it has come is missing on the paper: the stamp, or a typeface. */
export async function everythingLoaded(): Promise<void> {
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
  const opts = optionsOf(job);
  const messages = questions();
  if (messages.length) {
    await printParts(messages, opts);
    uiCloseWindow();
  } else if (printingHost) printingHost.send("qzPrintAll", opts);
  else {
    window.print();
    uiCloseWindow();
  }
}
