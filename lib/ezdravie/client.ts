import { randomUUID } from "node:crypto";
import type { Logger } from "../logger.ts";
import type { SafeIdentity } from "../practice/types.ts";
import type { QzCache } from "../qzcache.ts";
import { parseXml, writeXml, type XmlElement, type XmlTree } from "../xml.ts";
import { Gateway, type Identity, type JruzRequest } from "./gateway.ts";
import { NzisError, nzisCodes } from "./nzis-error.ts";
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

/** How the national system refers to the practice's people; empty when the settings lack it. */
type IdentityParts = [
  professional?: unknown,
  department?: unknown,
  specialisation?: unknown,
  specialisationText?: unknown,
  sensitivity?: unknown,
];

const DEFAULT_SENSITIVITY = 3;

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
    return content;
  }

  /** The patient's national id, asked for once; false when he is not registered, null when nobody could say. */
  patientRcToJruzId(rc: string): Promise<string | false | null> {
    return this.cache.getNczi("rc", rc, () => this.findInRegistry({ search: rc, searchType: "RC" }));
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
