import { hrTypes } from "../../../shared/cs.ts";
import { formatDay } from "../../../shared/date-math.ts";
import { textToValue } from "../../../shared/html-text.ts";
import type { DekurzJSON, Hr } from "../../../shared/types/record.ts";
import type { LabServiceDef } from "../services.ts";
import { type LabData, type LabValue, measure } from "./dasta.ts";

/** New results stand above all others until somebody has read them. */
const UNREAD = 20;

const field = (text: string | undefined, props?: object) => ({
  value: text ? textToValue(text).replace(/\r?\n/g, "<br>") : null,
  ...(props && { props }),
});
const day = (date: Date) => field(formatDay(date), { propValue: date.toISOString() });

/** Also "12 500". */
const sizeOf = (value: LabValue["value"]): number =>
  measure(typeof value === "string" ? value.replace(/(?<=\d)\s(?=\d{3}(?!\d))/g, "").trim() : value);

/** Marks what certainly lies outside of the limits: "<0,1" may be anything below. */
function rankOf({ value = "", refMin, refMax }: LabValue): "-" | "+" | "" {
  const [, sign, orEqual, size] = /^([<>]?)(=?)(.*)$/s.exec(String(value)) ?? [];
  const [measured, min, max] = [sizeOf(size), sizeOf(refMin), sizeOf(refMax)];
  const isAt = (limit: number) => Boolean(sign && !orEqual) && measured === limit;
  // A laboratory writes 0 where there is no limit.
  if (min && sign !== ">" && (measured < min || isAt(min))) return "-";
  return max && sign !== "<" && (measured > max || isAt(max)) ? "+" : "";
}

function testOf({ labTest, name, refMin, refMax }: LabValue): string {
  const limits = refMin || refMax ? ` [${refMin ?? "x"} - ${refMax ?? "x"}]` : "";
  return `[${labTest}] ${name}${limits}`;
}

const result = (value: LabValue, place: number) => ({
  id: place,
  order: place,
  props: { type: "lv", parent: 0, ...(value.labResubmit && { resubmit: value.labResubmit }) },
  value: {
    id: field(testOf(value), { idClassid: "labvys", propLabTestId: value.labTest }),
    value: field(value.value === undefined ? undefined : String(value.value)),
    rank: {
      value: rankOf(value),
      props: {
        ...(value.refMin !== undefined && { propRefMin: value.refMin }),
        ...(value.refMax !== undefined && { propRefMax: value.refMax }),
      },
    },
    date: day(value.dOdberu),
    comment: field(value.comment),
  },
});

/** The record of one patient's results as the server takes it; false when there is nothing to record. */
export function buildHr(
  { patientCode, lastName, labName, idRequest, dLab, rs, labResubmit }: LabData,
  fileName: string | undefined,
  { useDate }: Pick<LabServiceDef, "useDate">,
): { patientCode: string; hr: Hr } | false {
  if (!patientCode || rs.length === 0) return false;
  const taken = Math.min(...rs.map(({ dOdberu }) => dOdberu.getTime()));
  const time = useDate === "dateReceived" ? dLab : new Date(taken);
  const header = {
    id: 0,
    order: 0,
    props: {
      type: "b-lv",
      priority: UNREAD,
      group: true,
      // By which a report that comes late finds its place.
      dLab: dLab.toISOString(),
      ...(labResubmit && { resubmit: true }),
    },
    value: { date: day(time), lab: field(labName), ref: field(idRequest), file: field(fileName) },
  };
  const data = { "b-lv": [header], lv: rs.map((value, index) => result(value, index + 1)) };
  return {
    patientCode,
    hr: {
      code: patientCode,
      // The server compares it with the patient's.
      ...(lastName && { lastName }),
      type: hrTypes.labResults,
      time: time.toISOString(),
      summary: "lab. výsledky",
      data: data as unknown as DekurzJSON,
    },
  };
}
