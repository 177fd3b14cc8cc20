import { AsyncLocalStorage } from "node:async_hooks";
import { EventEmitter } from "node:events";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import type { ServerApp } from "../../lib/application.ts";
import type { Logger } from "../../lib/logger.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import { deliverTo } from "../../lib/utils.ts";
import type { Response } from "../../server/hxplugins/response.ts";
import type { PluginConfig, PluginFactory, PluginHandler } from "../../server/hxplugins/types.ts";
import { CancelledBarcodes } from "./cancelled.ts";
import { reportFailure } from "./failures.ts";
import { type KeptCall, keepRequest } from "./kept-requests.ts";
import { Notices } from "./notices.ts";
import { openRequestLog, type RequestLogSettings } from "./request-log.ts";
import { signWith } from "./sign.ts";
import { type Credentials, SoapClient, type SoapClientOptions, whenNeeded } from "./soap/client.ts";
import { SoapError } from "./soap/soap-error.ts";
import { inTime, type Passage } from "./soap/transport.ts";

export type ServiceKey = "system" | "poskytovatel" | "poistenec" | "lieky" | "erecept" | "platby";

/** All plugins of an insurer have the same; those of the first one that needs him count. */
export interface InsurerSettings {
  /** Which set of service descriptions: "prod" or "test". */
  wsdlPath?: string;
  soap?: {
    socksHost?: string;
    socksPort?: number;
    /** In place of the addresses in the descriptions. */
    endpoint?: string;
    /** False takes any certificate, of test services only. */
    rejectUnauthorized?: boolean;
  };
  reqlog?: RequestLogSettings;
  /** While developing: the doctor and practice that the insurer's test services know. */
  forceIdentity?: { code: string; pzs: { code: string; vz: string } };
  /** How the insurers call the supplier of this software, and the record system. */
  dodavatelSW?: string;
  ehrSystem?: string;
  /** Milliseconds between two runs through the requests that wait. */
  recoveryPause?: number;
}

/** An identity's login at an insurer. */
interface Account extends Partial<Credentials> {
  /** 1: all services, 2: prescriptions alone. */
  enable?: number | string | boolean;
}

/** Hears of each insurer who goes or comes back: "stateChanged" with whether he answers. */
export const insurerEvents = new EventEmitter<{ stateChanged: [isOnline: boolean] }>();
// One listener for each insurer, and those of tests.
insurerEvents.setMaxListeners(0);

const RECHECK = 30_000;

/** A health insurer's web services, shared by all plugins of his. Each insurer is a subclass. */
export abstract class ZpWs {
  abstract readonly key: string;
  /** The insurer's name for the user. */
  abstract readonly zpCode: string;
  /**
   * The file of each service's description. The practice's own lie in its `config-pzs/wsdl/<key>/<set>`, ours in the folder
   * `wsdl/<set>` of the insurer.
   */
  protected abstract readonly files: { [service in ServiceKey]?: string };
  protected abstract readonly folder: string;
  /** Documents come gzip-compressed. */
  protected readonly useHtmlCompression: boolean = true;
  /** What the insurer calls his announcements. */
  protected readonly announcements: { operation: string; member: string } = {
    operation: "DajOznamyDZP",
    member: "OznamDZP",
  };

  isOnline = true;
  readonly notices = new Notices(this);
  #cancelled: CancelledBarcodes | undefined;
  /** Notes about prescriptions whose request has left, while the answer is awaited. */
  readonly underWay = new Set<string>();
  /** Not within the turn of the record whose close asks. */
  readonly #outside = AsyncLocalStorage.snapshot();
  readonly settings: PluginConfig<InsurerSettings>;
  readonly log: Logger;
  readonly #response: Response;
  /**
   * In whose name it is asked whether an insurer who was away is back: the last one whose login he took, or who found him
   * away. Windows that stay open over a restart of the server send no new login.
   */
  protected confirmed: SafeIdentity | undefined;
  /** By the file of their description: services that share one share its client too. */
  readonly #clients = new Map<string, () => Promise<SoapClient>>();
  #onExchange: SoapClientOptions["onExchange"];
  #recheck: NodeJS.Timeout | undefined;

  constructor(settings: PluginConfig<InsurerSettings>, response: Response, log: Logger) {
    this.settings = settings;
    this.log = log;
    this.#response = response;
  }

  get app(): ServerApp {
    return this.#response.app;
  }

  /** Where requests wait that could not be sent. */
  get recoveryFolder(): string {
    return this.settings.olvaPath(`${this.key}-recovery`);
  }

  get cancelled(): CancelledBarcodes {
    const file = () => this.settings.olvaPath("queuedb", `${this.key}-cancelled`);
    this.#cancelled ??= new CancelledBarcodes(file(), this.log, () => this.tellOpenCancellations());
    return this.#cancelled;
  }

  /** Windows ask what stays valid before a visit is cancelled. Without a response all of them hear it. */
  tellOpenCancellations(response?: Response): void {
    const payload = { insurer: this.key, barcodes: this.cancelled.open };
    if (response) response.hxToUI("OPEN_CANCELLATIONS", payload);
    else this.app.get("hxToUI")("OPEN_CANCELLATIONS", payload, null, deliverTo.toAll);
  }

  /** The client of a service; fails with a `SoapError` when its description can't be loaded. */
  protected async client(service: ServiceKey): Promise<SoapClient> {
    const file = this.files[service] ?? "";
    const load = this.#clients.get(file) ?? whenNeeded(() => this.#load(file));
    this.#clients.set(file, load);
    try {
      return await load();
    } catch (error) {
      const { message } = error as Error;
      this.log.error(`service ${service} of ${this.zpCode} can't be loaded: ${message}`);
      throw this.#named(new SoapError(message, { isHeldBack: true, isTechnical: true }));
    }
  }

  async #load(file: string): Promise<SoapClient> {
    const { hxIsProduction, wsdlPath = "prod", soap = {}, reqlog, eZdravie, olvaPath } = this.settings;
    const set = hxIsProduction ? wsdlPath : "test";
    this.#onExchange ??= openRequestLog(this.key, olvaPath("log", `${this.key}-req.log`), reqlog);
    const own = olvaPath("config-pzs", "wsdl", this.key, set, file);
    const path = existsSync(own) ? own : join(this.folder, "wsdl", set, file);
    const client = await SoapClient.create(path, {
      ...soap,
      rejectUnauthorized: set !== "test" || soap.rejectUnauthorized !== false,
      prepare: eZdravie ? signWith(eZdravie, this.log) : undefined,
      onExchange: this.#onExchange,
    });
    this.log.info(`${this.zpCode}: ${file} of the set "${set}" at ${client.address}`);
    return client;
  }

  #named(error: SoapError): SoapError {
    error.insurer = this.zpCode;
    return error;
  }

  /** Does what belongs behind the close that asks for it, and must not hold it up. */
  afterwards(work: () => Promise<void>): void {
    this.#outside(work).catch((error: Error) => {
      this.log.error({ err: error }, "what follows a close is left to the next run");
    });
  }

  /** A doctor by his key, with his login as it stands in the settings now. */
  identityOf(key: string): SafeIdentity | undefined {
    const config = this.app.get("pzsConfig");
    const login = Object.hasOwn(config, key) ? config[key]?.config?.[this.key] : undefined;
    if (!login) return undefined;
    return { ...config.getSafeIdentity(key), config: { [this.key]: login } as SafeIdentity["config"] };
  }

  accountOf(identity: SafeIdentity | undefined): Account {
    return (identity?.config?.[this.key] ?? {}) as Account;
  }

  /** Whether the identity has switched the services on; some want prescriptions alone. */
  isEnabled({ identity }: { identity?: SafeIdentity }, isPrescribing = false): boolean {
    const enable = Number(this.accountOf(identity).enable);
    return enable === 1 || (isPrescribing && enable === 2);
  }

  getUserToken(identity: SafeIdentity | undefined, service?: ServiceKey): object {
    if (!identity) throw new Error("missing identity to do eRecept call");
    const { dodavatelSW, ehrSystem, forceIdentity } = this.settings;
    const { code, vz } = forceIdentity?.pzs ?? identity.pzs;
    return {
      Login: this.accountOf(identity).username,
      DodavatelSW: dodavatelSW,
      KodNZ: code,
      KodVZ: vz,
      ...(service === "erecept" && { EHRSystem: ehrSystem }),
    };
  }

  /** The argument of a call in the identity's name. */
  request(service: ServiceKey, identity: SafeIdentity | undefined, input: object = {}): { Vstup: object } {
    return { Vstup: { TokenPouzivatela: this.getUserToken(identity, service), ...input } };
  }

  /** Sends a request with the identity's login; gives the output, null when there is none, or fails with a `SoapError`. */
  async send<Output>(
    service: ServiceKey,
    operation: string,
    identity: SafeIdentity,
    request: object,
    passage: Passage = { hasLeft: false },
  ): Promise<Output | null> {
    try {
      const client = await inTime(this.client(service), passage);
      const { username = "", password = "" } = this.accountOf(identity);
      const token = client.token({ username, password });
      const answer = await client.call<{ Vystup?: Output } | null>(operation, request, token, passage);
      return answer && "Vystup" in answer ? (answer.Vystup ?? ({} as Output)) : null;
    } catch (error) {
      throw this.#named(error as SoapError);
    }
  }

  /**
   * Asks for something and learns by it whether the insurer answers. Nothing comes of an operation that he does not
   * offer. With `keepFor` (minutes) a request that can't reach him is sent later.
   */
  async ask<Output>(
    service: ServiceKey,
    operation: string,
    identity: SafeIdentity | undefined,
    input: object = {},
    keepFor = 0,
  ): Promise<Output | null | undefined> {
    const request = this.request(service, identity, input);
    if (!identity || !this.files[service]) return undefined;
    try {
      if (!(await this.client(service)).offers(operation)) return undefined;
      const output = await this.send<Output>(service, operation, identity, request);
      this.confirmed = identity;
      return output;
    } catch (error) {
      const failure = error as SoapError;
      if (!failure.isLoginRefused) this.confirmed ??= identity;
      this.checkIfOnline(failure);
      if (keepFor) this.repeatCall(failure, { action: operation, data: request, ttl: keepFor, identity });
      throw failure;
    }
  }

  /** An insurer's document; null when there is none or it can't be read. */
  decodeHtml(text: string | null | undefined, asBase64 = false): string | null {
    if (!text) return null;
    if (!this.useHtmlCompression && asBase64) return text;
    try {
      const packed = new Uint8Array(Buffer.from(text, "base64"));
      const content = Buffer.from(this.useHtmlCompression ? gunzipSync(packed) : packed);
      return content.toString(asBase64 ? "base64" : "utf8");
    } catch (error) {
      this.log.error(`a document of ${this.zpCode} can't be read: ${(error as Error).message}`);
      return null;
    }
  }

  /** At the login: fails with what the user has to know; else the insurer's announcements follow. */
  async doStatusCheck(identity: SafeIdentity, response: Response): Promise<void> {
    let reason = "odstávka";
    let isRefused = false;
    try {
      const request = this.request("system", identity);
      const state = await this.send<{ JeOnline?: boolean }>("system", "DajStavSystemu", identity, request);
      if (state?.JeOnline !== false) reason = "";
    } catch (error) {
      const { text, isLoginRefused } = error as SoapError;
      reason = text;
      isRefused = isLoginRefused;
    }
    // Else nobody would ask whether he is back, and what waits for him would wait until the next login.
    if (!isRefused) this.confirmed ??= identity;
    this.setIsOnline(!reason);
    if (reason) throw new Error(`Server je nedostupný: ${reason}`);
    this.confirmed = identity;
    void this.#announce(identity, response);
  }

  async #announce(identity: SafeIdentity, response: Response): Promise<void> {
    const { operation, member } = this.announcements;
    try {
      const input = { FormaVystup: "API" };
      const output = await this.ask<{ [member: string]: string }>("system", operation, identity, input);
      const html = this.decodeHtml(output?.[member]);
      if (html)
        response.send((msg) => msg.text(`oznamy ${this.zpCode}`).html(html), `${this.zpCode}|zp_oznam`);
    } catch (error) {
      reportFailure(response, error as Error, "status");
    }
  }

  /** Why the insurer does not take a doctor for valid at a practice; null when he does. */
  async doOverLekara(
    identity: SafeIdentity,
    doctor: string,
    practice: string,
    date?: string,
  ): Promise<string | null> {
    const Datum = date;
    const ask = (operation: string, input: object) =>
      this.ask<{ StavLekaraPZS?: string }>("poskytovatel", operation, identity, input);
    const KodPZS = practice.slice(0, 6);
    const answer = await ask("OverLekaraPZS", { KodPZS, KodLekara: doctor, Datum });
    await ask("OverNizsiuZlozku", { KodNZ: practice, Datum });
    await ask("OverUvazokLekara", { KodNZ: practice, KodLekara: doctor, Datum });
    const state = answer?.StavLekaraPZS;
    return !state || state === "JePlatny" ? null : state;
  }

  /** Keeps a call for later when it never reached the insurer; true when it does. */
  repeatCall(error: SoapError, call: KeptCall): boolean {
    const isKept = error.isUnreachable || error.isHeldBack;
    if (isKept) keepRequest(this.recoveryFolder, call);
    return isKept;
  }

  setIsOnline(isOnline: boolean): void {
    if (isOnline === this.isOnline) return;
    this.isOnline = isOnline;
    this.#response.status(`${this.zpCode} online`, isOnline);
    insurerEvents.emit("stateChanged", isOnline);
    clearInterval(this.#recheck);
    if (!isOnline) this.#recheck = setInterval(() => void this.#checkAgain(), RECHECK).unref();
  }

  /** What a failed call says about the insurer. One that nobody answered says nothing. */
  checkIfOnline(error?: SoapError): boolean {
    if (!error) return true;
    this.log.error(`${this.zpCode}: ${error.stack}`);
    if (error.isUnanswered || error.isHeldBack) return this.isOnline;
    this.setIsOnline(!error.isUnreachable);
    return !error.isUnreachable;
  }

  async #checkAgain(): Promise<void> {
    const identity = this.confirmed;
    if (!identity || this.isOnline) return;
    const isBack = await this.isBack(identity);
    this.setIsOnline(isBack);
  }

  protected async isBack(identity: SafeIdentity): Promise<boolean> {
    try {
      const request = this.request("system", identity);
      const state = await this.send<{ JeOnline?: boolean }>("system", "DajStavSystemu", identity, request);
      return state?.JeOnline === true;
    } catch (error) {
      // His password has changed: the next login brings another name to ask in.
      if ((error as SoapError).isLoginRefused) this.confirmed = undefined;
      return false;
    }
  }
}

type InsurerFactory = (...given: ConstructorParameters<typeof ZpWs>) => ZpWs;

/** One object for all plugins of an insurer, with the settings of the first that asks for it. */
export function sharedBy(
  Insurer: new (...given: ConstructorParameters<typeof ZpWs>) => ZpWs,
): InsurerFactory {
  let shared: ZpWs | undefined;
  return (...given) => {
    shared ??= new Insurer(...given);
    return shared;
  };
}

/** A plugin that does one kind of work with an insurer. */
export const pluginOf =
  (insurer: InsurerFactory, handlerOf: (ws: ZpWs) => PluginHandler): PluginFactory<InsurerSettings> =>
  (settings, response, log) =>
    handlerOf(insurer(settings, response, log));
