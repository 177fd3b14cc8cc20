import { sequenceLegend } from "../../../shared/clever-sequence.ts";
import { escapeHtml, textToValue } from "../../../shared/html-text.ts";
import type { DomElement } from "../dom.ts";
import { fireEditorEvent } from "../editor-interface.ts";
import type { Title } from "../title.ts";
import { OPEN_ON_HOTKEY } from "./constants.ts";
import { Field, type FormattedValue } from "./field.ts";

export const SEQUENCE_HELP = "Stlačte <kbd>Ctrl</kbd> + <kbd>medzera</kbd> pre vygenerovanie čísla";

/** What the numbers of a pattern look like and mean, as markup; nothing for an empty pattern. */
export function patternHelp(pattern: string | null | undefined): string | undefined {
  if (!pattern) return undefined;
  const { sample, explanations } = sequenceLegend(pattern);
  return `"${sample}" čo predstavuje: ${explanations}`;
}

export interface SequenceOptions {
  name?: string;
  defaultPattern?: string;
  /** Numbering goes on from a number that the user typed. */
  patchable?: boolean;
}

/** The next number of one numbering sequence. */
export class FieldSequence extends Field {
  static override _our = "FieldSequence";
  override _isDocumentNumber = true;
  _prefix = "";
  _pattern = "";
  _patternHelp: string | undefined;
  /** Set while the field writes a number that it asked for: that is no change by the user. */
  _commingFromCustomEditor = false;

  constructor(
    name: string,
    title: string | Title<Field> = "",
    help = SEQUENCE_HELP,
    options: SequenceOptions,
  ) {
    super(name, title, help);
    this.setAutoOpen(OPEN_ON_HOTKEY)
      .setSequenceName(options.name ?? "")
      .setDefaultPattern(options.defaultPattern ?? "");
    if (options.patchable && options.name) this.onSetValue((value) => this.#reportChange(value));
  }

  setSequenceName(name: string): this {
    this._prefix = name;
    return this;
  }

  setDefaultPattern(pattern: string): this {
    this._pattern = pattern;
    this._patternHelp = patternHelp(pattern);
    return this;
  }

  override get help(): string {
    return this._patternHelp ?? "";
  }

  override set help(text: string) {
    super.help = text;
  }

  /** A number may be on paper already: no key replaces it. */
  override _openCustomEditor(): void {
    const number = this.node?.textContent?.trim();
    if (number) {
      const text = `Číslo ${escapeHtml(number)} je už pridelené. Ak chcete nové, najprv ho vymažte.`;
      this.editor?.uiMessage({ id: "number-taken", text, severity: 5, autoremove: 12_000 });
      return;
    }
    requestNumber(this, this._prefix, this._pattern);
  }

  #reportChange(value: FormattedValue): void {
    if (this._commingFromCustomEditor || !this.editor || !value.value) return;
    fireEditorEvent(this.editor, "dispatch-sequence-change", { field: this, value });
  }
}

/** Elements whose number is on its way: asked for twice, one would be missing in the sequence. */
const awaited = new WeakSet<DomElement>();

/** Asks the practice for the next number of a sequence. Without an answer the old number stays. */
export function requestNumber(
  field: Field & { _commingFromCustomEditor: boolean },
  name: string,
  pattern: string,
  time?: unknown,
): void {
  const element = field.node;
  if (!element || awaited.has(element)) return;
  awaited.add(element);
  const place = field.editor?.placeOf(element);
  const definition = `"${name}"${pattern}`;
  const request: Promise<string[] | null | undefined> = Promise.resolve(
    time === undefined
      ? field.getAppData("postSequence")(definition)
      : field.getAppData("postSequence")(definition, time),
  );
  request
    .then((numbers) => {
      const node = place?.find();
      const number = numbers?.[0];
      if (!node || !number) return;
      field.node = node;
      field._commingFromCustomEditor = true;
      try {
        field.setValue(textToValue(number));
      } finally {
        field._commingFromCustomEditor = false;
      }
    })
    .catch((error) => console.error("No number of the sequence", error))
    .finally(() => awaited.delete(element));
}
