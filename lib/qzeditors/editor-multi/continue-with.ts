/** What follows when the doctor moves on from the last field of the record. */
import { cleanHtml } from "../../../shared/clean-html.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { elementsIn, parseHtml } from "../dom.ts";
import type { EditorTemplate } from "../editor-interface.ts";
import { ContinueWithSectionBuilder, type Section, writtenAnew } from "../sections/index.ts";
import type { EditorMultiCtl } from "./editor-multi.ts";
import { isWrittenAlready } from "./inserted-html.ts";
import { newHtmlOf } from "./templates.ts";

/** One section of the template that is being walked through. */
interface WalkStep {
  type: string;
  html: string;
}

const REPEAT_STATUS = "continueWithSection";
const WALK_STATUS = "continueWithVzor";

/** At most one of the two modes runs: a section that repeats itself, or a template section by section. */
export class ContinueWith {
  readonly #editor: EditorMultiCtl;
  _continueWithSection: ContinueWithSectionBuilder | false = false;
  _continueWithVzor: WalkStep[] | false = false;
  /** The step that comes next. */
  _continueWithVzorIndex = 0;

  constructor(editor: EditorMultiCtl) {
    this.#editor = editor;
  }

  #showStatus(status: {
    id: string;
    icon?: string;
    text?: string;
    action?: () => void;
    remove?: true;
  }): void {
    this.#editor.host.request("show-statusbar-status", { status });
  }

  toggleContinueWithSectionMode(): void {
    if (this._continueWithVzor) {
      this.setContinueWithVzor(false);
      return;
    }
    const kind = this.#editor.kinds.of(this.#editor.getCurrentSection());
    if (this._continueWithSection) {
      this._continueWithSection._section.repeats = 0;
      this._continueWithSection = false;
    } else if (kind) {
      // The section in which the mode begins is followed even when it was left empty.
      this._continueWithSection = new ContinueWithSectionBuilder(kind)
        .code(kind.code)
        .forceSectionHasChanges();
    }
    if (!this._continueWithSection || !kind) {
      this.#showStatus({ id: REPEAT_STATUS, remove: true });
      return;
    }
    this.#showStatus({
      id: REPEAT_STATUS,
      icon: "repeat",
      text: `Opakovanie sekcie: <b>${escapeHtml(kind.code.toUpperCase())}</b><br />Klikni pre ukončenie`,
      action: () => this.toggleContinueWithSectionMode(),
    });
  }

  /** The code that follows the section being left; false for none. Asking has its effects, see the rules. */
  getContinueWithSection(kind: Section | undefined): string | false {
    if (!this._continueWithSection) return kind?._continueWithSection?.getCode() ?? false;
    const code = this._continueWithSection.getCode();
    if (!code) this.toggleContinueWithSectionMode();
    return code;
  }

  setContinueWithVzor(template: EditorTemplate | false): void {
    if (this._continueWithVzor) this.#endWalk();
    if (!template) return;
    if (this._continueWithSection) this.toggleContinueWithSectionMode();
    const stored = newHtmlOf(template, this.#editor);
    const html = cleanHtml(writtenAnew(stored, this.#editor.kinds.all(), "template"));
    this._continueWithVzor = elementsIn(parseHtml(html), "section").map((section) => ({
      type: section.getAttribute("data-type") ?? "",
      html: section.outerHTML,
    }));
    if (!this.continueWithVzorNext()) return;
    this.#showStatus({
      id: WALK_STATUS,
      icon: "toc",
      text: `Použitý vzor: <b>${escapeHtml(template.title)}</b><br />Klikni pre ukončenie`,
      action: () => this.setContinueWithVzor(false),
    });
  }

  /** The editor goes: the status bar must not tell of what nobody carries out any more. */
  end(): void {
    if (this._continueWithVzor || this._continueWithSection) this.toggleContinueWithSectionMode();
  }

  #endWalk(): void {
    this._continueWithVzor = false;
    this._continueWithVzorIndex = 0;
    this.#editor._hideEditorInfo();
    this.#showStatus({ id: WALK_STATUS, remove: true });
  }

  /** Inserts the template's next section; false when the walk has ended. */
  continueWithVzorNext(): boolean {
    if (!this._continueWithVzor) return false;
    const steps = this._continueWithVzor;
    const isNext = ({ type }: WalkStep, at: number) =>
      at >= this._continueWithVzorIndex && !isWrittenAlready(this.#editor, type);
    this._continueWithVzorIndex = steps.findIndex(isNext);
    const step = steps[this._continueWithVzorIndex];
    if (!step) {
      this.#endWalk();
      return false;
    }
    this.#editor.insertTemplateHtml(step.html);
    this.#showWalk(steps);
    this._continueWithVzorIndex++;
    return true;
  }

  /** All steps, with the one just inserted as the present one. */
  #showWalk(steps: WalkStep[]): void {
    const { kinds, pickers } = this.#editor;
    const rows = steps.map(({ type }, index) => {
      const kind = kinds.byCode.get(type);
      const place = Math.sign(index - this._continueWithVzorIndex);
      const cssClass = place < 0 ? "prev" : place > 0 ? "next" : "current";
      return kind?.shortcut ? `<li class="${cssClass}">${pickers.textOf(kind)}</li>` : "";
    });
    this.#editor._showEditorInfo(`<ul>${rows.join("")}</ul>`);
  }
}
