/** One file of the update channel; type and version stand in the names of installers. */
export interface UpdateEntry {
  /** The kind of installer, such as "nsis". */
  type?: string;
  ver?: string;
  /** Of the whole file, in hexadecimal. Nobody runs a file that has another one. */
  sha256: string;
}

/** What the update channel offers: by program and system ("ui-win"), then by file name. */
export type UpdateManifest = { [target: string]: { [fileName: string]: UpdateEntry } };
