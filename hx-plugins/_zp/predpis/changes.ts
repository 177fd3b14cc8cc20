/**
 * Insurers get the prescriptions of a record when it closes, and hear of nothing that is changed afterwards. Who
 * changes it is told what they have.
 */
import { isDeepStrictEqual } from "node:util";
import type { Response } from "../../../server/hxplugins/response.ts";
import type { PluginMessageData } from "../../../server/hxplugins/types.ts";
import { hrStates } from "../../../shared/cs.ts";
import { HrHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import {
  barcodeOf,
  cancelledBarcodes,
  isUnanswered,
  registeredCodes,
} from "../../../shared/registered-prescriptions.ts";
import { patientText } from "../../../shared/same-person.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { patientKeyOf } from "../codes.ts";
import { identityKeyOf, keptRequest, type PrescriptionRef, postpone } from "../kept-requests.ts";
import { itemOf, type PrescriptionNotice } from "../notices.ts";
import type { ZpWs } from "../zp-ws.ts";
import { cancellations, isMeantBy } from "./cancellation.ts";
import { refOf } from "./outcomes.ts";
import { buildPrescription, type PrescriptionContext } from "./prescription.ts";
import { kindOf, REGISTRATION, sectionIn } from "./request.ts";

/** What is told here, and taken back when the change is undone. */
const afterwards: PrescriptionNotice["outcome"][] = ["changed", "removed", "unsent", "unsentCancellation"];

/** Milliseconds for which who deletes the message while he goes on typing doesn't get it again. */
const SITTING = 600_000;

type Found = Pick<
  PrescriptionNotice,
  "prescription" | "outcome" | "reason" | "item" | "barcode" | "registered"
>;

const sectionsOf = (record: Pick<Hr, "data">, codes: string[]): SectionHelper[] => {
  const helper = new HrHelper(record);
  return codes.flatMap((code) => helper.getSectionsByType(code) || []);
};

/** Whether the insurer would get something else of the section now: neither prices nor comments reach him. */
function isRewritten(context: PrescriptionContext, old: SectionHelper, now: SectionHelper): boolean {
  const code = now.getSectionType();
  const kind = kindOf(code);
  if (!kind) return false;
  const { id, order } = now.data;
  // In the same place of the same record: the diagnosis before it is no part of the section.
  const before = new SectionHelper(code, { ...old.data, id, order });
  // Pages store numbers where servers have texts.
  const asText = (_name: string, value: unknown) => (typeof value === "number" ? String(value) : value);
  const [was, is] = [before, now].map((section) =>
    JSON.stringify(buildPrescription(context, section, kind), asText),
  );
  return was !== is;
}

/** What was registered under a barcode, and no longer stands so in the record. */
function findRewritten(context: PrescriptionContext, registered: Iterable<SectionHelper>): Found[] {
  const sections = sectionsOf(context.session, registeredCodes);
  return [...registered].flatMap((old): Found[] => {
    const barcode = barcodeOf(old.data);
    const now = sections.find(({ data }) => barcodeOf(data) === barcode);
    if (now && !isRewritten(context, old, now)) return [];
    const outcome = now ? "changed" : "removed";
    return [{ prescription: refOf(context, old), outcome, barcode, item: itemOf(old), registered: old.data }];
  });
}

/** What a close of the record would send, by what makes it the same in another state of the record. */
const toBeSent = (record: Pick<Hr, "data">): Map<string, SectionHelper> =>
  new Map(
    sectionsOf(record, [...registeredCodes, "xr"]).flatMap((section): [string, SectionHelper][] => {
      const [code, barcode] = [section.getSectionType(), barcodeOf(section.data)];
      if (code === "xr") return barcode ? [[barcode, section]] : [];
      // One without an item has only been begun.
      return barcode || !itemOf(section) ? [] : [[`${code}/${section.data.id}`, section]];
    }),
  );

const isTold = ({ notices }: ZpWs, prescription: PrescriptionRef): boolean =>
  notices.about(prescription.recordId).some((one) => isDeepStrictEqual(one.prescription, prescription));

/** What was taken out by mistake and put back is sent after all, while its request waits. */
function promiseOf(
  { recoveryFolder }: ZpWs,
  prescription: PrescriptionRef,
  section: SectionHelper,
): Pick<Found, "outcome" | "reason"> | undefined {
  const isCancellation = prescription.sectionCode === "xr";
  const kept = (isCancellation ? cancellations : [REGISTRATION])
    .map((action) => keptRequest(recoveryFolder, action, prescription))
    .find((request) => request && isMeantBy(request, section));
  return kept && { outcome: isCancellation ? "notCancelled" : "waits", reason: kept.reason };
}

/** What came into a record after its close: nothing of it is sent, unless it had been there before. */
function findAdded(
  ws: ZpWs,
  context: PrescriptionContext,
  previous: Pick<Hr, "data">,
  isCancelled: (barcode: string) => boolean,
  wasAdded: (found: Found) => boolean,
): Found[] {
  const old = toBeSent(previous);
  return [...toBeSent(context.session)].flatMap(([key, section]) => {
    const isCancellation = section.getSectionType() === "xr";
    if (isCancellation && isCancelled(key)) return [];
    const prescription = refOf(context, section);
    const found: Found = {
      prescription,
      item: itemOf(section),
      outcome: isCancellation ? "unsentCancellation" : "unsent",
      ...promiseOf(ws, prescription, section),
    };
    if (old.has(key)) return wasAdded(found) ? [found] : [];
    // The insurer may have registered it.
    const isUncertain = found.outcome === "unsent" && isUnanswered(section.data) && isTold(ws, prescription);
    return isUncertain ? [] : [found];
  });
}

/** Tells of a barcode whether it was cancelled. A cancellation in the same visit may never have been sent. */
async function cancelledFor({ app, cancelled }: ZpWs, { session }: PrescriptionContext) {
  const records = await app.models.hr.find({ where: { patientId: session.patientId } });
  const others = records.filter(({ id }) => id !== session.id);
  const elsewhere = cancelledBarcodes(others, cancelled.open);
  return (barcode: string): boolean => cancelled.has(barcode) || elsewhere.has(barcode);
}

/** What waits for its insurer is sent no more once its section has gone. `content`: what is left of the record. */
export async function endPromises(ws: ZpWs, record: Hr, content: Hr["data"]): Promise<void> {
  for (const { prescription } of ws.notices.about(String(record.id))) {
    if (sectionIn({ ...record, data: content }, prescription)) continue;
    const section = sectionIn(record, prescription);
    await ws.notices.takeBack(prescription, section && barcodeOf(section.data));
  }
}

/** `previous`: the record as it was stored before this change. */
export async function tellChanges(
  ws: ZpWs,
  { session, previous, patient, identity }: PluginMessageData,
  response: Response,
): Promise<void> {
  const patientKey = patientKeyOf(patient);
  if (!identity || !patientKey) return;
  const context: PrescriptionContext = { session, patient, identity, patientKey };
  const identityKey = response.params.uiInfo?.ci ?? identityKeyOf(identity);
  await endPromises(ws, { ...session, data: previous.data }, session.data);
  for (const section of sectionsOf(session, registeredCodes)) {
    const prescription = refOf(context, section);
    // It follows its correction, which may still be typed.
    if (postpone(ws.recoveryFolder, REGISTRATION, prescription)) continue;
    // Its first answer was lost, so it is never sent again, whatever stands there now.
    const isLost = isUnanswered(section.data) && !barcodeOf(section.data);
    const old = isLost && sectionIn({ ...session, data: previous.data }, prescription);
    if (!old || isTold(ws, prescription) || !isRewritten(context, old, section)) continue;
    // A late answer may have come since this save.
    const now = sectionIn(await ws.app.models.hr.findById(prescription.recordId), prescription);
    if (!now || !isUnanswered(now.data)) continue;
    const texts = { item: itemOf(section), patient: patientText(patient) };
    await ws.notices.tell({ prescription, identityKey, outcome: "uncertain", ...texts }, response);
  }

  const told = ws.notices.about(String(session.id)).filter(({ outcome }) => afterwards.includes(outcome));
  const noticesOf = ({ prescription, barcode }: Found) =>
    told.filter((one) =>
      barcode ? one.barcode === barcode : isDeepStrictEqual(one.prescription, prescription),
    );

  const isCancelled = await cancelledFor(ws, context);
  const registered = new Map(
    [
      ...sectionsOf(previous, registeredCodes),
      // It was changed before, and the insurer has the first form.
      ...told.flatMap(({ prescription, registered: first }) =>
        first ? new SectionHelper<string>(prescription.sectionCode, first) : [],
      ),
    ].map((section) => [barcodeOf(section.data), section]),
  );
  for (const barcode of registered.keys()) if (!barcode || isCancelled(barcode)) registered.delete(barcode);
  const isClosed = [previous, session].every(({ state }) => state === hrStates.closed);
  const found = findRewritten(context, registered.values());
  if (isClosed && ws.isEnabled({ identity }, true))
    found.push(...findAdded(ws, context, previous, isCancelled, (one) => noticesOf(one).length > 0));

  const changedNow = findRewritten(context, sectionsOf(previous, registeredCodes)).map((one) => one.barcode);
  const open = new Set(told);
  for (const one of found) {
    const notices = noticesOf(one);
    for (const notice of notices) open.delete(notice);
    // A colleague may have changed it before: that was told to him.
    const notice = notices.find((known) => !one.barcode || known.identityKey === identityKey);
    const isNews = notices.length === 0 || changedNow.includes(one.barcode);
    if (!notice && !isNews) continue;
    if (notice?.outcome === one.outcome && notice.item === one.item) {
      if (!isNews || !notice.isRead || Date.now() - notice.told < SITTING) continue;
      await ws.notices.settle(notice.prescription);
    }
    const prescription = one.barcode
      ? // A new section may get the id of one that is gone.
        { ...one.prescription, sectionId: `${one.barcode} ${identityKey}` }
      : one.prescription;
    const known = notice && { prescription: notice.prescription, registered: notice.registered };
    const texts = { identityKey, patient: patientText(patient) };
    await ws.notices.tell({ ...one, prescription, ...known, ...texts }, response);
  }
  for (const { prescription, barcode, registered: first } of open) {
    // Rewritten while its request was on the way: nobody can say here whether it is as it was sent.
    const isUncertain = barcode && !first && !isCancelled(barcode);
    if (!isUncertain) await ws.notices.settle(prescription);
  }
}
