/**
 * `npm run bench` compares the data server with its bare storage; other benchmarks run by name, several after one
 * another: `npm run bench record-editor patient-info`.
 */
type Figures = { [figure: string]: unknown };

/**
 * Each entry imports its module only when it is called, so a run loads just the benchmarks that
 * were asked for. The key is the name to type on the command line.
 */
const benchmarks: { [name: string]: () => Promise<Figures> } = {
  databases: async () => (await import("./bench/databases.ts")).benchDatabases(),
  "databases-sqlite": async () => (await import("./bench/databases.ts")).benchDatabases(200_000, "sqlite"),
  closing: async () => (await import("./bench/closing.ts")).benchClosing(),
  "patient-info": async () => (await import("./bench/patient-info.ts")).benchPatientInfo(),
  "record-editor": async () => (await import("./bench/record-editor.ts")).benchRecordEditor(),
  typing: async () => (await import("./bench/typing.ts")).benchTyping(),
  "background-rendering": async () =>
    (await import("./bench/background-rendering.ts")).benchBackgroundRendering(),
  templates: async () => (await import("./bench/templates.ts")).benchTemplates(),
  calendar: async () => (await import("./bench/calendar.ts")).benchCalendar(),
  summary: async () => (await import("./bench/summary.ts")).benchSummary(),
  backup: async () => (await import("./bench/backup.ts")).benchBackup(),
  overviews: async () => (await import("./bench/overviews.ts")).benchOverviews(),
  lists: async () => (await import("./bench/lists.ts")).benchLists(),
  desktop: async () => (await import("./bench/desktop.ts")).benchDesktop(),
  search: async () => (await import("./bench/search.ts")).benchSearch(),
  laboratory: async () => (await import("./bench/laboratory.ts")).benchLaboratory(),
};

const asked = process.argv.slice(2);
/**
 * Looks at own keys only, so that a word like "toString" is not taken for a benchmark. All names
 * are checked before the first one runs, so a typing error costs no waiting.
 */
const unknown = asked.filter((name) => !Object.hasOwn(benchmarks, name));
if (unknown.length > 0) {
  console.error(`no benchmark ${unknown.join(", ")}; there are ${Object.keys(benchmarks).join(", ")}`);
  process.exit(1);
}
// One after another, so that they don't slow each other down. Without names only "databases" runs.
for (const name of asked.length > 0 ? asked : ["databases"]) {
  console.log(name);
  console.table(await benchmarks[name]!());
}
// Ends the process even if a benchmark has left something open.
process.exit(0);

/**
 * Makes this a module, as it has no other import or export at its top level; await outside a
 * function needs that.
 */
export {};
