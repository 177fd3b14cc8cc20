import { createLogger } from "../../../lib/logger.ts";
import type { OneAfterAnother } from "../../../lib/one-after-another.ts";
import { LAB_BLOCK } from "../../../lib/qzeditors/data/lab-blocks.ts";
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import type { CallOptions, Instance, Model } from "../../../lib/rest/index.ts";
import { deliverTo, makeHxError } from "../../../lib/utils.ts";
import { asText, sameText } from "../../../shared/scalar.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { AlterTask } from "../../../shared/types/alter-task.ts";
import type { PredpisResult } from "../../../shared/types/plugin.ts";
import type { DekurzJSON, Hr, SectionEntry, StoredField } from "../../../shared/types/record.ts";
import { writeResults } from "./prescriptions.ts";

type Payload = { [name: string]: unknown };
/** Changes a copy of the record's content in place; false when there is nothing to change. */
type Alteration = (data: DekurzJSON, payload: Payload, sectionId: string) => boolean;

const log = createLogger("hr");
const BULK = "bulk/";

/** Codes with their sections, without the record's own extras. */
const listsOf = (data: DekurzJSON): [code: string, sections: SectionEntry[]][] =>
  Object.entries(data).filter((entry): entry is [string, SectionEntry[]] => Array.isArray(entry[1]));
const sectionsOf = (data: DekurzJSON): SectionEntry[] => listsOf(data).flatMap(([, sections]) => sections);

const onSection =
  (change: (section: SectionEntry, payload: Payload) => void, code?: string): Alteration =>
  (data, payload, sectionId) => {
    const sections = code === undefined ? sectionsOf(data) : (data[code] ?? []);
    const found = sections.filter(({ id }) => sameText(id, sectionId));
    // Without a number, only one that stands alone is certainly the one that was meant.
    const section = sectionId || found.length === 1 ? found[0] : undefined;
    if (section) change(section, payload);
    return section !== undefined;
  };

/** An empty value takes the property away. */
function setProp(section: SectionEntry, name: "priority" | "comment", value: unknown): void {
  section.props ??= {} as SectionEntry["props"];
  if (value) Object.assign(section.props, { [name]: value });
  else delete section.props[name];
}

function setDone(section: SectionEntry, done: unknown): void {
  section.value ??= {};
  const field = { value: null, props: { propValue: null } } as unknown as StoredField;
  if (done !== false) {
    const date = toDate((done ?? new Date()) as string);
    if (Number.isNaN(date.getTime())) throw makeHxError(`"${done}" is not a date`);
    field.value = formatDateTime(date, "DD.MM.YYYY");
    field.props = { propValue: date.toISOString() };
  }
  section.value.done = field;
}

const isDone = (section: SectionEntry): boolean => Boolean(section.value?.done?.props?.propValue);

/** Numbers that pages and laboratories have used, as numbers or as text. */
const largest = (values: unknown[]): number => Math.max(-1, ...values.map(Number).filter(Number.isFinite));

/**
 * Where the first of the new sections goes: a laboratory's report before the first one that was made later, as the last
 * value counts for the valid one. All else goes behind what is there.
 */
function placeFor(sections: SectionEntry[], known: SectionEntry[]): number {
  const reportedAt = ({ props }: SectionEntry) => (props?.type === LAB_BLOCK ? asText(props["dLab"]) : "");
  const reported = sections.map(reportedAt).find(Boolean);
  const later = known.filter((section) => reported && reportedAt(section) > reported);
  const places = later.map(({ order }) => Number(order)).filter(Number.isFinite);
  return places.length > 0 ? Math.min(...places) : largest(known.map(({ order }) => order)) + 1;
}

/**
 * New sections keep their own order, and get ids that the record doesn't hold yet. What belongs to one of them (results
 * below their header) follows it to its new id. Some readers go by `order`, others by the lists.
 */
function appendSections(data: DekurzJSON, payload: Payload): boolean {
  const added = structuredClone(payload["data"] ?? {}) as DekurzJSON;
  const known = sectionsOf(data);
  const sections = sectionsOf(added).sort((a, b) => Number(a.order) - Number(b.order));
  const place = placeFor(sections, known);
  const behind = known.filter(({ order }) => Number(order) >= place);
  for (const section of behind) section.order = Number(section.order) + sections.length;

  let id = largest(known.map((section) => section.id));
  const newIds = new Map<string, number>();
  for (const [index, section] of sections.entries()) {
    const oldId = asText(section.id);
    section.id = ++id;
    if (oldId) newIds.set(oldId, id);
    section.order = place + index;
  }
  for (const { props } of sections) {
    const parent = newIds.get(asText(props?.parent));
    if (parent !== undefined) props.parent = parent;
  }
  for (const [code, list] of listsOf(added)) {
    const own = data[code] ?? [];
    const next = own.findIndex((section) => behind.includes(section));
    data[code] = own.toSpliced(next < 0 ? own.length : next, 0, ...list);
  }
  return sections.length > 0;
}

const setPriority = onSection((section, { priority }) => setProp(section, "priority", priority));

const alterations = new Map<string, Alteration>([
  [
    "test",
    (data) => {
      data._ = { ...data._, test: Number(data._?.["test"] ?? 0) + 1 };
      return true;
    },
  ],
  ["sectionsAppend", appendSections],
  ["sectionPriority", setPriority],
  ["sectionPriorityBulk", setPriority],
  ["sectionComment", onSection((section, { text }) => setProp(section, "comment", text))],
  ["sectionPToggleDone", onSection((section) => setDone(section, isDone(section) ? false : undefined), "p")],
  ["sectionPSet", onSection((section, { done }) => setDone(section, done), "p")],
]);
const wholeRecord = new Set(["test", "sectionsAppend"]);

/** Applies one alteration to the record as it is stored at its turn. */
export function alterRecord(
  hr: Model<Hr>,
  turns: OneAfterAnother,
  { hrId, action, payload, sectionId }: AlterTask,
  options?: CallOptions,
): Promise<Instance<Hr>> {
  const alter = alterations.get(action);
  if (!alter) throw makeHxError(`unsupported alter action '${action}'`);
  // It may be empty: headings of results have lost their number, and are marked as read all the same.
  if (sectionId === undefined && !wholeRecord.has(action)) {
    throw makeHxError(`sectionId is required for alter action '${action}'`);
  }
  return turns.run(hrId, async () => {
    const record = await findRecord(hr, hrId);
    const data: DekurzJSON = structuredClone(record.data ?? {});
    return alter(data, payload ?? {}, asText(sectionId))
      ? hr.updateAttributes(hrId, { data }, options)
      : record;
  });
}

async function findRecord(hr: Model<Hr>, id: string): Promise<Instance<Hr>> {
  const record = await hr.findById(id);
  if (!record) throw makeHxError(`hr '${id}' not found`);
  return record;
}

/** A window that has the patient open takes the record over as it is now. */
export function tellWindows(
  hr: Model<Hr>,
  record: Instance<Hr>,
  patient: { id: string; code?: string },
): void {
  const payload = { patientId: patient.id, patientCode: patient.code, hr: record };
  hr.app.get("hxToUI")("PATIENT_HR_ALTERED", payload, null, deliverTo.toAll);
}

/**
 * What an insurer answered after the record was closed, written behind every save that is under way; windows show it.
 * Gives the record, nothing when it is gone.
 */
export function takeAnswers(
  hr: Model<Hr>,
  turns: OneAfterAnother,
  recordId: string,
  results: PredpisResult[],
): Promise<Instance<Hr> | undefined> {
  return turns.run(recordId, async () => {
    const record = await hr.findById(recordId);
    const data: DekurzJSON = structuredClone(record?.data ?? {});
    if (!record || !writeResults(data, results)) return record;
    const altered = await hr.updateAttributes(recordId, { data }, { bringsAnswers: true });
    const { patientId: id = "", code } = altered;
    tellWindows(hr, altered, { id, ...(code && { code }) });
    return altered;
  });
}

/** Runs the tasks one after another up to the first failure. */
export async function alterRecords(
  hr: Model<Hr>,
  turns: OneAfterAnother,
  tasks: AlterTask[],
  speakToUi: boolean,
  options: CallOptions,
): Promise<void> {
  const tell = async (record: Instance<Hr>): Promise<void> => {
    const patient = record.patientId && (await hr.app.models.patient.findById(record.patientId));
    if (!patient) throw makeHxError("neznámy pacient!");
    if (speakToUi) tellWindows(hr, record, patient);
  };
  for (const task of tasks) {
    if (task.action.startsWith(BULK)) await alterAllOfPatient(hr, turns, task, tell, options);
    else await tell(await alterRecord(hr, turns, task, options));
  }
}

async function alterAllOfPatient(
  hr: Model<Hr>,
  turns: OneAfterAnother,
  task: AlterTask,
  tell: (record: Instance<Hr>) => Promise<void>,
  options: CallOptions,
): Promise<void> {
  const { patientId } = await findRecord(hr, task.hrId);
  if (!patientId) throw makeHxError("neznámy pacient!");
  const records = await hr.find({ where: { patientId }, fields: ["patientId"] });
  const action = task.action.slice(BULK.length);
  for (const { id, _rev } of records) {
    try {
      const altered = await alterRecord(hr, turns, { ...task, action, hrId: id }, options);
      if (altered._rev !== _rev) await tell(altered);
    } catch (error) {
      log.warn({ err: error }, "%s was not applied to %s", task.action, id);
    }
  }
}
