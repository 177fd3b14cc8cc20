/**
 * The demo practice at work: a real data server, and windows of the user interface in a real browser, served from the
 * sources so that a test can look into their modules.
 */
import type { Browser, Page } from "playwright-core";
import { isoDay } from "../demo/calendar.ts";
import type { Hr, Patient } from "../shared/types/record.ts";
import { openBrowser, openContext } from "./browser.ts";
import { Keyboard } from "./keyboard.ts";
import { type Line, openLine } from "./line.ts";
import { logIn } from "./login.ts";
import { type ServerProcess, type ServerProcessOptions, startServerProcess } from "./server-process.ts";
import { exposeModules, serveSources } from "./ui-sources.ts";

/** Exports of the page's modules, for `evaluate`. */
// biome-ignore lint/suspicious/noExplicitAny: they are those of several modules
export type Ui = { [name: string]: any };
declare global {
  interface Window {
    ui: Ui;
  }
}

const modules = [
  "/commands/callbacks.ts",
  "/commands/ui-helpers.ts",
  "/features/store-adaptor.ts",
  "/libs/ui-state.ts",
  "/models/index.ts",
  "/reducers/app.ts",
  "/reducers/appointments.ts",
  "/reducers/messages.ts",
  "/reducers/patient.ts",
  "/reducers/redux-store-changes.ts",
  "/reducers/search.ts",
  "/reducers/stack.ts",
];

/** Keys, and between them what a doctor waits for. */
export class PracticeKeys extends Keyboard {
  /** The search bar has its answer to what stands in the line. */
  found(): this {
    return this.step(() =>
      this.page.waitForFunction(() => {
        const { getVmRef, vmRegister } = window.ui;
        const bar = getVmRef(vmRegister.searchBar) || undefined;
        return bar?.state.isOpen && !bar.state.isLoading && !bar.isOutdated;
      }),
    );
  }

  /** Writes a section whose field searches, and takes the first thing that is found. */
  add(code: string, query: string): this {
    return this.type(`${code}.`).found().type(query).found().press("Enter").inEditor();
  }

  /** A list to choose from is open. */
  listed(): this {
    return this.step(() =>
      this.page.locator(".editor-dropdown, .actions-dropdown").first().waitFor(),
    ).pause();
  }

  /** A question that comes by itself is read. A quicker key was meant for what stood there before. */
  read(): this {
    return this.pause(500);
  }

  /** The record editor has the focus. */
  inEditor(): this {
    return this.step(() =>
      this.page.waitForFunction(() => document.activeElement?.matches(".session .dekurz")),
    ).pause();
  }

  /** A form of few fields has the focus: the options of a print, an appointment. */
  inForm(): this {
    return this.step(() =>
      this.page.waitForFunction(() => document.activeElement?.closest(".editor-page")),
    ).pause();
  }
}

export class PracticeWindow {
  readonly page: Page;
  /** Errors that nobody caught, and requests that the server could not take. */
  readonly faults: string[] = [];

  constructor(page: Page) {
    this.page = page;
    page.on("pageerror", (error) => this.faults.push(error.message));
    page.on("response", (answer) => {
      if (answer.status() >= 422) this.faults.push(`${answer.status()} ${answer.url()}`);
    });
  }

  type(text: string): PracticeKeys {
    return new PracticeKeys(this.page).type(text);
  }
  press(...keys: string[]): PracticeKeys {
    return new PracticeKeys(this.page).press(...keys);
  }

  /** An action of the store, by the name of its creator. */
  dispatch(creator: string, payload?: object): Promise<void> {
    return this.page.evaluate(
      ([name, data]) => {
        const { Store, [name as string]: create } = window.ui;
        Store.instance.dispatch(create(data));
      },
      [creator, payload] as const,
    );
  }

  /** As after a restart of the workstation: the user stays logged in. */
  async reload(): Promise<void> {
    await this.page.reload();
    await this.shown();
  }
  async shown(): Promise<void> {
    await this.page.locator(".top-bar.topBarNormal").waitFor();
    await exposeModules(this.page, modules);
  }

  /** The report window that these keys open. */
  async windowAfter(keys: () => PromiseLike<unknown>): Promise<Page> {
    let isWaiting = true;
    const end = () => {
      isWaiting = false;
    };
    const opening = this.page.context().waitForEvent("page");
    opening.then(end, end);
    await keys();
    // A browser refuses a window that comes seconds after the last key. Whatever a test asks the page counts as one.
    while (isWaiting) await this.press().pause(200);
    return opening;
  }

  /** No workflow runs any more. */
  async settled(): Promise<void> {
    await this.page.waitForFunction(() => {
      const { Store, selBusy } = window.ui;
      return selBusy(Store.instance.getState()).active === 0;
    });
  }

  /** Opens a patient as the search bar does. */
  async open(patientId: string, changeMode = "session", request: object = {}): Promise<void> {
    await this.dispatch("sagaSwitchCurrentPatient", { patientId, changeMode, ...request });
    await this.page.waitForFunction(
      ([id, mode]) => {
        const { Store, selBusy, selCurrentPatientId, selCurrentPatientMode } = window.ui;
        const state = Store.instance.getState();
        const isOpen = selCurrentPatientId(state) === id && selCurrentPatientMode(state) === mode;
        return isOpen && selBusy(state).active === 0;
      },
      [patientId, changeMode] as const,
    );
    if (changeMode === "session" || changeMode === "split") await this.inEditor();
  }

  /** Keys go to the record editor. */
  async inEditor(): Promise<void> {
    await this.press().inEditor();
  }

  /** One line for each section of the edited record: its code, and the texts of its displayed fields. */
  lines(): Promise<string[]> {
    return this.page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>(".session .dekurz section")].map((section) => {
        const fields = [...section.querySelectorAll<HTMLElement>("div[data-name]")];
        const texts = fields.map((field) => (field.getClientRects().length ? field.textContent?.trim() : ""));
        return `${section.dataset["type"]}: ${texts.filter(Boolean).join(", ")}`.trim();
      }),
    );
  }

  /** The field that holds the caret, and the text before it: "t:Dnes". */
  caret(): Promise<string> {
    return this.page.evaluate(() => {
      const selection = getSelection();
      const node = selection?.anchorNode;
      const element = node instanceof Element ? node : node?.parentElement;
      const field = element?.closest<HTMLElement>(".session [data-name]");
      if (!field || !selection?.anchorNode) return "";
      const range = document.createRange();
      range.setStart(field, 0);
      range.setEnd(selection.anchorNode, selection.anchorOffset);
      return `${field.dataset["name"]}:${range}`;
    });
  }

  /** All that was typed has reached its form, and from there the server. */
  async saved(): Promise<void> {
    await this.press().pause(900);
    await this.page.waitForFunction(
      () => {
        const { Store, selReduxStoreChanges, sagaStoreForceProcessing, sessionDataModel, ...ui } = window.ui;
        // The editor is read when nothing has moved in it for a while.
        ui["pushEditorsToModel"]();
        const isSaved = () =>
          selReduxStoreChanges(Store.instance.getState()).size === 0 && !sessionDataModel.hasUnsavedEdits;
        if (!isSaved()) Store.instance.dispatch(sagaStoreForceProcessing());
        return isSaved();
      },
      undefined,
      { polling: 300 },
    );
  }
}

export interface Practice {
  server: ServerProcess;
  /** Between the windows and the server. */
  line: Line;
  browser: Browser;
  /** Where the windows have their page from. */
  url: string;
  patients: (Patient & { id: string })[];
  /** `prepare` gets the empty page; `url` may lead to the practice's own by a worse road. */
  openWindow(
    username?: string,
    prepare?: (page: Page) => Promise<unknown>,
    url?: string,
  ): Promise<PracticeWindow>;
  /** A call of the REST API as "doktor". */
  // biome-ignore lint/suspicious/noExplicitAny: tests look at whatever came
  call(method: string, path: string, body?: unknown): Promise<any>;
  records(patientId: string): Promise<(Hr & { id: string })[]>;
  /** Leaves the visit that is open, and deletes what "doktor" has begun with these patients: the next one is new. */
  endVisits(window: PracticeWindow, ...patients: { id: string }[]): Promise<void>;
  close(): Promise<void>;
}

/**
 * Children, adults, strangers, each from the eldest on. By number, as the server has them, whoever was born in 2000 comes
 * before the others, and another patient would be the third one on each day.
 */
function inOrder(patients: Practice["patients"]): Practice["patients"] {
  const today = new Date();
  const born = isoDay(new Date(today.getFullYear() - 18, today.getMonth(), today.getDate()));
  const group = ({ code = "", birthDate = "" }: Patient) =>
    /^\D/.test(code) ? 2 : Number(birthDate <= born);
  const place = (one: Patient) => `${group(one)} ${one.birthDate} ${one.firstName}`;
  return patients.sort((a, b) => (place(a) < place(b) ? -1 : 1));
}

export async function openPractice({
  browserArgs,
  ...options
}: ServerProcessOptions & { browserArgs?: readonly string[] } = {}): Promise<Practice> {
  const [server, browser] = await Promise.all([startServerProcess(options), openBrowser(browserArgs)]);
  const line = await openLine(server.url);
  const sources = await serveSources(line.url);
  const { id: token } = await server.login("doktor");
  const call: Practice["call"] = async (method, path, body) => {
    const answer = await fetch(`${server.url}/api${path}`, {
      method,
      headers: { authorization: token, "content-type": "application/json" },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
    const text = await answer.text();
    if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${text}`);
    return text ? JSON.parse(text) : undefined;
  };
  const records: Practice["records"] = (patientId) => call("GET", `/patients/${patientId}/hrs`);
  return {
    server,
    line,
    browser,
    url: sources.url,
    call,
    patients: inOrder(await call("GET", "/patients")),
    records,
    async endVisits(window, ...patients) {
      await window.press("F7");
      await window.page.locator(".page-stack").waitFor();
      await window.saved();
      for (const { id } of patients)
        for (const record of (await records(id)).filter(({ state, u }) => state === 0 && u === "doktor"))
          await call("DELETE", `/hrs/${record.id}`);
    },
    async openWindow(username = "doktor", prepare, url = sources.url) {
      const page = await (await openContext(browser)).newPage();
      await prepare?.(page);
      const window = new PracticeWindow(page);
      await page.goto(url, { timeout: 240_000 });
      await logIn(page, username);
      await window.shown();
      return window;
    },
    async close() {
      await browser.close();
      await sources.close();
      line.close();
      await server.remove();
    },
  };
}
