/** The record editor in a real page, written into with real keys. */
import type { Browser, Page } from "playwright-core";
import type * as EditorHost from "../client/ui/dev/editor-host.ts";
import type { DekurzJSON } from "../shared/types/record.ts";
import { bundleForPage, openBrowser, openContext } from "./browser.ts";
import { Keyboard } from "./keyboard.ts";

const root = `${import.meta.dirname}/..`;

declare const host: typeof EditorHost;
declare global {
  interface Window {
    /** The editor under test, with what reached its host. */
    shown: EditorHost.HostPage;
  }
}

class Keys extends Keyboard {
  /** The host answers the search that is open. */
  choose(text: string): this {
    return this.step(() => this.page.evaluate((wanted) => window.shown.answer(wanted), text)).pause();
  }
}

export class EditorDriver {
  readonly page: Page;

  constructor(page: Page) {
    this.page = page;
  }

  /** Begins anew with another record, in an editor of its own. */
  async start(html = "", options: object = {}): Promise<this> {
    await this.page.evaluate(
      ([record, given]) => {
        window.shown?.editor.destroy();
        document.body.replaceChildren();
        window.shown = host.openEditor(document.body, given as EditorHost.HostPage["editor"]["options"]);
        if (record) window.shown.editor.setValue(record as string, true, "record 1");
        window.shown.editor.focus();
        // Chromium moves no caret in what it has not drawn yet.
        return new Promise<void>((drawn) => requestAnimationFrame(() => setTimeout(drawn)));
      },
      [html, options],
    );
    return this;
  }

  type(text: string): Keys {
    return new Keys(this.page).type(text);
  }

  press(...keys: string[]): Keys {
    return new Keys(this.page).press(...keys);
  }

  choose(text: string): Keys {
    return new Keys(this.page).choose(text);
  }

  content(): Promise<DekurzJSON> {
    return this.page.evaluate(() => window.shown.editor.toJSON());
  }

  /** One line for each section: its code, and the texts of its displayed fields. */
  lines(): Promise<string[]> {
    return this.page.evaluate(() =>
      [...window.shown.editor.elEdit.querySelectorAll("section")].map((section) => {
        const fields = [...section.querySelectorAll<HTMLElement>("div[data-name]")];
        const texts = fields.map((field) => {
          if (!field.getClientRects().length) return "";
          const copy = field.cloneNode(true) as HTMLElement;
          for (const lineBreak of copy.querySelectorAll("br")) lineBreak.replaceWith("|");
          return copy.textContent?.replace(/\|$/, "").trim();
        });
        return `${section.dataset["type"]}: ${texts.filter(Boolean).join(", ")}`.trim();
      }),
    );
  }

  /** Section and field that hold the caret, and the text before it: "vd.text:pre". */
  async caret(): Promise<string> {
    return (await this.place()).replace(/\|.*/s, "");
  }

  /** The same with the text behind the caret: "vd.text:pre|sure". A selected text stands behind it. */
  place(): Promise<string> {
    return this.page.evaluate(() => {
      const { editor } = window.shown;
      const field = editor.getContext();
      if (!field) return "";
      const section = editor.getCurrentSection()?.dataset["type"];
      const text = field.textContent ?? "";
      const { before } = editor.getTextAroundCaret(field);
      const at = before.length - (getSelection()?.toString().length ?? 0);
      return `${section}.${field.dataset["name"] ?? field.tagName}:${text.slice(0, at)}|${text.slice(at)}`;
    });
  }

  events(): Promise<string[]> {
    return this.page.evaluate(() => window.shown.events.splice(0).map(({ name }) => name));
  }
}

export interface EditorSite {
  browser: Browser;
  /** A fresh page with an editor; the record it holds, and its options. */
  open(html?: string, options?: object): Promise<EditorDriver>;
  close(): Promise<void>;
}

export async function editorSite(): Promise<EditorSite> {
  const [bundle, browser] = await Promise.all([
    bundleForPage(`${root}/client/ui/dev/editor-host.ts`, "host"),
    openBrowser(),
  ]);
  const context = await openContext(browser);
  // An address of its own gives the page a storage and the clipboard.
  const address = "http://localhost/";
  await context.grantPermissions(["clipboard-read", "clipboard-write"], { origin: address });
  await context.route(address, (route) =>
    route.fulfill({ contentType: "text/html", body: "<!doctype html><meta charset=utf-8><body></body>" }),
  );
  return {
    browser,
    async open(html = "", options = {}) {
      const page = await context.newPage();
      await page.goto(address);
      await page.addStyleTag({ path: `${root}/lib/qzeditors/styles/editor.css` });
      await page.addStyleTag({ path: `${root}/lib/qzeditors/styles/dropdown.css` });
      await page.addScriptTag({ content: bundle });
      return new EditorDriver(page).start(html, options);
    },
    close: () => browser.close(),
  };
}
