/**
 * Claims of the demo practice for March 2026, made from records in memory:
 * `await batch.addHr(visit("5. 8:00", novak, [vd("I10"), vv("60")]))`.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { demoItems } from "../demo/code-lists.ts";
import type { ServerApp } from "../lib/application.ts";
import { companyOf } from "../lib/closing/company.ts";
import { FactStore } from "../lib/closing/facts.ts";
import type {
  BatchRun,
  BulkBuilder,
  MasterState,
  RecordItem,
  ReportedPatient,
} from "../lib/closing/types.ts";
import { ConfigHelper } from "../lib/practice/config-helper.ts";
import { readPzsFiles } from "../lib/practice/pzs-data.ts";
import type { PzsConfig } from "../lib/practice/types.ts";
import { Sources } from "../lib/sources/index.ts";
import { PriceBuilder, type PriceRules } from "../shared/price-builder.ts";
import { hr, patient, type SectionDraft } from "./builders.ts";

const demo = join(import.meta.dirname, "../demo");
const priceList = (name: "zp" | "soc"): PriceRules =>
  JSON.parse(readFileSync(join(demo, "cenniky", name, "cennik.json"), "utf8"));

/** Beside the demo's rules the general insurer pays a supplement, and one of its formulas is wrong. */
function priceBuilders() {
  const vszp = priceList("zp");
  vszp.vykon?.unshift(
    { label: "IPP", if: "s.kod == 'IPP1'", value: 1.5, calc: "cena" },
    { label: "konzultácia", if: "s.kod == '3'", value: 1, calc: "cena *" },
  );
  return {
    "24": new PriceBuilder(priceList("zp")),
    "25": new PriceBuilder(vszp),
    "27": new PriceBuilder(priceList("zp")),
    soc: new PriceBuilder(priceList("soc")),
  };
}

function codeLists(app: ServerApp): Sources {
  const sources = new Sources(app);
  for (const list of ["vykon", "lekar"] as const) {
    const items = new Map(demoItems(list).map((item) => [item.itemId.slice(list.length + 1), item]));
    Object.assign(sources.getSourceCtlBySourceId(list), {
      getItemByIdCached: async (id: string) => items.get(id),
      getItemById: async (id: string) => items.get(id) ?? Promise.reject(new Error(`missing ${id}`)),
    });
  }
  return sources;
}

export const month = "2026/03";

/** Gives the application the demo practice with its code lists and price lists. */
export function openPractice(app: ServerApp): void {
  const { entries } = readPzsFiles(join(demo, "config-pzs"), join(demo, "../server/demo"));
  const config = Object.defineProperty(entries as PzsConfig, "getPriceBuilders", {
    value: async () => ({ ...priceBuilders(), _hasError: false, _info: [] }),
    enumerable: false,
  });
  app.set("pzsConfig", config);
  app.set("configHelper", new ConfigHelper(app));
  app.set("qzSources", codeLists(app));
}

/** What a batch builder is told; `options` lay over it. */
export function claimsRun(options: Partial<BatchRun> = {}): BatchRun {
  const settings = new Map<string, unknown>();
  const app = {
    get: (key: string) => settings.get(key),
    set: (key: string, value: unknown) => void settings.set(key, value),
  } as unknown as ServerApp;
  openPractice(app);
  const pzsId = "P90001020101";
  const company = companyOf(app, pzsId);
  const masterState = { company, monthId: month, facts: new FactStore(), filesIndex: [] };
  return { masterState: masterState as unknown as MasterState, pzsId, ...options };
}

/** A general practitioner of the practice, and a specialist. */
export const lipova = "A90001020@P90001020101";
export const javor = "A90002001@P90001020101";

export const person = (lastName: string, firstName: string, fields: Partial<ReportedPatient> = {}) =>
  patient({ _id: lastName, lastName, firstName, ...fields }) as ReportedPatient;

/** A closed record of March 2026: "5. 8:00". Its id is the patient's surname and the day. */
export function visit(
  time: string,
  data: ReportedPatient | undefined,
  sections: SectionDraft[],
  fields: Partial<RecordItem["hr"]> = {},
): RecordItem {
  const [day = 1, hour, minute] = time.split(/\D+/).map(Number);
  const _id = `${data?.lastName ?? "nobody"}${day}`;
  const record = {
    ...hr(...sections),
    state: 1,
    time: new Date(2026, 2, day, hour, minute).toISOString(),
    ownerId: lipova,
    patientId: data?._id ?? "",
    ...(data?.code && { code: data.code }),
    ...(data?.billTo && { billTo: data.billTo }),
    ...fields,
  };
  return { id: record.patientId, hr: { ...record, id: _id, _id }, ...(data && { data }) };
}

/** The batch files by name, their lines as they stand there. */
export async function filesOf(batch: BulkBuilder): Promise<{ [fn: string]: string }> {
  await batch.finito();
  const { files } = batch.toFiles();
  const texts = Object.entries(files).map(async ([fn, text]) => [
    fn,
    typeof text === "string" ? text : await text(),
  ]);
  return Object.fromEntries(await Promise.all(texts));
}

/** What was found wrong: "message | comment | row", of a tip with "tip" in front. */
export function findingsOf(batch: BulkBuilder): string[] {
  const { globalErrors, reports } = batch.toDataFile();
  return [...globalErrors, ...reports.flatMap(({ errors }) => errors)].map(
    ({ message, comment, row, severity }) =>
      (severity === 0 ? "tip: " : "") + [message, comment, row].filter(Boolean).join(" | "),
  );
}
