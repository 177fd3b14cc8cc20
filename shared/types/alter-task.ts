/** Changes one stored record, or with "bulk/" before the action every record of the same patient. */
export interface AlterTask {
  hrId: string;
  /** One of `hrAlterOperations`. */
  action: string;
  payload?: { [name: string]: unknown } | null;
  sectionId?: string | number;
}
