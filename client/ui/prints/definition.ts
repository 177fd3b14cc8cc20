/** What an entry of the print list is made of, and what the search line gets of it. */
import type { PrintData, PrintJob } from "../../../shared/types/print.ts";
import type { PrintKeys } from "../commands/current-data-for-print.ts";
import type { PrinterProfileData } from "../configs/printer-profiles.ts";
import type { SearchItem } from "../reducers/search.ts";
import type { ConfiguratorForm, PrintConfigurator } from "./print-configurator.ts";

type MaybePromise<T> = T | Promise<T>;

/** What the print's job begins with; the report page finds all of it, and may ask for more than is named here. */
export interface PrintPayload {
  /** Name of the report page. */
  src?: string;
  maximize?: boolean;
  /** The job gets all records of the patient, and his summary. */
  _includeHistory?: boolean;
  /** The job's records come rendered, too. */
  _dataToHtml?: boolean;
  /** The paper names the record's doctor, whoever prints it; else the one for whom the user works now. */
  _namesOwner?: boolean;
  /**
   * What else the page needs. False: everything is done, no window opens. A failure is shown to the user, and its text
   * is for him. The step may change `data`, which is its own, but not the records in it: those are the store's.
   */
  mergeDataOnExecFn?(
    item: PrintSearchItem,
    data: NonNullable<PrintJob["data"]>,
  ): MaybePromise<object | false>;
  [name: string]: unknown;
}

export interface PrintDefinition {
  id?: string;
  /** Also names its settings and its printer profiles: no two prints have the same. */
  title: string;
  code?: string;
  /** A text says why it can't be printed now; true: not here, or not by this user, so it is never listed. */
  isDisabled?(data: PrintData): string | boolean;
  /** Prints at once; else the user looks first. */
  autoPrint?: boolean;
  /** A printer and its offsets can be set for it. */
  enableProfile?: boolean;
  /** Its options. They are stored under its title, or under the key given here. */
  setup?: { editorDef(title: string): ConfiguratorForm; storageKey: true | string };
  /** The options are asked for before the first print; "always": before each, as it changes what is stored. */
  forceSetup?: boolean | "always";
  enableExport?: boolean;
  /** A viewer has no print commands. */
  role?: PrintJob["role"];
  payloadSlim?: PrintPayload;
  /** Its data step does the whole work, so that it needs no report page. */
  hasNoPage?: boolean;
  /** In place of a report window. */
  executeReport?(item: PrintSearchItem, openSettings?: () => void): void;
}

/** An entry as a search found it. Only one that can be printed has functions. */
export interface PrintSearchItem extends SearchItem {
  classId: "print";
  displayName: string;
  payloadSlim: PrintPayload & NonNullable<SearchItem["payloadSlim"]>;
  actionFn?: (item: PrintSearchItem, openSettings?: () => void) => void;
  exportFn?: (item: PrintSearchItem, openSettings?: () => void) => void;
  autoPrint?: boolean | undefined;
  enablePrinterProfile?: boolean | undefined;
  role?: PrintJob["role"];
  /** Whose papers are meant: those of the moment in which it was found. */
  _data?: PrintData;
  /** Where the store has them. */
  _keys?: PrintKeys;
  forceSetup?: PrintDefinition["forceSetup"];
  _getConfigurator?: () => PrintConfigurator;
  /** Opens the settings, whose form offers these actions, too. */
  setupFn?: (
    item: PrintSearchItem,
    actions: Parameters<PrintConfigurator["open"]>[0],
  ) => ReturnType<PrintConfigurator["open"]>;
  /** Chosen for this print. */
  _printerProfile?: PrinterProfileData | null;
}
