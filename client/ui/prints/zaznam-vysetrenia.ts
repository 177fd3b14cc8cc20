/** Onto the patient's paper card, each time below what stands there. */

import { sectionEntries } from "../../../lib/qzeditors/data/index.ts";
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import { FieldDateTime, FieldR, FieldSwitchLogical } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { isTempPatientId } from "../../../shared/clever-data.ts";
import { hrStates, hrTypes } from "../../../shared/cs.ts";
import { asNumber, isOn } from "../../../shared/scalar.ts";
import { hasText } from "../../../shared/summary/records.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { CardOptions, PrintData, PrintRecord } from "../../../shared/types/print.ts";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import { uiPrompt } from "../libs/prompt.ts";
import { UiError } from "../libs/ui-error.ts";
import { selCurrentIdentity } from "../reducers/current-user.ts";
import { selCurrentPatient, selCurrentPatientId } from "../reducers/patient.ts";
import { hasErr } from "../sagas/apis/api-helpers.ts";
import { hxFetchPatientInfo } from "../sagas/apis/hx-patient.ts";
import { needsRecord } from "./availability.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import { savedSettings } from "./saved-settings.ts";

/** How far the patient's card is written, as the server keeps it for each doctor. Nothing for a card that is new. */
interface Remembered {
  posTop?: number;
  lastFromTime?: string;
  /** The newest `ts` of the patient's results: empty while he had none, missing on a card of an older program. */
  lastResultTs?: string;
  /** How far begun visits and the last weeks' records are on it, see `recentRecords`. Missing on an older card. */
  recent?: string;
}
async function remembered(): Promise<Remembered> {
  const state = Store.instance.getState();
  const code = selCurrentPatient(state)?.code;
  if (!code || isTempPatientId(selCurrentPatientId(state))) return {};
  // The store may not have it yet, or still have that of the last print or doctor: the card would be printed over.
  const info = await hxFetchPatientInfo(code);
  if (hasErr(info) || !info)
    throw new UiError("Server neodpovedal, pokiaľ je karta popísaná. Skúste tlač o chvíľu znova.");
  const prints = info["print"] as { "zaznam-vysetrenia"?: Remembered } | undefined;
  return prints?.["zaznam-vysetrenia"] ?? {};
}

const fields = () => [
  new FieldDateTime("from", "záznamov od času (vrátane)", "je možné použiť presný čas"),
  new FieldDateTime(
    "to",
    "do času",
    "dátum bez času zahŕňa záznamy z predchádzajúceho dňa, pri vyplnení sa neuchovávajú nastavenia",
  ),
  new FieldR("posTop", "začať na pozícii papiera (mm)")
    .setDefault(0)
    .showIf((data) => !data["to"]?.value)
    .onNextLine(),
  new FieldSwitchLogical("addSuhlas", "pridať informovaný súhlas na koniec tlače").onNextLine(),
  new FieldR("fontSize", "veľkosťou fontu (pt)").setDefault(10).onNextLine(),
];

/** What the form was opened with. Opening a patient may choose another doctor's identity a moment later. */
let opened: { doctor?: string | undefined; from?: number | undefined; card?: Remembered } = {};

/** Goes on where the last print ended. */
const form = (title: string): ConfiguratorForm => ({
  ...optionsForm(title, [new Section("print", "Tlač do zdravotnej karty", "", fields())]),
  async modifyValue(value) {
    const doctor = selCurrentIdentity(Store.instance.getState());
    opened = { doctor };
    const card = await remembered();
    const { posTop, lastFromTime } = card;
    const field = value["print"]?.[0]?.value;
    if (!field) return value;
    const top = asNumber(posTop);
    field["posTop"] = { value: String(top).replace(".", ","), props: { propValue: top } };
    field["to"] = { value: "", props: { propValue: null } };
    // What was saved is the time of the patient before.
    const from = lastFromTime && new Date(toDate(lastFromTime).getTime() + 1000);
    opened = { doctor, from: from ? from.getTime() : undefined, card };
    field["from"] = {
      value: from ? formatDateTime(from, "DD.MM.YYYY HH:mm") : "",
      props: { propValue: from ? from.toISOString() : null },
    };
    return value;
  },
});

const timeOf = ({ time }: PrintRecord): number => toDate(time).getTime();
/** Receipts and invoices are kept as records, too. */
const isVisit = ({ type }: PrintRecord): boolean => type !== hrTypes.accountingDocument;
const isResult = ({ type }: PrintRecord): boolean => type === hrTypes.labResults;
/** Sections that were only begun, or stand ready from the start, are none. */
const hasContent = ({ data }: PrintRecord): boolean =>
  sectionEntries(data ?? {}).some((section) => hasText(section) || JSON.stringify(section).includes("<img"));
/** A visit that was only begun comes onto the card when it is written. */
const isBegun = (record: PrintRecord): boolean =>
  !hasContent(record) && (record.state ?? hrStates.open) === hrStates.open;

/**
 * Behind the last print: a visit may be written when newer ones are on the card, and what a laboratory sends later joins
 * the results of the same day. Weeks later only what was begun comes any more.
 */
const LATEST = 60 * 24 * 60 * 60 * 1000;
const isRecent = (record: PrintRecord): boolean => timeOf(record) > Date.now() - LATEST;
const numberOf = ({ id }: SectionEntry): number => Number(id) || 0;

/** The last section that is on the card. Of a written visit nothing more comes onto it. */
function lastSection(record: PrintRecord): number {
  if (isBegun(record)) return -1;
  return isResult(record) ? Math.max(0, ...sectionEntries(record.data ?? {}).map(numberOf)) : Infinity;
}

/** "<record>/<its last section>" of each, parted by blanks. One that isn't stored yet goes by its time. */
const recentRecords = (records: readonly PrintRecord[]): string =>
  records
    .filter((record) => isRecent(record) || isBegun(record))
    .map((record) => `${record.id || timeOf(record)}/${lastSection(record)}`)
    .join(" ");

function sectionsBehind(record: PrintRecord, last: number): PrintRecord | undefined {
  const data = Object.entries(record.data ?? {}).flatMap(([code, sections]) => {
    const added = code === "_" ? [] : (sections as SectionEntry[]).filter((one) => numberOf(one) > last);
    return added.length ? [[code, added]] : [];
  });
  return data.length ? { ...record, data: Object.fromEntries(data) as DekurzJSON } : undefined;
}

async function cardData(item: PrintSearchItem, data: PrintData): Promise<CardOptions | false> {
  // The settings open again, with the place on his card.
  if (data.u?.ci !== opened.doctor)
    throw new UiError("Medzitým sa prepol lekár. Skontrolujte, odkiaľ sa má tlačiť jeho karta.");
  const settings = await savedSettings(item);
  const from = (settings.date("from", "print") ?? new Date(0)).getTime();
  const to = settings.date("to", "print");
  const addSuhlas = settings.chosen("addSuhlas", 0);
  const records = (data.sessions ?? []).filter(isVisit);
  const all = records.filter((record) => !isBegun(record));
  const results = all.filter(isResult);
  // They have the time of the sampling: the card may have gone on long before they came.
  // What is older than an earlier time is missing on the card all the same, when it came or was written meanwhile.
  const { from: offered = Number.NEGATIVE_INFINITY, card } = opened;
  const { lastResultTs, recent }: Remembered = (from <= offered && card) || {};
  const known = new Map(recent?.split(" ").map((entry) => entry.split("/") as [string, string]));
  const isNew = (record: PrintRecord): boolean =>
    isResult(record) && lastResultTs !== undefined
      ? (record.ts ?? "") > lastResultTs
      : timeOf(record) >= from || (recent !== undefined && isRecent(record));
  const newPart = (record: PrintRecord): PrintRecord | undefined => {
    if (from < offered && timeOf(record) >= from) return record;
    const last = known.get(String(record.id)) ?? known.get(String(timeOf(record)));
    if (last !== undefined) return sectionsBehind(record, Number(last));
    return isNew(record) ? record : undefined;
  };
  const kept = all
    .map(newPart)
    .filter((record) => record !== undefined)
    .filter((record) => !to || timeOf(record) <= to.getTime())
    .sort((a, b) => timeOf(a) - timeOf(b));
  if (!kept.some(hasContent) && !isOn(addSuhlas)) {
    const { lastFromTime } = await remembered();
    // Who has corrected the last visit finds its own minute in the form, which begins a second later.
    const since = lastFromTime
      ? ": od posledného záznamu na nej nepribudol žiadny ďalší. Opravený záznam sa vytlačí znova, keď zadáte skorší čas"
      : "";
    await uiPrompt(`Na kartu nie je čo vytlačiť${since}.`);
    return false;
  }
  // Returned, the shorter list would be laid over the longer one.
  data.sessions = kept;
  const { id, code } = data.p ?? {};
  return {
    posTop: asNumber(settings.chosen("posTop", 0)),
    addSuhlas,
    fontSize: asNumber(settings.chosen("fontSize", 10)) || 10,
    fromTime: new Date(from).toISOString(),
    toTime: to?.toISOString() ?? null,
    lastTime: new Date(Math.max(from, ...all.map(timeOf))).toISOString(),
    lastResultTs: results.reduce((last, { ts = "" }) => (ts > last ? ts : last), ""),
    recent: recentRecords(records),
    patientCode: code && !isTempPatientId(id) ? code : null,
  };
}

export const zaznamVysetrenia: PrintDefinition = {
  id: "zaznam-vysetrenia",
  title: "Skrátené vyšetrenie do karty",
  autoPrint: true,
  enableProfile: true,
  isDisabled: needsRecord,
  // With the place of the last time it would print over what stands there.
  forceSetup: "always",
  setup: { editorDef: form, storageKey: true },
  payloadSlim: {
    src: "zaznam-vysetrenia",
    _dataToHtml: true,
    _includeHistory: true,
    mergeDataOnExecFn: cardData,
  },
};
