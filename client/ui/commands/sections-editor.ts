/**
 * Small forms made of record sections, each shown as a page of its own: an appointment, the options of a print, a code
 * that a message asks for. Whoever opens one waits for its result, does what follows from it, and then leaves:
 *
 *     const { wasCancelled, output } = await SectionsEditor.open({ sections: [section], title: "..." });
 *     if (!wasCancelled && output) save(output);
 *     SectionsEditor.leave();
 */
import { shallowRef } from "vue";
import type { RenderTarget } from "../../../lib/qzeditors/data/index.ts";
import type { EditorServices } from "../../../lib/qzeditors/editor-multi/index.ts";
import type { Section } from "../../../lib/qzeditors/sections/index.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import type { PrinterProfileData } from "../configs/printer-profiles.ts";
import { type Goal, holdKeys } from "../libs/key-line.ts";
import { shownPage } from "./goals.ts";
import { openPage } from "./open-page.ts";
import { type RouteStep, routeHref, router } from "./router.ts";

export interface SectionsResult {
  wasCancelled: boolean;
  /** The user, or a newer form, has left the page already. */
  wasNavigatedAway?: boolean;
  /** What the form holds. Texts in it are markup: `htmlToText` reads a single-line answer. */
  output?: DekurzJSON;
  /** With the printer panel, what is set there. */
  opts?: { printerProfile?: PrinterProfileData };
  /** The name of a chosen action is true; an action that is a function adds what it likes. */
  [action: string]: unknown;
}

/** Ends the form itself, whenever it likes or never. */
export type SectionsActionFn = (
  resolve: (result?: Partial<SectionsResult>) => void,
  reject: (error: unknown) => void,
  output: DekurzJSON,
) => unknown;

/** An entry of the speed dial, between OK and Cancel. */
export interface SectionsAction {
  label: string;
  action: string | SectionsActionFn;
  icon?: string;
  class?: string;
  keyShortcut?: string;
  isAvailable?: () => boolean;
  /** Stands first. */
  isDefault?: boolean;
}

export interface SectionsOptions {
  /** New ones at each opening: definitions hold the editor that they serve. */
  sections?: Section[];
  /** Without it, the fields have their defaults. */
  value?: DekurzJSON;
  target?: RenderTarget;
  title?: string;
  /** Markup, shown at a help icon beside the title. */
  description?: string;
  cssClass?: string;
  injected?: EditorServices;
  disableInsertSection?: boolean;
  disableRemoveSection?: boolean;
  disableMoveSection?: boolean;
  hasOk?: boolean;
  labelOk?: string;
  hasCancel?: boolean;
  labelCancel?: string;
  actions?: readonly SectionsAction[];
  /**
   * Gives what has to be done to keep what stands in the form, or nothing when it may go: its user goes elsewhere in the
   * middle of it, or the browser asks whether he may.
   */
  keep?: (output: DekurzJSON) => (() => void) | undefined;
  /** Shows the printer panel under the form. */
  _refModel?: { printerProfile?: { printId: string; data: PrinterProfileData } };
}

let lastId = 0;

/** A form that somebody waits for. It ends once; what happens to it later changes nothing. */
export class SectionsForm {
  readonly id = ++lastId;
  readonly options: SectionsOptions;
  readonly result: Promise<SectionsResult>;
  /** Its caller leaves the page a moment later. The settings may stay, when there is no page before them. */
  hasEnded = false;
  /** What stands in it. Until it is shown, that is what it begins with. */
  read = (): DekurzJSON => this.options.value ?? {};
  private settle!: (result: SectionsResult | Promise<never>) => void;

  constructor(options: SectionsOptions) {
    this.options = options;
    this.result = new Promise((resolve) => {
      this.settle = resolve;
    });
  }

  private end(result: SectionsResult | Promise<never>): void {
    if (pendingForm.value === this) {
      pendingForm.value = undefined;
      this.hasEnded = true;
    }
    this.settle(result);
  }

  /** By the user, who goes on where he came from. */
  private endByUser(result: SectionsResult | Promise<never>): void {
    if (pendingForm.value === this) void holdKeys(pageBefore);
    this.end(result);
  }

  /** Confirmed, unless the result says otherwise. */
  readonly action = (result: Partial<SectionsResult> = {}): void =>
    this.endByUser({ wasCancelled: false, ...result });
  readonly fail = (error: unknown): void => this.endByUser(Promise.reject(error));
  cancelled(): void {
    this.endByUser({ wasCancelled: true, wasNavigatedAway: false });
  }
  /** What has to be done when its user goes elsewhere now. */
  toKeep(): (() => void) | undefined {
    return this.hasEnded ? undefined : this.options.keep?.(this.read());
  }
  navigatedAway(): void {
    this.toKeep()?.();
    this.end({ wasCancelled: true, wasNavigatedAway: true });
  }
}

/** So long the caller of a form may take to leave it. The settings may stay. */
const longestLeaving = 3000;

async function pageBefore(): Promise<Goal> {
  await new Promise<void>((resolve) => {
    const stop = router.onNavigated(() => {
      stop();
      resolve();
    });
    setTimeout(resolve, longestLeaving);
  });
  return shownPage();
}

/** The one that is shown, or about to be. */
export const pendingForm = shallowRef<SectionsForm>();

const isShown = (): boolean => router.current.value?.name === "editor";
/** Where the form has the focus, once it is there. */
const focusInForm = (): HTMLElement | null =>
  document.activeElement?.closest(".editor-page") ? (document.activeElement as HTMLElement) : null;

const whenShown: ((goal: Goal | undefined) => void)[] = [];
/** The next form that opens, for whoever has to do with its options only. */
export const shownForm = (): Promise<Goal | undefined> => new Promise((resolve) => whenShown.push(resolve));

export const SectionsEditor = {
  /** A newer form takes the place of one that is still open. */
  async open(options: SectionsOptions): Promise<SectionsResult> {
    const form = new SectionsForm(options);
    pendingForm.value?.navigatedAway();
    pendingForm.value = form;
    await holdKeys(async () => {
      // A failure has been told to the user. A later navigation may also have been faster.
      await openPage("editor", options.title ? { id: options.title } : {}).catch(() => {});
      if (!isShown()) form.navigatedAway();
      const hasFields = Boolean(options.sections?.length || options._refModel?.printerProfile);
      const isOpen = (): boolean => pendingForm.value === form;
      const goal = isOpen() ? { isOpen, place: hasFields ? focusInForm : () => document.body } : undefined;
      for (const resolve of whenShown.splice(0)) resolve(goal);
      return goal;
    });
    return form.result;
  },

  /** Back to the page before, unless the user has left this one or another form has opened. */
  leave(): void {
    if (isShown() && !pendingForm.value) router.back();
  },
};

/** The page is there for a form only. Where its address stands in the browser's history, the page before it follows. */
export const admitForm: RouteStep = ({ config, params, previous }) => {
  if (config.name !== "editor" || pendingForm.value) return true;
  if (previous && location.hash === routeHref("editor", params)) history.back();
  return false;
};
