/** Report windows: how they open, print, and speak with the main window. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import type {
  HostMessages,
  HostQuestions,
  PageMessages,
  PartPrinted,
  PrintPart,
  PrintWindow,
} from "../../shared/types/desktop.ts";
import type { MainWindow } from "../../shared/types/print.ts";
import { Browser } from "../shell/browser.ts";
import { dialogs } from "../shell/dialogs.ts";
import { messages } from "../shell/messages.ts";
import { markupToPdf } from "../shell/pdf.ts";
import { printer } from "../shell/printer.ts";
import type { DesktopWindow } from "../shell/window.ts";
import { windows } from "../shell/windows.ts";
import { saveAs } from "./saving.ts";

const bar = readFileSync(join(import.meta.dirname, "print-bar.js"), "utf8");

/** The printer that a window's job named. */
const printers = new WeakMap<DesktopWindow, string>();

const isOpen = (window: DesktopWindow): boolean => windows.find(window.name) === window;

/** A report that prints by itself does so within that time, unless something has to be mended first. */
const soon = 5000;
const mayPrintUntil = new WeakMap<DesktopWindow, number>();
const printing = new WeakMap<DesktopWindow, Promise<unknown>>();

/** While the browser's own dialog asks how to print, the page answers nothing. It may lie behind another window. */
async function finishDialog(report: DesktopWindow): Promise<void> {
  const timer = setTimeout(() => report.focus().catch(() => {}), 1000);
  await report.run("0").catch(() => {});
  clearTimeout(timer);
}

/** Who prints two papers right after each other gets both: nobody would learn that the first one never came out. */
async function giveWay(report: DesktopWindow): Promise<void> {
  const left = (mayPrintUntil.get(report) ?? 0) - Date.now();
  if (left > 0) await Promise.race([report.closed, pause(left)]);
  const work = printing.get(report);
  // The page of a card notes where the text ended: the next one begins there.
  if (work) await work.then(() => Promise.race([report.closed, pause(1000)]));
  // Where the system prints, a page that hangs must not keep the next one waiting.
  if (isOpen(report) && !(await printer.isThere())) await finishDialog(report);
  if (isOpen(report)) await report.close();
  await report.closed;
}

async function replaceReport({ page, data, opts }: PrintWindow, from: DesktopWindow): Promise<void> {
  const { name, maximize = false, role, printerProfile, autoPrint } = opts;
  const former = windows.find(name);
  if (former) await giveWay(former);
  const known = { isPrintable: role === "printable", hasPrinter: await printer.isThere() };
  const window = await windows.open(name, {
    url: from.url,
    page,
    globals: { qzprintData: data },
    isMaximized: maximize,
    script: `{ ${bar}\ninstallPrintBar(${JSON.stringify(known)}); }`,
  });
  const { printerId } = printerProfile || {};
  if (printerId) printers.set(window, printerId);
  if (autoPrint) mayPrintUntil.set(window, Date.now() + soon);
}

let last: Promise<void> = Promise.resolve();
/** One after another: a print that follows at once takes the place of the first one, too. */
export function openReport(report: PrintWindow, from: DesktopWindow): Promise<void> {
  const opened = last.then(() => replaceReport(report, from));
  last = opened.catch(() => {});
  return opened;
}

const refused = (names: readonly string[]): string =>
  [
    "POZOR: predvolená tlačiareň nie je k dispozícii.",
    'Nechajte v nastaveniach zostavy políčko "tlačiareň" prázdne.',
    'Môžete tiež teraz použiť "Tlač s nastaveniami".',
    ...(names.length
      ? ["Alebo použite jednu z nasledovných názvov: ", ...names.map((name) => `"${name}"`)]
      : []),
  ].join("\n");

/** Without a dialog. False when nothing was printed, which the user is told. */
async function print(pdf: Uint8Array, name?: string): Promise<boolean> {
  const failed = "Tlač nebola úspešná";
  try {
    const names = name ? await printer.names() : [];
    if (name && !names.includes(name)) {
      void dialogs.message(refused(names), failed);
      return false;
    }
    await printer.send(pdf, name);
    return true;
  } catch (error) {
    void dialogs.message((error as Error).message, failed);
    return false;
  }
}

/** Their paper is on its way to the printer. */
const busy = new WeakSet<DesktopWindow>();

function follow<Result>(window: DesktopWindow, work: Promise<Result>): Promise<Result> {
  mayPrintUntil.delete(window);
  busy.add(window);
  const end = () => busy.delete(window);
  printing.set(window, work.then(end, end));
  return work;
}
const printWindow = (window: DesktopWindow, name?: string): Promise<boolean> =>
  follow(
    window,
    window.pdf().then((pdf) => print(pdf, name)),
  );

/** The window's own menu. The key pressed once more is no wish for a second paper. */
export async function printNow(window: DesktopWindow): Promise<void> {
  if (busy.has(window)) return;
  if (await printWindow(window, printers.get(window))) await window.close();
}

/** Numbers of invoices may have a slash, which would lead into another folder. */
const savePdf = (pdf: Uint8Array, title: string): Promise<boolean> =>
  saveAs(`${title.replace(/\.pdf$/i, "").replace(/[/\\]/g, "-")}.pdf`, pdf);

export async function saveReport(window: DesktopWindow): Promise<void> {
  await savePdf(await window.pdf(), await window.title());
}

/**
 * The report that wants to be printed. It says so by way of the main window, and by then another one may have taken its
 * place: that one prints when it is ready.
 */
let asking: DesktopWindow | undefined;

/** The report window prints by itself, and has nothing to do afterwards. */
export async function printAll({ opts }: HostMessages["ui-print-all"]): Promise<void> {
  const window = asking;
  if (window && isOpen(window) && (await printWindow(window, opts?.deviceName))) await window.close();
}

/** One part, and the question that comes before the next one. */
export async function printPart({ winName, partIdx, partsCount, message, opts }: PrintPart): Promise<void> {
  const window = asking;
  if (!window || !isOpen(window)) return;
  const isPrinted = await printWindow(window, opts?.deviceName);
  const goesOn =
    isPrinted && (message === null || (await dialogs.ask(message, "Tlač", "Pokračovať", "Zrušiť")));
  // Behind the question the user may have begun another print, which must not take this answer for its own.
  if (!isOpen(window)) return;
  const answer: PartPrinted = { winName, partIdx, partsCount, ...(goesOn ? {} : { cancel: true }) };
  messages.send("main", "ui-print-wait-next", answer);
}

let unseen: Promise<Browser> | undefined;
/** Makes PDF files of pages that stand still meanwhile. It starts when it is first needed. */
function unseenBrowser(): Promise<Browser> {
  unseen ??= Browser.startHidden().then((browser) => {
    void browser.ended.then(() => {
      unseen = undefined;
    });
    return browser;
  });
  return unseen;
}

export async function closeUnseen(): Promise<void> {
  await (await unseen)?.close();
}

/** The doctor chooses where an archive lies. */
async function archive(pdf: Uint8Array, title: string): Promise<void> {
  if (!(await savePdf(pdf, title))) return;
  await dialogs.message(
    "Súbor bol uložený. Nie je elektronicky podpísaný.",
    "Elektronická archivácia",
    "warning",
  );
}

type Markup = HostQuestions["ui-print-as-pdf"];
export const printMarkup = (markup: Markup["payload"], from: DesktopWindow): Promise<Markup["answer"]> =>
  follow(from, toPaper(markup, from));

async function toPaper({ html, options }: Markup["payload"], from: DesktopWindow): Promise<Markup["answer"]> {
  const pdf = await markupToPdf(await unseenBrowser(), html, options.border);
  if (options.sign) {
    // The page must not stand still until he has chosen.
    setTimeout(async () => archive(pdf, await from.title()));
    return null;
  }
  return (await print(pdf, options.deviceName)) ? { close: true } : null;
}

export async function printPdf({
  pdf,
  options,
}: HostQuestions["ui-print-pdf"]["payload"]): Promise<{ printed: boolean }> {
  return { printed: await print(pdf as Uint8Array, options.deviceName) };
}

/** What a report asks of the main window; some of it is to be seen there at once. */
const calls: { [Name in keyof MainWindow]: { isShown: boolean } } = {
  qzOpenDocById: { isShown: true },
  qzMsgPrint2Ui: { isShown: false },
  qzDispatchSearch: { isShown: true },
  qzSetActivePrintProfile: { isShown: false },
  qzOpenPrintWindow: { isShown: false },
  qzDispatchUiMessage: { isShown: true },
  qzPrintPaged: { isShown: true },
  qzPrintAll: { isShown: true },
  qzSaveToDisk: { isShown: true },
  qzGetTemplates: { isShown: false },
  qzLendKeys: { isShown: false },
  qzTakeKeysBack: { isShown: false },
};

export function carryCalls(): void {
  for (const [name, { isShown }] of Object.entries(calls) as [keyof MainWindow, { isShown: boolean }][]) {
    messages.on(name, async (event, from) => {
      if (name === "qzPrintAll" || name === "qzPrintPaged") asking = from;
      messages.send("main", name, event);
      if (isShown) await windows.find("main")?.focus();
    });
  }
}

/** Whoever asked hears it; nobody else listens. */
export function toReports<Channel extends keyof PageMessages>(
  channel: Channel,
  payload: PageMessages[Channel],
): void {
  for (const { name } of windows.all()) if (name !== "main") messages.send(name, channel, payload);
}
