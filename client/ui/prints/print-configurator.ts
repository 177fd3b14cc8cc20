import type { DekurzJSON } from "../../../shared/types/record.ts";
import { router } from "../commands/router.ts";
import type { PrinterProfileData } from "../configs/printer-profiles.ts";

/** The settings form of a print, as its definition declares it. */
export interface ConfiguratorForm {
  value?: DekurzJSON;
  /** Settings that are asked for anew each time. */
  dontSave?: boolean;
  /** Last word over the merged values, before the form opens. */
  modifyValue?: (value: DekurzJSON) => DekurzJSON;
  actions?: unknown;
  target?: string;
  _refModel?: { printerProfile: { printId: string; data: PrinterProfileData & { preview?: boolean } } };
  [key: string]: unknown;
}

export interface ConfiguratorResult {
  wasCancelled?: boolean;
  /** The user went to another page instead of closing the form. */
  navigatedAway?: boolean;
  output?: DekurzJSON;
  opts?: { printerProfile?: PrinterProfileData };
}

interface Stored {
  _id: string;
  _rev?: string;
  configJson1?: DekurzJSON | null;
  printerProfile1?: PrinterProfileData | null;
  /** Form of older versions. */
  value?: DekurzJSON;
}

let openEditor: ((form: ConfiguratorForm) => Promise<ConfiguratorResult>) | undefined;
/** The sections editor brings the page that shows the forms. */
export const provideSectionsEditor = (open: typeof openEditor): void => {
  openEditor = open;
};

let settings: Promise<PouchDB.Database<Stored>> | undefined;
/** The local database of this workstation's settings, loaded when something is printed. */
const openSettings = (): Promise<PouchDB.Database<Stored>> => {
  settings ??= import("pouchdb-browser").then(({ default: PouchDb }) => new PouchDb<Stored>("settings"));
  return settings;
};

/** Saved values over the form's defaults, field by field: forms gain fields, and lose others. */
export function mergeValues(defaults: DekurzJSON, saved: DekurzJSON | null): DekurzJSON {
  const merged: DekurzJSON = { ...defaults };
  for (const [code, sections] of Object.entries(defaults)) {
    const stored = saved?.[code];
    if (code === "_" || !stored || !Array.isArray(sections)) continue;
    merged[code] = sections.map((section, index) => ({
      ...section,
      value: { ...section.value, ...stored[index]?.value },
    }));
  }
  return merged;
}

/** Old offsets stood in the form itself; now they are a printer profile. */
function takeOffsets(value: DekurzJSON, printId: string): PrinterProfileData | null {
  const fields = value["print"]?.[0]?.value;
  const take = (name: string): number => {
    const offset = Number(fields?.[name]?.value);
    if (fields) delete fields[name];
    return Number.isFinite(offset) ? offset : 0;
  };
  const [x, y] = [take("offsetLeft"), take("offsetTop")];
  return x || y ? { printId, profileId: null, x, y } : null;
}

/** What a user set for one print on this workstation. */
export class PrintConfigurator {
  readonly docId: string;
  configJson: DekurzJSON | null = null;
  printerProfile: PrinterProfileData | null = null;
  private readonly editorDef: () => ConfiguratorForm;
  private revision: string | undefined;

  constructor(editorDef: () => ConfiguratorForm, storageKey: string) {
    this.editorDef = editorDef;
    this.docId = storageKey;
  }

  async open(actions: unknown, { enablePrinterProfile = false } = {}): Promise<ConfiguratorResult> {
    if (!openEditor) throw new Error("PrintConfigurator: no sections editor was provided");
    const form = this.editorDef();
    await this.loadValue();
    let value = form.dontSave ? (form.value ?? {}) : mergeValues(form.value ?? {}, this.configJson);
    if (form.modifyValue) value = form.modifyValue(value);
    const empty = { profileId: "", printerName: this.docId, x: null, y: null, preview: false };
    const data = this.printerProfile ?? empty;
    const result = await openEditor({
      ...form,
      value,
      actions,
      target: "configurator",
      ...(enablePrinterProfile ? { _refModel: { printerProfile: { printId: this.docId, data } } } : {}),
    });
    if (!result.wasCancelled && result.output) {
      await this.storeValue(result.output, result.opts?.printerProfile ?? null);
    }
    if (!result.navigatedAway) router.back();
    return result;
  }

  async getConfigJson(): Promise<{ value: DekurzJSON | null }> {
    await this.loadValue();
    return { value: this.configJson };
  }

  /** The settings with their printer profile; nothing when none were saved. */
  async getConfigData(): Promise<object | null> {
    await this.loadValue();
    return this.configJson && { ...this.configJson, opts: { printerProfile: this.printerProfile } };
  }

  async loadValue(): Promise<void> {
    const database = await openSettings();
    const stored = await database.get(this.docId).catch(() => undefined);
    this.revision = stored?._rev;
    if (stored?.value) {
      const profile = takeOffsets(stored.value, this.docId);
      await this.storeValue(stored.value, profile);
      return;
    }
    this.configJson = stored?.configJson1 ?? null;
    this.printerProfile = stored?.printerProfile1 ?? null;
  }

  async storeValue(configJson: DekurzJSON | null, printerProfile: PrinterProfileData | null): Promise<void> {
    this.configJson = configJson && (JSON.parse(JSON.stringify(configJson)) as DekurzJSON);
    this.printerProfile = printerProfile;
    try {
      const database = await openSettings();
      const { rev } = await database.put({
        _id: this.docId,
        ...(this.revision ? { _rev: this.revision } : {}),
        configJson1: this.configJson,
        printerProfile1: printerProfile,
      });
      this.revision = rev;
    } catch (error) {
      console.debug(error);
    }
  }
}
