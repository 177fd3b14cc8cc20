import { parseValue } from "../data/read.ts";
import { type FieldPlace, fireEditorEvent } from "../editor-interface.ts";
import type { Title } from "../title.ts";
import { OPEN_ON_HOTKEY } from "./constants.ts";
import { Field, type FieldInput, type FormattedValue } from "./field.ts";

const DELETED = "data-ignore-deleted";

/** What the file panel gets. */
export interface ToolboxConfig {
  context: "editor-multi";
  files: {
    config: { readonly: boolean; saver: unknown; validator: unknown; count: number };
    files?: unknown[];
    /** Locations of files that the doctor removed; they are deleted with the next save. */
    deleted?: string[];
  };
}

/** A small gallery; its files are the properties `f0`, `f1`, ... */
export class FieldFiles extends Field {
  static override _our = "FieldFiles";
  _defaultText = "galéria súborov";
  _filesCount = 1;
  /** Both are handed to the file panel as they are. */
  _validator: { fn: string; [setting: string]: unknown } | null = null;
  _saver: { fn: string; [setting: string]: unknown } | null = null;

  constructor(name: string, title: string | Title<Field> = "", help = "") {
    super(name, title, help);
    this.setDefault(this._defaultText).allowUserOverride(false).setAutoOpen(OPEN_ON_HOTKEY);
  }

  defaultText(text: string): this {
    this._defaultText = text;
    return this;
  }

  filesCount(count: number): this {
    this._filesCount = count;
    return this;
  }

  validator(validator: FieldFiles["_validator"]): this {
    this._validator = validator;
    return this;
  }

  saver(saver: FieldFiles["_saver"]): this {
    this._saver = saver;
    return this;
  }

  toolboxConfig: ToolboxConfig | undefined;
  /** The panel stays open while the doctor goes on; its files belong there. */
  #askedFrom: FieldPlace | undefined;

  override _openCustomEditor(): void {
    const { node, editor } = this;
    const section = node && editor?.getParentSection(node);
    if (!node || !editor || !section) return;
    const prefix = `${this.parent?.code}_${section.getAttribute("data-x-id")}_${this.name}`;
    const config = {
      readonly: node.classList.contains("readonly"),
      saver: this._saver ?? { fn: "hx", prefix },
      validator: this._validator,
      count: this._filesCount,
    };
    const props = parseValue(node.outerHTML)[this.name]?.props ?? {};
    const files: unknown[] = [];
    for (const [key, file] of Object.entries(props)) {
      if (/^f\d+$/.test(key)) files[Number(key.slice(1))] = file;
    }
    const deleted = node.getAttribute(DELETED);
    this.toolboxConfig = {
      context: "editor-multi",
      files: {
        config,
        ...(files.length && { files }),
        ...(files.length && deleted && { deleted: deleted.split(",") }),
      },
    };
    this.#askedFrom = editor.placeOf(node);
    fireEditorEvent(editor, "open-field-file-editor", this);
  }

  /** Every change that the doctor makes in the file panel. */
  setFiles({ files, deleted }: { files?: unknown[]; deleted?: string[] }): void {
    const node = this.#askedFrom?.find();
    if (!node) return;
    this.node = node;
    if (files) this.setValue({ props: Object.fromEntries(files.map((file, at) => [`f${at}`, file])) });
    if (deleted) node.setAttribute(DELETED, deleted.join(","));
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value === "object" && value !== null) return { ...value, value: this._defaultText };
    return { value: String(value ?? "") };
  }
}
