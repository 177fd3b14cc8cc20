/** Opens the one report window. What its page finds there, and may ask of this window: `shared/types/print.ts`. */
import { escapeHtml } from "../../../../shared/html-text.ts";
import { installation } from "../../../../shared/installation.ts";
import { isOn } from "../../../../shared/scalar.ts";
import type { FormOptions, PrintJob, WindowContent } from "../../../../shared/types/print.ts";
import { openBesideText } from "../../commands/goals.ts";
import { lendKeysToReport } from "../../commands/lend-keys.ts";
import { handsRest } from "../../commands/ui-helpers.ts";
import type { DialogController } from "../../libs/dialogs.ts";
import { desktop, environment } from "../../libs/environment.ts";
import { prompt } from "../../libs/prompt.ts";

/** While the page loads; it replaces the whole body. */
const spinner = `
  .spinner { position: fixed; top: 200px; left: 50%; z-index: 9991; width: 40px; height: 40px;
    background: #AA0000; animation: turn 1.2s infinite ease-in-out; }
  @keyframes turn {
    0% { transform: perspective(120px) rotateX(0) rotateY(0); }
    50% { transform: perspective(120px) rotateX(-180deg) rotateY(0); }
    100% { transform: perspective(120px) rotateX(-180deg) rotateY(-180deg); }
  }`;

/** Without a connection, a browser may ask for the page for minutes. One that comes all the same takes the place of this. */
const longestLoad = 20_000;
const whenLost = `
  function tellLoss() {
    var sign = document.querySelector(".spinner");
    if (!sign) return;
    sign.outerHTML = "<p>Zostava sa nenačítala. Zatvorte toto okno a vytlačte ju znova.</p>";
    // As in a report that is there.
    addEventListener("keydown", ({ key }) => {
      if (key !== "Escape") return;
      opener?.qzTakeKeysBack?.();
      close();
    });
  }
  setTimeout(tellLoss, ${longestLoad});`;

/**
 * The page finds its data in the window already, as `qzprintData`: as text in the page, long lists take seconds. No
 * translator may change a finding before it is printed.
 */
export function renderReportHTML(scriptAddress: string, job: Omit<PrintJob, "data">): string {
  // A text that ends a script element would run as markup.
  const text = JSON.stringify(job).replaceAll("<", "\\u003c");
  return `<!doctype html>
<html lang="sk" translate="no" class="notranslate">
<head><meta charset="utf-8"><meta name="google" content="notranslate"><title>Tlač</title><style>${spinner}</style>
<script>var qzprint = ${text}; qzprint.data = qzprintData;${whenLost}</script></head>
<body><div class="spinner"></div><script src="${escapeHtml(scriptAddress)}" onerror="tellLoss()"></script></body>
</html>`;
}

/** These print without being told. */
const alwaysPrinted = ["doklad-fa", "zaznam-vysetrenia"];

/** Some forms have a switch of their own for it. */
const printsItself = ({ autoPrint, data }: PrintJob): boolean =>
  Boolean(autoPrint) || isOn((data as FormOptions | undefined)?.autoprint);

const closesItself = (job: PrintJob): boolean =>
  printsItself(job) || job.data?.export === true || alwaysPrinted.includes(job.src);

type ReportWindow = Window & { qzprintData?: unknown; JSON: JSON };
let opened: ReportWindow | null = null;

/** False when the browser refuses. */
function openInBrowser(page: string, data: string, isMaximized: boolean): boolean {
  opened?.close();
  const { availWidth, availHeight } = screen;
  const width = isMaximized ? availWidth : Math.min(1000, availWidth);
  opened = window.open("", "_blank", `popup,width=${width},height=${availHeight}`) as ReportWindow | null;
  if (!opened) return false;
  opened.qzprintData = opened.JSON.parse(data);
  opened.document.write(page);
  opened.document.close();
  return true;
}

/** In the page's window of the development server: the page that is worked on, with the last job. */
function keepForDebugging(job: PrintJob): void {
  try {
    localStorage.setItem("debug-print", JSON.stringify(job));
    console.debug(`printout URL: ${new URL(`dev/print.html?${job.src}`, document.baseURI)}`);
  } catch (error) {
    console.debug(error);
  }
}

export async function openPrintWindow(job: PrintJob): Promise<void> {
  const { data = {}, ...rest } = job;
  const head = { ...rest, installation };
  const {
    src,
    maximize = false,
    role = "printable",
    printerProfile = false,
    currentGlobalProfile = null,
  } = job;
  if (!environment.reportPages.includes(src)) throw new Error(`Zostava "${src}" nie je k dispozícii.`);
  const script = `data/reports/${src}.report.js`;
  const host = desktop();
  if (host) {
    const page = renderReportHTML(new URL(script, document.baseURI).href, head);
    const opts = {
      name: "print",
      title: "Tlač",
      maximize,
      role,
      printerProfile,
      currentGlobalProfile,
      autoPrint: printsItself(job),
    };
    if (closesItself(job)) lendKeysToReport();
    host.send("ui-print-open", { page, data, opts });
    return;
  }

  if (environment.debug) keepForDebugging(job);
  const page = renderReportHTML(script, head);
  const text = JSON.stringify(data);
  const open = (): boolean => {
    const isThere = openInBrowser(page, text, maximize);
    if (isThere && closesItself(job)) lendKeysToReport();
    return isThere;
  };
  let isOpen = open();
  // The browser wants a window to follow a key or click at once; the data may have taken their time.
  let body = "Prehliadač nedovolil otvoriť okno tlače.";
  while (!isOpen) {
    await handsRest();
    const question = {
      header: "Tlač je pripravená",
      body,
      okText: "Otvoriť",
      callbackOk: (_event: Event, controller: DialogController) => {
        isOpen = open();
        controller.ok(null);
      },
    };
    const { wasCancelled } = await openBesideText(() => prompt(question));
    if (wasCancelled) return;
    // Refused right behind a key, it refuses all of them.
    body = "Prehliadač blokuje okná tejto stránky. Povoľte ich v jeho nastaveniach a skúste to znova.";
  }
}

/** Several may be asked for at once, and none takes the place of another. */
let others = Date.now();

/** For a report window: another report, or a page that it has made itself. In a browser it opens the latter by itself. */
export async function openAnyWindow(
  data: PrintJob | WindowContent,
  { title = "Tlač", pdf = false }: { title?: string; pdf?: boolean } = {},
): Promise<void> {
  if ("src" in data) {
    await openPrintWindow(data as PrintJob);
    return;
  }
  const { style = "", body = "", content } = data as WindowContent;
  const page =
    content ??
    `<!doctype html><title>${escapeHtml(title)}</title><style>${style}</style><body>${body}</body>`;
  const opts = { name: `win-${++others}`, title, role: "printable", pdf } as const;
  desktop()?.send("ui-print-open", { page, opts });
}
