/** What the program can't do yet: the rows of its menus and tables are there, but are not offered. */
export const readyParts = {
  exports: false,
  templates: false,
  masks: false,
  templatesOfRecords: false,
} as const satisfies { [part: string]: boolean };
