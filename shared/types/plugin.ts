/** How a plugin's job ended. */
export interface PluginResult<Data = unknown> {
  /** The insurer, the national system or the plugin itself refused. */
  error: boolean;
  /** False when the plugin handed nothing over. */
  data: Data | false;
}

/** What a caller who waits for the plugins gets from each: how the job ended, or why it gave nothing in time. */
export type PluginAnswer<Data = unknown> = PluginResult<Data> | { error: unknown; data?: undefined };

/** What the prescription plugins tell about each section of a closed record. */
export interface PredpisResult {
  sectionId: string;
  sectionCode: string;
  result: { status: number; barcode?: string | null; note_zp?: string | null };
}
