/** Tables as the grid viewer shows them: sheets of workbooks, and what messages bring along. */

export type GridValue = string | number | boolean | Date;

/** Has a value for each column; what is missing is an empty cell. As JSON a date is an ISO text. */
export type GridRow = { [column: string]: unknown };

export interface GridData {
  data: readonly GridRow[];
  /** The columns, from left to right. */
  schema: readonly { name: string }[];
}

/** How a sheet is shown, and what its rows lead to. */
export interface SheetDef {
  /** Heading above the grid. */
  label?: string;
  /** False hides the column of row numbers. */
  rowHeaderNumbers?: boolean;
  fields?: { [column: string]: SheetField };
  /** Tags: record templates that bear one of them are offered. */
  templates?: readonly string[];
  /** Under this key the workstation remembers the last template. */
  storeLastTemplate?: string;
  /** What a double click does. */
  defaultAction?: "openDemographics" | "createDekurz" | "openHistory";
  /** Makes sections of a new record out of a row. */
  rowToSectionsTransform?: "ecasenkaRequest";
  /** The sections that it makes. */
  sections?: readonly ("t" | "link")[];
}

export interface SheetField {
  hide?: boolean;
  label?: string;
  align?: "left" | "center" | "right";
  /** Place among the grid's columns, counted from 0. */
  order?: number;
  tooltip?: string;
}

/** A table that comes with a message; the first row's members are its columns. */
export interface InlineGrid {
  data?: GridData | readonly GridRow[];
  def?: SheetDef;
}

/** A sheet on offer. */
export interface SheetInfo {
  /** Its name in the workbook. */
  id: string;
  label: string;
  /** Rows with values, less the header. */
  rowCount: number;
  filepath: string;
  /** When the file was last changed. */
  ts: Date | string;
  def?: SheetDef;
}

export interface SheetGrid {
  currentSheet: string;
  data: GridData;
  /** All sheets of that file. */
  sheets: readonly SheetInfo[];
}
