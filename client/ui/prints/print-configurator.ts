import type { DekurzJSON } from "../../../shared/types/record.ts";
import {
  type SectionsAction,
  SectionsEditor,
  type SectionsOptions,
  type SectionsResult,
} from "../commands/sections-editor.ts";
import type { PrinterProfileData } from "../configs/printer-profiles.ts";
import { givenUp } from "../libs/key-line.ts";

/** The settings form of a print, as its definition declares it. */
export interface ConfiguratorForm extends SectionsOptions {
  /** Settings that are asked for anew each time. */
  dontSave?: boolean;
  /** Last word over the merged values, before the form opens. */
  modifyValue?: (value: DekurzJSON) => DekurzJSON | Promise<DekurzJSON>;
}

interface Stored {
  _id: string;
  _rev?: string;
  configJson1?: DekurzJSON | null;
  printerProfile1?: PrinterProfileData | null;
  /** Form of older versions. */
  value?: DekurzJSON;
}

let settings: Promise<PouchDB.Database<Stored>> | undefined;
/** The local database of this workstation's settings, loaded when something is printed. */
const openSettings = (): Promise<PouchDB.Database<Stored>> => {
  settings ??= import("pouchdb-browser").then(({ default: PouchDb }) => new PouchDb<Stored>("settings"));
  // The next print tries again.
  settings.catch(() => {
    settings = undefined;
  });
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
export function takeOffsets(value: DekurzJSON, printId: string): PrinterProfileData | null {
  const fields = value["print"]?.[0]?.value ?? {};
  const [x, y] = ["offsetLeft", "offsetTop"].map((name) => Number(fields[name]?.value) || 0);
  if (!x && !y) return null;
  delete fields["offsetLeft"];
  delete fields["offsetTop"];
  return { printId, profileId: null, x, y };
}

/** What a user set for one print on this workstation. */
export class PrintConfigurator {
  readonly docId: string;
  configJson: DekurzJSON | null = null;
  printerProfile: PrinterProfileData | null = null;
  /** What was confirmed last could not be written: it counts in this window all the same. */
  private isUnsaved = false;
  private readonly editorDef: () => ConfiguratorForm;

  constructor(editorDef: () => ConfiguratorForm, storageKey: string) {
    this.editorDef = editorDef;
    this.docId = storageKey;
  }

  /** The form offers the actions besides its own; the chosen one's name is true in the result. */
  async open(
    actions: readonly SectionsAction[] = [],
    { enablePrinterProfile = false } = {},
  ): Promise<SectionsResult> {
    const { dontSave, modifyValue, ...form } = this.editorDef();
    const isLoaded = this.loadValue().then(() => true);
    if (!(await Promise.race([isLoaded, givenUp().then(() => false)]))) return { wasCancelled: true };
    let value = dontSave ? (form.value ?? {}) : mergeValues(form.value ?? {}, this.configJson);
    if (modifyValue) value = await modifyValue(value);
    const data = this.printerProfile ?? { profileId: "", x: null, y: null };
    const result = await SectionsEditor.open({
      ...form,
      value,
      actions,
      target: "configurator",
      ...(enablePrinterProfile ? { _refModel: { printerProfile: { printId: this.docId, data } } } : {}),
    });
    if (!result.wasCancelled && result.output) {
      await this.storeValue(result.output, result.opts?.printerProfile ?? null);
    }
    SectionsEditor.leave();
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
    if (this.isUnsaved) return;
    const stored = await openSettings()
      .then((database) => database.get(this.docId))
      .catch(() => undefined);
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
      // Another window may have saved its own since this form opened. Refused, this print would go by those.
      const stored = await database.get(this.docId).catch(() => undefined);
      await database.put({
        _id: this.docId,
        ...(stored ? { _rev: stored._rev } : {}),
        configJson1: this.configJson,
        printerProfile1: printerProfile,
      });
      this.isUnsaved = false;
    } catch (error) {
      this.isUnsaved = true;
      console.debug(error);
    }
  }
}
