import { splitLocations } from "../../../shared/file-location.ts";
import { parseValue } from "../data/read.ts";
import { type FieldPlace, fireEditorEvent } from "../editor-interface.ts";
import type { Title } from "../title.ts";
import { OPEN_ON_HOTKEY } from "./constants.ts";
import { Field, type FieldInput, type FormattedValue } from "./field.ts";

const DELETED = "data-ignore-deleted";

/** A file as the gallery keeps it. Only `path` is always there. */
export interface FileEntry {
  /** A kind, "://" and a name. */
  path: string;
  thumb?: string | null;
  /** As on the user's computer. */
  name?: string;
  type?: string;
  size?: number;
}

/** One object for each opening of a gallery: by it the file panel knows to which one a late upload belongs. */
export interface GalleryConfig {
  readonly: boolean;
  /** Where uploads go, and whether pictures get a small one beside them. */
  saver: { fn: string; prefix?: string; thumb?: boolean } | null;
  /** The check that every file has to pass. */
  validator: { fn: string; [setting: string]: unknown } | null;
  count: number;
}

export interface Gallery {
  config: GalleryConfig;
  files?: FileEntry[];
  /** Locations of files that the doctor removed; they are deleted with the next save. */
  deleted?: string[];
}

/** What the file panel gets. */
export interface ToolboxConfig {
  context: "editor-multi";
  files: Gallery;
}

/** A small gallery; its files are the properties `f0`, `f1`, ... */
export class FieldFiles extends Field {
  static override _our = "FieldFiles";
  _defaultText = "galéria súborov";
  _filesCount = 1;
  /** Both are handed to the file panel as they are. */
  _validator: GalleryConfig["validator"] = null;
  _saver: GalleryConfig["saver"] = null;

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
    const files: FileEntry[] = [];
    for (const [key, file] of Object.entries(props)) {
      if (/^f\d+$/.test(key)) files[Number(key.slice(1))] = file as FileEntry;
    }
    const deleted = node.getAttribute(DELETED);
    this.toolboxConfig = {
      context: "editor-multi",
      files: {
        config,
        ...(files.length && { files }),
        ...(files.length && deleted && { deleted: splitLocations(deleted) }),
      },
    };
    this.#askedFrom = editor.placeOf(node);
    fireEditorEvent(editor, "open-field-file-editor", this);
  }

  /** Every change that the doctor makes in the file panel. */
  setFiles({ files, deleted }: Pick<Gallery, "files" | "deleted">): void {
    const node = this.#askedFrom?.find();
    if (!node) return;
    this.node = node;
    if (files) this.setValue({ props: Object.fromEntries(files.map((file, at) => [`f${at}`, file])) });
    if (deleted) node.setAttribute(DELETED, deleted.join(","));
  }

  override handleDoubleClick(event: Event): void {
    event.preventDefault();
    this._openCustomEditor();
  }

  /** Files that may not be changed can be looked at. */
  override handleHotkey(key: string, action: string | undefined, event: Event): boolean {
    if (key !== this.editor?.getKbd()["fieldEditor"]) return super.handleHotkey(key, action, event);
    event.preventDefault();
    this._openCustomEditor();
    return true;
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value === "object" && value !== null) return { ...value, value: this._defaultText };
    return { value: String(value ?? "") };
  }
}
