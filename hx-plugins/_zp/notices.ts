/**
 * What doctors have to know of prescriptions that their insurer has not taken: one message for each doctor lists all of
 * them, until the insurer has them or the doctor has deleted it.
 */
import { existsSync, mkdirSync, readFileSync } from "node:fs";
import { dirname } from "node:path";
import { OneAfterAnother } from "../../lib/one-after-another.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import { type DeliveryMode, deliverTo } from "../../lib/utils.ts";
import type { Response } from "../../server/hxplugins/response.ts";
import { SectionHelper } from "../../shared/hr-helper.ts";
import { escapeHtml } from "../../shared/html-text.ts";
import { barcodeOf, nameOf } from "../../shared/registered-prescriptions.ts";
import { patientText } from "../../shared/same-person.ts";
import { asText, sameText } from "../../shared/scalar.ts";
import type { SectionEntry } from "../../shared/types/record.ts";
import type { UiMessagePayload } from "../../shared/types/ui-message.ts";
import { identityKeyOf, type PrescriptionRef, writeRecord } from "./kept-requests.ts";
import type { ZpWs } from "./zp-ws.ts";

/** What became of a prescription, an aid or a cancellation that its insurer has not taken. */
export interface PrescriptionNotice {
  prescription: PrescriptionRef;
  /** "<doctor>@<practice>" who prescribed. */
  identityKey: string;
  /**
   * `waits`: sent later; `uncertain`: may be registered all the same; `refused` and `expired`: not sent again;
   * `notCancelled`: the cancellation is sent later; `changed`: the insurer has another form of it; `removed`: he alone
   * has it; `unsent` and `unsentCancellation`: written after the close.
   */
  outcome:
    | "waits"
    | "uncertain"
    | "refused"
    | "expired"
    | "notCancelled"
    | "changed"
    | "removed"
    | "unsent"
    | "unsentCancellation";
  /** Markup in Slovak, of the insurer or the connection. Without one the outcome's usual reason is told. */
  reason?: string | undefined;
  barcode?: string | undefined;
  /** The section as the insurer has it, where the record says something else. */
  registered?: SectionEntry | undefined;
  /** Texts for what the stored record does not have, or no longer. */
  patient?: string;
  item?: string;
}

export interface OpenNotice extends PrescriptionNotice {
  /** Milliseconds; each has its own. */
  told: number;
  /** The doctor has deleted the message, and the prescription still waits. */
  isRead?: boolean;
}

/** Why, and what happens now. */
const outcomes: { [outcome in PrescriptionNotice["outcome"]]: [reason: string, next: string] } = {
  waits: ["Poisťovňa je nedostupná", "Predpisy sa odošlú neskôr, teraz ich treba vytlačiť"],
  uncertain: [
    "Poisťovňa riadne neodpovedala",
    "Predpisy možno zaregistrovala, znova sa neodošlú, treba ich vytlačiť",
  ],
  refused: ["Poisťovňa odmietla", "Predpisy sa znova neodošlú, podľa potreby ich napíšte nanovo"],
  expired: ["Poisťovňa bola dlho nedostupná", "Predpisy sa už neodošlú, podľa potreby ich napíšte nanovo"],
  notCancelled: ["Poisťovňa je nedostupná", "Storno sa odošle neskôr, predpis dovtedy platí"],
  changed: ["Poisťovňa má pôvodnú podobu", "Stornujte predpis a napíšte ho nanovo"],
  removed: ["Odstránené z dekurzu", "Predpis platí ďalej, v novom dekurze ho stornujte cez xr a čiarový kód"],
  unsent: ["Pridané do uzavretého dekurzu", "Nie je zaregistrované, predpíšte v novom dekurze"],
  unsentCancellation: [
    "Storno je v uzavretom dekurze",
    "Neodošle sa a predpis platí ďalej, stornujte ho v histórii cez „stornovať recept“",
  ],
};
const final: PrescriptionNotice["outcome"][] = ["uncertain", "refused", "expired"];
const promised: PrescriptionNotice["outcome"][] = ["waits", "notCancelled"];
const cancellationEnds = "Storno sa už neodošle, predpis platí ďalej";
const mayBeCancelled = "Na prvé storno neodpovedala, overte, či predpis ešte platí";

/** The others are read by opening the message: after a day without an insurer there are forty. */
const LISTED = 3;

const keyOf = ({ recordId, sectionCode, sectionId }: PrescriptionRef): string =>
  `${recordId}/${sectionCode}/${sectionId}`;

export class Notices {
  readonly #ws: ZpWs;
  readonly #turns = new OneAfterAnother();
  #open: Map<string, OpenNotice> | undefined;

  constructor(ws: ZpWs) {
    this.#ws = ws;
  }

  /**
   * Ends when the message is out. `response`: the close that found it out, which concerns the windows of that doctor;
   * without one it is told to all windows. Who is away reads it at his next login.
   */
  async tell(notice: PrescriptionNotice, response?: Response): Promise<void> {
    const key = keyOf(notice.prescription);
    const known = this.#all.get(key);
    const isSame = known?.outcome === notice.outcome && known.reason === notice.reason;
    const isRead = Boolean(known?.isRead) && isSame;
    const told = Math.max(Date.now(), ...[...this.#all.values()].map((one) => one.told + 1));
    const { patient = "", item = "" } = known ?? {};
    this.#all.delete(key);
    this.#all.set(key, { patient, item, ...notice, told, ...(isRead && { isRead }) });
    this.#write();
    if (!isRead) await this.#show(notice.identityKey, response ? deliverTo.toIdentity : deliverTo.toAll);
  }

  /** The insurer has taken it, or nothing is left to say. */
  async settle(prescription: PrescriptionRef): Promise<void> {
    const key = keyOf(prescription);
    const known = this.#all.get(key);
    if (!known) return;
    this.#all.delete(key);
    this.#write();
    if (!known.isRead) await this.#show(known.identityKey, deliverTo.toAll, { refresh: true });
  }

  /**
   * What waits was taken back with its section or its visit: it is never sent. Only of a cancellation that may have
   * arrived there is still something to say.
   */
  async takeBack(prescription: PrescriptionRef, barcode = ""): Promise<void> {
    const { identityKey, outcome } = this.#all.get(keyOf(prescription)) ?? {};
    if (!identityKey || !outcome || !promised.includes(outcome)) return;
    if (!this.#ws.cancelled.mayBeDone(barcode)) return this.settle(prescription);
    await this.tell({ prescription, identityKey, outcome: "uncertain" });
  }

  /** The insurer no longer has it, in whatever form, and no other cancellation of it matters any more. */
  async settleCancelled(cancelled: string): Promise<void> {
    for (const { barcode, item, prescription } of [...this.#all.values()])
      if (barcode === cancelled || item === cancellationOf(cancelled)) await this.settle(prescription);
  }

  /** What is told of a record, also what the doctor has deleted. */
  about(recordId: string): OpenNotice[] {
    return [...this.#all.values()].filter(({ prescription }) => prescription.recordId === recordId);
  }

  /** For a window whose connection has just been opened: what it lists may be outdated. */
  remind(identity: SafeIdentity, response: Response): Promise<void> {
    return this.#send(identityKeyOf(identity), (message) => response.hxToUI("MESSAGE", message));
  }

  /**
   * A message was deleted that listed what was told until then. Only the doctor himself has read it for good, in
   * whichever of his practices he works.
   */
  async read(identity: SafeIdentity, identityKey: string, until: number): Promise<void> {
    const [doctor] = identityKeyOf(identity).split("@");
    if (!identityKey.startsWith(`${doctor}@`)) return;
    for (const [key, notice] of this.#all) {
      if (notice.identityKey !== identityKey || notice.told > until) continue;
      // The others may be told again: then he knows it already.
      if (final.includes(notice.outcome)) this.#all.delete(key);
      else notice.isRead = true;
    }
    this.#write();
    await this.#show(identityKey, deliverTo.toAll, { refresh: true });
  }

  #show(identityKey: string, mode: DeliveryMode, more: UiMessagePayload = {}): Promise<void> {
    const hxToUI = this.#ws.app.get("hxToUI");
    return this.#send(identityKey, (message) =>
      hxToUI("MESSAGE", { ...message, ...more }, { identity: identityKey }, mode),
    );
  }

  /** One after the other: an older list may not arrive behind a newer one. */
  #send(identityKey: string, send: (message: UiMessagePayload) => void): Promise<void> {
    return this.#turns.run(identityKey, async () => send(await this.#messageFor(identityKey)));
  }

  /** Its text is true when nothing is left to tell. */
  async #messageFor(identityKey: string): Promise<UiMessagePayload> {
    const { key: insurer, zpCode, app, log } = this.#ws;
    const id = `${insurer}-notices|${identityKey}`;
    const open = [...this.#all.values()].filter((one) => one.identityKey === identityKey && !one.isRead);
    const last = open.at(-1);
    if (!last) return { id, text: true, refresh: true };
    for (const notice of open)
      await this.#describe(notice).catch((error: Error) => log.error({ err: error }, "a notice's record"));
    const newest = open.toReversed();
    const others = open.length - LISTED;
    const text = listOf(newest.slice(0, LISTED), zpCode);
    const until = last.told;
    return {
      id,
      text: others > 0 ? `${text}<br>Ďalšie (${others}): otvorte správu.` : text,
      ...(others > 0 && { html: listOf(newest, zpCode) }),
      severity: 10,
      from: asText(app.get("pzsConfig").getSafeIdentity(identityKey)["name"]) || zpCode,
      when: new Date(until),
      stays: true,
      onDelete: { code: "UI_ZP_NOTICES_READ", payload: { insurer, identityKey, until } },
    };
  }

  /** As the record says it now; what has gone from there keeps its last name. */
  async #describe(notice: OpenNotice): Promise<void> {
    const { hr, patient } = this.#ws.app.models;
    const { recordId, sectionCode, sectionId } = notice.prescription;
    const record = await hr.findById(recordId);
    if (!record) return;
    const person = await patient.findById(String(record.patientId));
    if (person) notice.patient = patientText(person);
    const section =
      notice.registered ?? record.data?.[sectionCode]?.find(({ id }) => sameText(id, sectionId));
    if (section) notice.item = itemOf(new SectionHelper<string>(sectionCode, section));
  }

  /** Beside the requests that wait: a backup takes both. */
  get #file(): string {
    return this.#ws.settings.olvaPath(`${this.#ws.key}-recovery-notices`, "open.json");
  }

  get #all(): Map<string, OpenNotice> {
    if (this.#open) return this.#open;
    let stored: OpenNotice[] = [];
    try {
      if (existsSync(this.#file)) stored = JSON.parse(readFileSync(this.#file, "utf8"));
    } catch (error) {
      this.#ws.log.error({ err: error }, `${this.#file} can't be read`);
    }
    this.#open = new Map(stored.map((notice) => [keyOf(notice.prescription), notice]));
    return this.#open;
  }

  #write(): void {
    try {
      mkdirSync(dirname(this.#file), { recursive: true, mode: 0o700 });
      writeRecord(this.#file, [...this.#all.values()]);
    } catch (error) {
      // A record closes also when the disk is full.
      this.#ws.log.error({ err: error }, `${this.#file} can't be written`);
    }
  }
}

/** What has the same reason stands below it. */
function listOf(notices: OpenNotice[], zpCode: string): string {
  const headings = [...new Set(notices.map((one) => headingOf(one, zpCode)))];
  const linesOf = (heading: string) =>
    notices.filter((one) => headingOf(one, zpCode) === heading).map(lineOf);
  return headings.flatMap((heading) => [heading, ...linesOf(heading)]).join("<br>");
}

function headingOf({ outcome, reason, prescription }: OpenNotice, zpCode: string): string {
  const [usual, next] = outcomes[outcome];
  const isLostCancellation = prescription.sectionCode === "xr" && final.includes(outcome);
  const end = outcome === "uncertain" ? mayBeCancelled : cancellationEnds;
  const named = usual.startsWith("Poisťovňa")
    ? usual.replace(/^Poisťovňa/, `$& ${zpCode}`)
    : `${zpCode}: ${usual}`;
  const own = reason && (outcome === "refused" ? `${named}: ${reason}` : `${zpCode}: ${reason}`);
  return `<b>${(own || named).replace(/\.$/, "")}.</b> ${isLostCancellation ? end : next}:`;
}

const lineOf = ({ patient, item, barcode }: OpenNotice): string =>
  `– ${escapeHtml([patient, item || "predpis", barcode].filter(Boolean).join(", "))}`;

const cancellationOf = (barcode: string): string => `storno predpisu ${barcode}`;

/** As the record shows it, without its code and form: the list of messages is narrow. */
export function itemOf(section: SectionHelper): string {
  if (section.getSectionType() === "xr") return cancellationOf(barcodeOf(section.data));
  const [name = ""] = nameOf(section.data)
    .replace(/^\[[^\]]*\]/, "")
    .split("|");
  return name.trim();
}
