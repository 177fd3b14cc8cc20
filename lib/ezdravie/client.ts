import { randomUUID } from "node:crypto";
import { billTo, type Insurer } from "../../shared/cs.ts";
import type { RecordDocument } from "../../shared/hr-helper.ts";
import type { ExaminationFilter } from "../../shared/types/plugin.ts";
import type { Logger } from "../logger.ts";
import type { SafeIdentity } from "../practice/types.ts";
import type { QzCache } from "../qzcache.ts";
import { elementAt, parseXml, textAt, writeXml, type XmlElement, type XmlTree } from "../xml.ts";
import { Gateway, type Identity, type JruzRequest } from "./gateway.ts";
import { examinationMessage } from "./message/index.ts";
import { codeOf, NzisError, nzisCodes } from "./nzis-error.ts";
import { examinationsToHtml } from "./reading/html.ts";
import { type Named, type RecordMap, readExaminations } from "./reading/records.ts";
import {
  fetchExamination,
  findByTicket,
  findExaminations,
  isWithoutExaminations,
} from "./reading/searches.ts";
import {
  consentRequest,
  defaultAccess,
  departmentRequest,
  identificationRequest,
  insurerRequest,
  professionalRequest,
} from "./requests.ts";
import { signPart } from "./sign.ts";

export interface EzdravieSettings {
  /** The gateway's address, host:port. */
  server?: string;
  /** Under which identifier the national system knows this software. */
  ehrSystem?: string;
}

declare module "../application.ts" {
  interface Settings {
    /** Null when the practice switched it off; missing without an installation identifier. */
    eZdravie: EzdravieClient | null | undefined;
  }
}

const noInsurer = billTo.find(({ zp }) => zp === null) as Insurer;

/** How the national system refers to the practice's people; empty when the settings lack it. */
type IdentityParts = [
  professional?: unknown,
  department?: unknown,
  specialisation?: unknown,
  specialisationText?: unknown,
  sensitivity?: unknown,
];

const DEFAULT_SENSITIVITY = 3;

/** Milliseconds for the write of a record, the only call that always has a deadline. */
const EZDRAVIE_TIMEOUT = 25_000;

/**
 * The data server's only road to the national e-health system. One client serves all; `forIdentity` gives a view of
 * it that speaks for one doctor.
 */
export class EzdravieClient {
  /** Five digits, part of the national number of every record. */
  readonly ispzsInstallId: string;
  readonly ehrSystem: string;
  readonly log: Logger;
  readonly isOnline = true;
  readonly identity: Identity | null = null;
  readonly citlivostVysetrenia: number = DEFAULT_SENSITIVITY;
  /** Milliseconds for each call; without it the gateway may take its time. */
  protected readonly patience: number | undefined;
  /** What the registry says about them, by their ids. */
  protected readonly professionals = new Map<string, Named>();
  protected readonly departments = new Map<string, Named>();
  protected cache!: QzCache;
  protected gateway!: Gateway;
  protected readonly server: string;

  constructor(installId: string | number, { server = "", ehrSystem = "" }: EzdravieSettings, log: Logger) {
    this.ispzsInstallId = String(installId).slice(-5).padStart(5, "0");
    this.ehrSystem = ehrSystem;
    this.log = log;
    this.server = server;
  }

  setCache(cache: QzCache): void {
    this.cache = cache;
  }

  /** Does not wait for the gateway: one that is away shows in the calls. */
  async connect(): Promise<void> {
    this.gateway = new Gateway(this.server);
  }

  /** A shallow copy: so members are protected here, not private to the class. */
  protected view(changes: { [member: string]: unknown }): EzdravieClient {
    return Object.assign(Object.create(EzdravieClient.prototype), this, changes);
  }

  /** Speaks for a doctor, given as he stands in the settings or by the parts that count. */
  forIdentity(...given: [SafeIdentity] | IdentityParts): EzdravieClient {
    const [first, ...others] = given;
    const [professional, department, specialisation, specialisationText, sensitivity] =
      typeof first === "object" && first !== null ? partsOf(first as SafeIdentity) : [first, ...others];
    const text = (value: unknown) => String(value ?? "");
    const identity: Identity = {
      id_z_pr: text(professional),
      id_o_u_pzs: text(department),
      id_spec: text(specialisation),
      spec: text(specialisationText),
    };
    return this.view({ identity, citlivostVysetrenia: Number(sensitivity ?? DEFAULT_SENSITIVITY) });
  }

  /** Gives up each call after so many milliseconds. */
  within(patience: number): EzdravieClient {
    return this.view({ patience });
  }

  /** Calls a national service. Fails with a `NzisError` when it refuses. The answer's elements stand below the result. */
  async send(
    service: string,
    body: XmlElement,
    patientId?: string,
    patience = this.patience,
  ): Promise<XmlTree> {
    const request = {
      content: writeXml(body),
      service,
      id_msg: randomUUID(),
      ...(patientId && { id_patient: patientId }),
      ...(this.identity && { identity: this.identity }),
    };
    const { code, content } = await this.gateway.call("NcziExchange", "Send", request, patience);
    if (code) throw new NzisError(code, content);
    // Answers come without their root, which also declared this prefix.
    return parseXml(`<a xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">${content}</a>`);
  }

  /** What the national registry calls somebody; false when it does not know him. */
  protected async findInRegistry(search: Omit<JruzRequest, "identity">): Promise<string | false> {
    const request = { ...search, ...(this.identity && { identity: this.identity }) };
    const { code, content } = await this.gateway.call("NcziExchange", "getJruzId", request, this.patience);
    if (code === nzisCodes.unknownInRegistry) return false;
    if (code) throw new NzisError(code, content);
    // Kept for good, an empty one would hide the patient for ever.
    if (!content) throw new Error("the registry answered without an identifier");
    return content;
  }

  /**
   * The patient's national id; false when he is not registered, null when nobody could say. Either answer is believed
   * for good, unless `isDoubted`: then "not registered" is asked for anew, as a newborn is registered late.
   */
  async patientRcToJruzId(rc: string, isDoubted = false): Promise<string | false | null> {
    let isFresh = false;
    const find = () => {
      isFresh = true;
      return this.findInRegistry({ search: rc, searchType: "RC" });
    };
    const known = await this.cache.getNczi("rc", rc, find);
    return known === false && isDoubted && !isFresh ? this.cache.getNczi("rc", rc, find, true) : known;
  }

  /** The same for a provider, by his company number. */
  icoToJruzId(ico: string): Promise<string | false | null> {
    return this.cache.getNczi("ico", ico, () => this.findInRegistry({ search: ico, searchType: "ICO" }));
  }

  /** A department by its code. */
  pzsToJruzId(code: string): Promise<string | false> {
    return this.findInRegistry({ search: code, searchType: "PZS" });
  }

  /** A health professional by his code. */
  lekarToJruzId(code: string): Promise<string | false> {
    return this.findInRegistry({ search: code, searchType: "ZDR_PR" });
  }

  /** An insurer by his code. */
  zpToJruzId(code: string): Promise<string | false> {
    return this.findInRegistry({ search: code, searchType: "ZP" });
  }

  toJruzId(
    search: string,
    searchId?: string,
    resultOid?: string,
    isEncrypted = false,
  ): Promise<string | false> {
    return this.findInRegistry({
      search,
      searchType: isEncrypted ? "DECRYPT" : "FREE",
      ...(searchId && { searchId }),
      ...(resultOid && { resultOid }),
    });
  }

  /** The insurer whom the registry calls so; "žiadna" for everybody else. */
  jruzIdToZp(id: string | false): Pick<Insurer, "code" | "v" | "zp" | "short"> {
    const { code, v, zp, short } = billTo.find(({ ezId }) => ezId && ezId === id) ?? noInsurer;
    return { code, v, zp, short };
  }

  /** The insurer of a patient; of the one whose card is inserted when none is given. */
  async patientZP(patientId?: string): Promise<string | false> {
    const answer = await this.sendAbout("DajZP_PrZS_GW_v2", insurerRequest, patientId);
    return textAt(answer, "ZP_PrZS", "IdZP", "extension") || false;
  }

  async patientZapisSuhlas(patientId?: string, access = defaultAccess): Promise<XmlTree> {
    return this.sendAbout("ZapisSuhlasOsobyPrePZS", consentRequest(access), patientId);
  }

  /** The card or document by which the national system knows the patient. */
  async patientElIdentifikacnyPredmet(patientId?: string): Promise<XmlTree> {
    return this.sendAbout("DajElIdentifikacnyPredmetPrZS_GW_v2", identificationRequest, patientId);
  }

  protected async sendAbout(service: string, body: XmlElement, patientId?: string): Promise<XmlTree> {
    return this.send(service, body, patientId || (await this.getPatientIdentifier()));
  }

  async przsUdaje(id: string): Promise<Named> {
    const known = this.professionals.get(id);
    if (known) return known;
    const answer = await this.send("DajZPr_v1", professionalRequest(id));
    const professional = elementAt(answer, "ZdravotnickyPracovnik");
    const name = ["PersonData", "PhysicalPerson", "PersonName", "FormattedName"];
    const named = {
      displayName: textAt(professional, ...name),
      code: textAt(professional, "KodZPr", "KodZPr"),
    };
    this.professionals.set(id, named);
    return named;
  }

  async pzsUdaje(id: string): Promise<Named> {
    const known = this.departments.get(id);
    if (known) return known;
    const answer = await this.send("DajOUPZS_v1", departmentRequest(id));
    const department = elementAt(answer, "OdbornyUtvarPZS", "Zariadenie", "OdbornyUtvarPZS");
    const named = {
      displayName: textAt(department, "NazovUtvaru"),
      code: textAt(department, "KodPZS", "KodPZS"),
    };
    this.departments.set(id, named);
    return named;
  }

  /** The message by which a visit reaches the national system; indented for people. */
  getVysetrenieXml(visit: RecordDocument, isIndented = false): string {
    return writeXml(examinationMessage(visit, this), isIndented);
  }

  /** Writes a visit. `recordIdOf` finds the record's national id in the answer, which confirms it. */
  async zapisVysetrenie(patientId: string, visit: RecordDocument): Promise<XmlTree> {
    const patience = Math.min(this.patience ?? EZDRAVIE_TIMEOUT, EZDRAVIE_TIMEOUT);
    return this.send("ZapisZaznamOVysetreni_v3", examinationMessage(visit, this), patientId, patience);
  }

  /** The patient's records, also of other doctors; null when there can be none. */
  zoznamVysetreni(patientId: string, filter?: ExaminationFilter): Promise<XmlTree | null> {
    return findExaminations(this, patientId, filter);
  }

  /** The records that answer an exchange ticket; null when nobody knows the ticket. */
  zoznamVysetreniPreVymennyListok(patientId: string, ticketId: string): Promise<XmlTree | null> {
    return findByTicket(this, patientId, ticketId);
  }

  zaznamOVysetreni(patientId: string, recordId: string): Promise<XmlTree> {
    return fetchExamination(this, patientId, recordId);
  }

  isEmptyZoznamVysetreni(answer: XmlTree | null): boolean {
    return isWithoutExaminations(answer);
  }

  /** What the records of an answer say, by the titles of their items. */
  convertEN13606(answer: XmlTree | null): Promise<RecordMap[]> {
    return readExaminations(this, answer);
  }

  /** The records as a document for the doctor; in a list each leads to its detail. */
  zoznamVysetreniToHtml(answer: XmlTree | null, isList = false): Promise<string> {
    return examinationsToHtml(this, answer, isList);
  }

  /** The health professional whose card is inserted. */
  async przsId(): Promise<string> {
    const method = "GetHealthProfessionalIdentifier";
    return (await this.gateway.call("NcziCrypto", method, {}, this.patience)).id_zdravotneho_pracovnika;
  }

  /** The patient whose card is inserted. */
  async getPatientIdentifier(): Promise<string> {
    return (await this.gateway.call("NcziCrypto", "GetPatientIdentifier", {}, this.patience)).id_pacienta;
  }

  async getPatientPresenceConfirmation(
    isPinRequired = false,
  ): Promise<{ is_present: boolean; xml_confirmation: string }> {
    const request = { require_pin: isPinRequired };
    try {
      return await this.gateway.call("NcziCrypto", "GetPatientPresenceConfirmation", request, this.patience);
    } catch (error) {
      throw new NzisError(codeOf(error) as number, (error as Error).message);
    }
  }

  async patientRequirePresenceFor(patientId: string): Promise<void> {
    const request = { id_patient: patientId, require: "YES", pinMsg: "" } as const;
    await this.gateway.call("NcziExchange", "RequirePresenceFor", request, this.patience);
  }

  async diagVersion(): Promise<string> {
    return (await this.gateway.call("NcziDiag", "Version", {}, this.patience)).version;
  }

  /** The gateway starts anew. */
  async diagRestart(): Promise<void> {
    await this.gateway.call("NcziDiag", "Restart", {}, this.patience);
  }

  async diagUnlockFileUpdate(): Promise<void> {
    await this.gateway.call("NcziDiag", "UnlockFileUpdate", {}, this.patience);
  }

  /** The gateway's machine starts anew. */
  async diagReboot(): Promise<void> {
    await this.gateway.call("NcziDiag", "Reboot", {}, this.patience);
  }

  /** The text with the first element of that name (prefix included) signed by the inserted card. */
  async signXmlPart(xml: string, elementName: string): Promise<string> {
    try {
      return await signPart(xml, elementName, async (element) => {
        const request = { doc: { buffer: Buffer.from(element) } };
        const method = "SignXmlDocumentByHealthProfessional";
        const { buffer } = await this.gateway.call("NcziCrypto", method, request, this.patience);
        return buffer.toString();
      });
    } catch (error) {
      this.log.error({ err: error }, "eZdravie signXml");
      throw error;
    }
  }
}

const partsOf = ({ eZdravie, pzs }: SafeIdentity): IdentityParts => [
  eZdravie?.zdravotnyPracovnik,
  pzs?.eZdravie?.odbornyUvar,
  eZdravie?.specializacia,
  eZdravie?.specializaciaText,
  eZdravie?.citlivostVysetrenia,
];

/** The national id of a record that has been written; empty when the answer to the write confirms none. */
export const recordIdOf = (answer: XmlTree): string => textAt(answer, "IdLekarskehoVysetrenia", "extension");
