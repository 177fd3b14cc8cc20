/*
 * Creates, replaces and deletes appointments for two senders: the calendar, which sends a whole
 * appointment, and a visit record, which sends the section that describes it. `sourceOf` chooses
 * how to build the draft and find the stored one, and the exported functions then work alike for
 * both. `sectionTimes` keeps what the section last said, apart from `start` and `end`, so that a
 * move made in the calendar outlasts later saves of the record.
 */
import { createLogger } from "../../../lib/logger.ts";
import type { OneAfterAnother } from "../../../lib/one-after-another.ts";
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import type { CallOptions, Instance, Model } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";
import { HrHelper, type SectionHelper } from "../../../shared/hr-helper.ts";
import { asNumber, asText, sameText } from "../../../shared/scalar.ts";
import { localIso, toDate } from "../../../shared/time-helper.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import type { Appointment } from "./model.ts";
import { findInRange } from "./query.ts";

const log = createLogger("appointment");

/** What a record sends of its appointment section. */
interface FromSession {
  hrId?: string;
  patientId: string;
  objId: string;
  /** The record's content, by section codes. */
  section: DekurzJSON;
}

type Draft = Partial<Appointment> & { id?: string };
type AppointmentModel = Model<Appointment>;

interface Source {
  build(model: AppointmentModel, data: object): Promise<Draft>;
  /** The stored appointment that the data describe. */
  findStored(model: AppointmentModel, data: object): Promise<Draft | undefined>;
  findById(model: AppointmentModel, id: string): Promise<Instance<Appointment> | undefined>;
}

const findByObjId = (model: AppointmentModel, objId: string) => model.findOne({ where: { objId } });

const sources: { [source: string]: Source } = {
  session: {
    build: (model, data) => fromSection(model, data as FromSession),
    findStored: (model, data) => findByObjId(model, (data as FromSession).objId),
    findById: findByObjId,
  },
  calendar: {
    build: withSectionTimes,
    // A whole appointment carries its own id, so nothing is looked up. Without an id,
    // `replaceFrom` creates it.
    findStored: async (_model, data) => data,
    findById: (model, id) => model.findById(id),
  },
};

function sourceOf(name: string): Source {
  // The name comes from the URL. Without this check "constructor" would find what every object
  // inherits.
  const source = Object.hasOwn(sources, name) ? sources[name] : undefined;
  if (!source) throw makeHxError(`appo: unknown source '${name}'`);
  return source;
}

export async function createFrom(
  model: AppointmentModel,
  source: string,
  data: object,
  options?: CallOptions,
): Promise<Instance<Appointment>> {
  return model.create(await sourceOf(source).build(model, data), options);
}

/** A section that is still being typed saves its appointment again and again: one at a time, or it gets several. */
export async function replaceFrom(
  model: AppointmentModel,
  turns: OneAfterAnother,
  source: string,
  data: object,
  options?: CallOptions,
): Promise<Instance<Appointment>> {
  const { build, findStored } = sourceOf(source);
  const { id, objId } = data as Draft & Partial<FromSession>;
  // `deleteFrom` uses the same key, so a deletion waits for a save of the same appointment that is
  // still running.
  return turns.run(`${source} ${objId ?? id}`, async () => {
    const draft = await build(model, data);
    // Looked up within the turn; before it, the appointment that the previous save has just
    // created would be missed.
    const stored = await findStored(model, data);
    if (!stored?.id) return model.create(draft, options);
    return model.replaceById(stored.id, source === "session" ? whereMoved(draft, stored) : draft, options);
  });
}

export async function deleteFrom(
  model: AppointmentModel,
  turns: OneAfterAnother,
  source: string,
  id: string,
  options?: CallOptions,
): Promise<{ count: number } | undefined> {
  const { findById } = sourceOf(source);
  return turns.run(`${source} ${id}`, async () => {
    const found = await findById(model, id);
    // Undefined means that nothing was found, a count of 0 that it was found but not deleted.
    return found && { count: (await model.deleteById(found.id, options)) ? 1 : 0 };
  });
}

/** Those that are older than this note still stand where their section has put them, until they are moved. */
async function withSectionTimes(model: AppointmentModel, data: Draft): Promise<Draft> {
  if (!data.id || data.sectionTimes || data.ref?.source !== "session") return data;
  const stored = await model.findById(data.id);
  if (!stored) return data;
  // Without a note, the stored times from before this move are taken for what the section said.
  const { start, end, sectionTimes = { start, end } } = stored;
  return { ...data, sectionTimes };
}

async function noteTimes(model: AppointmentModel, { id, ref }: Instance<Appointment>): Promise<void> {
  const { objId = "", hrId, patientId } = ref ?? {};
  // What was written into a new visit doesn't name it.
  const records = await model.app.models.hr.find({ where: hrId ? { id: [hrId] } : { patientId } });
  // Without `hrId` all records of the patient are searched, and the first that has the section
  // counts.
  const section = records.map(({ data }) => sectionOf(data, objId)).find(Boolean);
  const sectionTimes = section && timesOf(section);
  if (sectionTimes?.start) await model.updateAttributes(id, { sectionTimes }, { bulkRun: true });
}

/**
 * For appointments that were made before this note, and may have been moved since. What a window sends later can't tell
 * whether the time in its section is a new one.
 */
export async function noteSectionTimes(model: AppointmentModel): Promise<void> {
  // Starts with today, so appointments that ended earlier get no note. Those that have one are
  // skipped below, which lets this run again.
  const today = formatDateTime(new Date(), "YYYY-MM-DD");
  for (const appointment of await findInRange(model, today, "2999-12-31")) {
    const { id, ref, sectionTimes } = appointment;
    if (ref?.source !== "session" || !ref.patientId || sectionTimes) continue;
    try {
      await noteTimes(model, appointment);
    } catch (error) {
      // One unreadable record must not keep the others from getting their note.
      log.warn({ err: error }, "the section of appointment %s can't be read", id);
    }
  }
}

const lengthOf = ({ start, end }: Partial<Appointment>): number =>
  toDate(end).getTime() - toDate(start).getTime();

/** Each word in a section sends all of it. A time or length that it has said before is no news, and moves nothing. */
function whereMoved(draft: Draft, stored: Draft): Draft {
  const { sectionTimes: said } = stored;
  // With no note there is nothing to compare with, and the section's times are used.
  if (!said) return draft;
  // As moments: a window writes the time of its own zone.
  const isSaidAgain = toDate(draft.start).getTime() === toDate(said.start).getTime();
  // Say the section said 9:00 to 9:10 and the calendar moved it to 11:00 to 11:30. Sent again
  // unchanged, it stays there. With 20 minutes in the section it becomes 11:00 to 11:20, and with
  // a start of 10:00 it becomes 10:00 to 10:30.
  const start = toDate((isSaidAgain ? stored : draft).start);
  const length = lengthOf(lengthOf(draft) === lengthOf(said) ? stored : draft);
  // `sectionTimes` stays as in the draft, so the next save is compared with what the section says
  // now.
  return { ...draft, start: localIso(start), end: localIso(new Date(start.getTime() + length)) };
}

function sectionOf(data: DekurzJSON | undefined, objId: string): SectionHelper<"obj"> | undefined {
  const sections = (data && new HrHelper({ data }).getSectionsByType("obj")) || [];
  // A record can have several such sections, so without an `objId` none is chosen.
  return objId ? sections.find((one) => sameText(one.getProperty("objId"), objId)) : undefined;
}

function timesOf(section: SectionHelper<"obj">): { start: string; end: string } {
  const start = toDate(section.getPropertyValueFromField("time") as string);
  const minutes = asNumber(section.getValueFromField("duration"));
  return { start: localIso(start), end: localIso(new Date(start.getTime() + minutes * 60_000)) };
}

async function fromSection(
  { app }: AppointmentModel,
  { hrId, patientId, objId, section: data }: FromSession,
): Promise<Draft> {
  const section = sectionOf(data, objId);
  if (!section) throw makeHxError(`appo: missing section OBJ, objId: ${objId}`);
  const booked = patientId ? await app.models.patient.findById(patientId) : undefined;
  // Thrown before anything is stored, so a section can't make an appointment for a patient who
  // doesn't exist.
  if (!booked) throw makeHxError(`appo: unknown patient '${patientId}'`);

  const patient = [booked.lastName, booked.firstName].filter(Boolean).join(" ");
  const typeText = section.print("type");
  const times = timesOf(section);
  const draft: Draft = {
    title: `${patient} - ${typeText}`,
    type: asText(section.getPropertyValueFromField("type")) || typeText,
    typeText,
    ...times,
    sectionTimes: times,
    description: section.print("text"),
    patient,
    ref: { source: "session", ...(hrId && { hrId }), patientId, objId },
  };
  const cal = section.getPropertyValueFromField("cal");
  if (cal) draft.cal = asText(cal);
  for (const name of ["display", "style"] as const) {
    const value = asText(section.getValueFromField(name));
    // Set only when the section has a value. It is tested as text, so "0" counts as one.
    if (value) draft[name] = asNumber(value);
  }
  return draft;
}
