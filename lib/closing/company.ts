import type { ServerApp } from "../application.ts";
import { ConfigHelper } from "../practice/config-helper.ts";
import type { PriceBuilders } from "../practice/price-lists.ts";
import type { ConfigEntry, PzsConfig } from "../practice/types.ts";
import { parsePzsKodFromIdentity } from "../utils.ts";
import type { Company } from "./types.ts";

const practiceOf = (key: string | undefined): string => parsePzsKodFromIdentity(key) || "";

/** A practice that the settings lack, or that has no IČO, goes with the first company. */
function icoOf(config: PzsConfig, key: string | undefined): string {
  const practice = practiceOf(key);
  const own = Object.hasOwn(config, practice) ? config[practice]?.ico : undefined;
  return String(own || firstIco(config));
}

function firstIco(config: PzsConfig): string | number {
  return Object.entries(config).find(([key, { ico }]) => ico && !key.includes("@"))?.[1].ico ?? "";
}

/** In which somebody works: a higher unit only hands its settings on. */
export function practicesOf(config: PzsConfig): [string, ConfigEntry][] {
  const used = new Set(Object.values(config).map(({ pzs }) => pzs));
  return Object.entries(config).filter(([key]) => used.has(key));
}

/** Practices that were the company's until the IČO of one of the two was corrected. */
function partedFrom(config: PzsConfig, ico: string): ConfigEntry[] {
  const practices = practicesOf(config).map(([, practice]) => practice);
  const own = practices.filter((practice) => String(practice.ico) === ico);
  const isFormer = ({ formerIcos }: ConfigEntry, other: unknown) => formerIcos?.includes(String(other));
  return practices.filter(
    (other) => !own.includes(other) && (isFormer(other, ico) || own.some((one) => isFormer(one, other.ico))),
  );
}

/** Price lists as the whole server has them, but asked for once a run: one that can't be loaded is not tried again. */
class CompanyConfig extends ConfigHelper {
  readonly #shared: ConfigHelper;
  readonly #asked = new Map<string, Promise<PriceBuilders | undefined>>();

  constructor(app: ServerApp, shared: ConfigHelper) {
    super(app);
    this.#shared = shared;
  }

  override getPriceBuilders(identity: string): Promise<PriceBuilders | undefined> {
    const asked = this.#asked.get(identity) ?? this.#shared.getPriceBuilders(identity);
    this.#asked.set(identity, asked);
    return asked;
  }
}

/** The entries of one company, with the operations of the whole. */
function entriesOf(config: PzsConfig, ico: string): PzsConfig {
  const entries = Object.fromEntries(Object.entries(config).filter(([key]) => icoOf(config, key) === ico));
  for (const operation of ["getSafeIdentity", "getPriceBuilders"] as const)
    Object.defineProperty(entries, operation, { value: config[operation], enumerable: false });
  return entries as PzsConfig;
}

/**
 * The company in whose practice the identity works. One server may serve several: each claims its own work, and closes
 * its own months.
 */
export function companyOf(app: ServerApp, identity: string | undefined): Company {
  const config = app.get("pzsConfig");
  const ico = icoOf(config, identity);
  const pzsConfig = entriesOf(config, ico);
  const own: ServerApp = Object.create(app, {
    get: { value: (key: string) => settings[key] ?? app.get(key) },
  });
  const configHelper = new CompanyConfig(own, app.get("configHelper"));
  const settings: { [key: string]: unknown } = { pzsConfig, configHelper };
  return {
    ico,
    app: own,
    configHelper,
    pzsConfig,
    parted: partedFrom(config, ico),
    owns: (ownerId) => icoOf(config, ownerId) === ico,
    ownsInvoice: ({ header }) => {
      const issuer = String(header?.from?.["ico"] ?? "");
      const entries = Object.values(config);
      const holder =
        entries.find((entry) => entry.ico && String(entry.ico) === issuer) ??
        entries.find((entry) => entry.ico && entry.formerIcos?.includes(issuer));
      return String(holder?.ico ?? firstIco(config)) === ico;
    },
  };
}
