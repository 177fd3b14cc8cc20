/*
 * Answers questions about practices, doctors, payers, invoices and price lists out of one
 * configuration object, `pzsConfig`, which is fetched from the app anew at each use. Its keys tell
 * two kinds of entries apart: those with "@" are doctors' identities, the others are practices.
 * Most lookups pass through the same few private filters and give undefined, null or an empty
 * value for what isn't configured. The state that changes here is the store of price builders,
 * kept together with the settings they were made of, so that a change of settings leads to a new
 * load.
 */
import { isDeepStrictEqual } from "node:util";
import { jeSpecialista } from "../../shared/clever-utils.ts";
import { care, specsKapitujuce } from "../../shared/cs.ts";
import { specializationsOf } from "../../shared/odbornost.ts";
import type { ServerApp } from "../application.ts";
import { createLogger } from "../logger.ts";
import { makeHxError } from "../utils.ts";
import type { PriceBuilders } from "./price-lists.ts";
import type { ConfigEntry, Payer, PosudkovyLekar, PracticeSettings, PzsConfig } from "./types.ts";

declare module "../application.ts" {
  interface Settings {
    configHelper: ConfigHelper;
  }
}

/** Who issues an invoice. */
export interface Dodavatel {
  name?: string;
  address?: string;
  city?: string;
  psc?: string;
  ico: string | number;
  dic: string;
  icdph: string;
  [contact: string]: unknown;
}

/**
 * Blocks that belong to no particular payer stand under "0".
 */
type Blocks = { [payer: string]: { [blockId: string]: unknown } };

/**
 * Makes a shallow copy: null and undefined become "", while 0 and false stay, and nested objects
 * are left as they are.
 */
const nullsToText = <T extends object>(record: T): T =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, value ?? ""])) as T;

const isIdentity = (key: string): boolean => key.includes("@");
const lastThree = (text: string): string => text.slice(-3);

/** Answers questions about the practice from the configuration as it stands at the moment of the call. */
export class ConfigHelper {
  readonly #app: ServerApp;
  readonly #options: Blocks;
  readonly #priceBuilders: { [identityKey: string]: PriceBuilders } = {};
  /** The settings that each of them was made of. */
  readonly #priceLists: { [identityKey: string]: PracticeSettings["cenniky"] } = {};
  readonly #log = createLogger("config-helper");

  constructor(app: ServerApp, options: Blocks = {}) {
    this.#app = app;
    this.#options = options;
  }

  get pzsConfig(): PzsConfig {
    return this.#app.get("pzsConfig");
  }

  /**
   * The check for an own key keeps a code such as "constructor" from finding an inherited member.
   */
  #entry(key: string | undefined): ConfigEntry | undefined {
    return key !== undefined && Object.hasOwn(this.pzsConfig, key) ? this.pzsConfig[key] : undefined;
  }

  /** His file may correct the code in its name, which his records keep. */
  #codeOf(identityKey: string): string {
    return this.#entry(identityKey)?.code || identityKey;
  }

  #identities(): [string, ConfigEntry][] {
    return Object.entries(this.pzsConfig).filter(([key]) => isIdentity(key));
  }

  #practices(): [string, ConfigEntry][] {
    return Object.entries(this.pzsConfig).filter(([key]) => !isIdentity(key));
  }

  /**
   * An empty payer reads the blocks of "0", but a named payer who lacks the block does not fall
   * back to them.
   */
  getBlock(payer: string | undefined, blockId: string): unknown {
    const block = this.#options[payer || "0"]?.[blockId];
    if (block === undefined) this.#log.debug(`missing config for ${payer || "0"}/${blockId}`);
    return block;
  }

  /**
   * Without `keys` come all identities, with an empty list none; keys that aren't configured are
   * left out silently.
   */
  getAllLekarIdentities(keys?: string[]): { [identityKey: string]: ConfigEntry } {
    return Object.fromEntries(this.#identities().filter(([key]) => !keys || keys.includes(key)));
  }

  getCare(): number | undefined {
    return this.#identities()[0]?.[1].care;
  }

  /**
   * A doctor whose `care` isn't set counts as standard, because undefined differs from both
   * excluded kinds. With no doctors at all the answer is false.
   */
  hasStandardLekar(): boolean {
    return this.#identities().some(([, { care: kind }]) => kind !== care.LSPP && kind !== care.specialista);
  }

  hasSpecialistaLekar(): boolean {
    return this.#identities().some(([key]) => this.jeLekarSecialista(key));
  }

  faNeedsSpecialnePolozky(): boolean {
    return this.hasStandardLekar();
  }

  faNeedsKap(): boolean {
    return this.hasStandardLekar();
  }

  faNeedsSpad(): boolean {
    return !this.faNeedsKap();
  }

  /** General doctors bill the social insurance for sick leaves; others do when the settings name it as a payer. */
  faNeedsSocPoist(ico: string | number | undefined): boolean {
    return this.hasStandardLekar() || Boolean(this.getPzsConfigByIco(ico)?.config?.zp?.["soc"]);
  }

  /** The doctor's name, or in short the surname with the ends of both codes: "Vzor [020@001]". */
  getLekarNameFromCode(identityKey: string | undefined, short = false): string | undefined {
    const name = this.#entry(identityKey || undefined)?.name;
    if (!short || !name || !identityKey) return name;
    // "MUDr. Ján Vzor, PhD." loses its comma and then the words with a dot, so "Ján" and "Vzor"
    // remain and the last one is taken. If nothing remains, the whole name serves as the surname.
    const words = name
      .replace(",", " ")
      .split(" ")
      .map((word) => word.trim())
      .filter((word) => word && !word.includes("."));
    const surname = words.at(-1) ?? name;
    const parts = identityKey.split("@");
    return parts.length === 2 ? `${surname} [${parts.map(lastThree).join("@")}]` : surname;
  }

  getPzsIdFromIco(): string | undefined {
    return Object.keys(this.pzsConfig)[0];
  }

  getSequencePatternForIco(ico: string | number | undefined, sequenceId: string): string | undefined {
    return this.getPzsConfigByIco(ico)?.sequences?.[sequenceId]?.pattern;
  }

  getSequencePattern(pzsCode: string, sequenceId: string): string | undefined {
    return this.#entry(pzsCode)?.sequences?.[sequenceId]?.pattern;
  }

  /** Loads the price lists of all identities, or of one; fails when one of them is missing. */
  async warmupPriceBuilders(onlyIdentity?: string): Promise<void> {
    // Loads one after another and stops at the first failure. An `onlyIdentity` that isn't
    // configured matches nothing and ends without an error.
    for (const [key] of this.#identities()) {
      if (onlyIdentity && key !== onlyIdentity) continue;
      this.#log.debug(`getPriceBuilders for '${key}'`);
      const builders = await this.getPriceBuilders(key);
      // Undefined means that loading threw, and the cause went to the console; builders that came
      // with `_hasError` carry their own notes for the message below.
      if (!builders) throw makeHxError(`lekár: ${key}. cenníky sa nepodarilo načítať`);
      if (builders._hasError) {
        const notes = builders._info.map(
          ({ zp, msg }) => `${msg instanceof Error ? msg.message : msg}, ZP: ${zp}`,
        );
        throw makeHxError(`lekár: ${key}. ${notes.join(", ")}`);
      }
    }
  }

  /**
   * Hands out the live store, not a copy. It has only identities already loaded without an error,
   * and doesn't compare them with the present settings.
   */
  getCachedPriceBuilders(): { [identityKey: string]: PriceBuilders } {
    return this.#priceBuilders;
  }

  /** Kept once they loaded without an error, until the doctor's price lists are set otherwise. */
  async getPriceBuilders(identityKey: string): Promise<PriceBuilders | undefined> {
    const known = this.#priceBuilders[identityKey];
    const lists = this.#entry(identityKey)?.config?.cenniky;
    // The comparison is by content, so an equal but newly read configuration doesn't cause a
    // reload. The remembered lists are a reference: a change made inside the same object would
    // compare equal and go unnoticed, so settings have to be replaced as a whole.
    if (known && isDeepStrictEqual(lists, this.#priceLists[identityKey])) return known;
    try {
      const builders = await this.pzsConfig.getPriceBuilders(identityKey);
      // Builders with an error are still returned, so that the caller can read their notes, but
      // the next call loads again.
      if (!builders._hasError) {
        this.#priceBuilders[identityKey] = builders;
        this.#priceLists[identityKey] = lists;
      }
      return builders;
    } catch (error) {
      console.log(error);
      return undefined;
    }
  }

  /**
   * The answer is the same for every identity: the number of the first practice, or "" when there
   * is none.
   */
  getIcoFromIdentity(_identity?: string): string {
    return String(this.#practices()[0]?.[1].ico ?? "");
  }

  getOdbornyZastupcaKod(): string | false {
    return this.getPzsConfigByIco(this.getIcoFromIdentity())?.odborny_zastupca_kod ?? false;
  }

  getPzsConfigByIco(ico: string | number | undefined): ConfigEntry | undefined {
    if (ico === undefined) return undefined;
    // Both sides are compared as text, so 12345678 finds "12345678". Without the `in` check an
    // entry that has no `ico` would match the text "undefined". Of duplicates the first wins.
    return this.#practices().find(([, entry]) => "ico" in entry && String(entry.ico) === String(ico))?.[1];
  }

  getPzsConfigByPzsId(pzsCode: string): ConfigEntry | undefined {
    return isIdentity(pzsCode) ? undefined : this.#entry(pzsCode);
  }

  /**
   * Undefined means an unknown practice; a known one without this setting gives an empty object.
   */
  getPosudkovyLekar(pzsCode: string): PosudkovyLekar | undefined {
    const practice = this.getPzsConfigByPzsId(pzsCode);
    return practice && nullsToText(practice.config?.zp?.["soc"]?.posudkovyLekar ?? {});
  }

  getDodavatel(ico: string | number | undefined): Dodavatel | undefined {
    const practice = this.getPzsConfigByIco(ico);
    if (!practice) return undefined;
    // These are copied only where the practice has the key, so an invoice can tell a missing
    // contact from an empty one.
    const contacts = ["tel", "fax", "email", "bank", "iban", "swift", "authority"];
    return {
      name: practice["reg_name"] as string,
      address: practice["reg_street"] as string,
      city: practice["reg_city"] as string,
      psc: practice["reg_zip"] as string,
      ico: practice.ico ?? "",
      dic: (practice["dic"] as string | undefined) ?? "",
      icdph: (practice["icdph"] as string | undefined) ?? "",
      ...Object.fromEntries(contacts.filter((key) => key in practice).map((key) => [key, practice[key]])),
    };
  }

  getOdberatelZP(ico: string | number | undefined, payer: string): Payer | undefined {
    const practice = this.getPzsConfigByIco(ico);
    return practice && nullsToText(practice.config?.zp?.[payer] ?? {});
  }

  getOdberatelSocPoist(ico: string | number | undefined): Payer | undefined {
    return this.getOdberatelZP(ico, "soc");
  }

  jeZpBezFaktury(insurer: string, identityKey: string): boolean | undefined {
    return this.#entry(identityKey)?.config?.cenniky?.[insurer]?.bezfaktury;
  }

  /**
   * Goes by the corrected code where the entry has one, and takes the first specialization when
   * there are several.
   */
  getLekarSpecialization(identityKey: string | undefined): string | null {
    if (!identityKey) return null;
    const { specialization } = this.#entry(identityKey) ?? {};
    return specializationsOf({ specialization, code: this.#codeOf(identityKey) })[0] ?? null;
  }

  jeLekarKapitujuci(identityKey: string | undefined): boolean {
    const specialization: string | null = this.getLekarSpecialization(identityKey);
    return specsKapitujuce.some((code) => code === specialization);
  }

  jeLekarSecialista(identityKey: string): boolean {
    return jeSpecialista(this.#codeOf(identityKey), this.#entry(identityKey)?.care);
  }
}

/**
 * Without `options` every block counts as missing.
 */
export const createConfigHelper = (app: ServerApp, options?: Blocks): ConfigHelper =>
  new ConfigHelper(app, options);
