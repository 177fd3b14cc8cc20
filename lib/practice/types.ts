import type { PriceBuilders } from "./price-lists.ts";
import type { LabDefinitions } from "./remote-configs.ts";
import type { SummaryConfig } from "./summary-config.ts";

/** User name to role names ("admin", "lekar", "sestra", "recepcia"). */
export type AccountRoles = { [username: string]: string[] };

/** Who pays an invoice. */
export interface Payer {
  name?: string;
  address?: string;
  city?: string;
  psc?: string;
  ico?: string;
  dic?: string;
  icdph?: string;
  contractId?: string;
  contractDate?: string;
  /** Insured persons in the catchment area, and the lump sum for each. */
  spadCount?: number | string;
  spadPausal?: number | string;
  posudkovyLekar?: PosudkovyLekar;
  [key: string]: unknown;
}

/** The assessing doctor of the social insurance. */
export interface PosudkovyLekar {
  kod?: string;
  sn?: string;
  cenaBodu?: number | string;
  ico?: string;
  meno?: string;
  pobocka?: string;
}

export interface PriceListEntry {
  src?: string;
  /** No price list for this payer. */
  nosync?: boolean;
  /** "name=value;..." as configured, or already a map. */
  params?: string | { [name: string]: number };
  /** This insurer gets no invoice. */
  bezfaktury?: boolean;
}

/** Settings of an identity, with those of its practice below them. */
export interface PracticeSettings {
  zp?: { [payer: string]: Payer };
  cenniky?: { [payer: string]: PriceListEntry };
  /** In an identity's file: what differs in its practice's lists. `cenniky` would take the place of all of them. */
  cennikyVlastne?: { [payer: string]: PriceListEntry };
  vzory?: { sources?: string };
  [key: string]: unknown;
}

export interface SequenceSetting {
  pattern?: string;
  label?: string;
  accountingDoc?: boolean;
}

/** A practice (key: its PZS code) or a doctor identity in it (key: doctor code, "@", PZS code). */
export interface ConfigEntry {
  /** Of an identity: the one in its key, unless its file corrects it. */
  code: string;
  name?: string;
  accounts?: AccountRoles;
  admins?: string[];
  config?: PracticeSettings;
  /** Identities: the PZS code of their practice. */
  pzs?: string;
  specialization?: string;
  care?: number;
  /** Practices. */
  ico?: string | number;
  /** Which it had before it was corrected: closed months and invoices name them. */
  formerIcos?: string[];
  sequences?: { [id: string]: SequenceSetting };
  odborny_zastupca_kod?: string;
  /** How the national e-health system knows them. */
  eZdravie?: {
    /** Identities: the doctor's own id, and his specialisation there. */
    zdravotnyPracovnik?: string;
    specializacia?: string;
    specializaciaText?: string;
    /** How sensitive his records are: 3 when missing. */
    citlivostVysetrenia?: number;
    /** Practices: the id of the department. */
    odbornyUvar?: string;
  };
  [key: string]: unknown;
}

export type LabTables = { def: LabDefinitions; map: { medirex: { [testId: string]: string } } };

/** An identity as it leaves the configuration: without accounts and passwords, with its practice in `pzs`. */
export interface SafeIdentity extends Omit<Partial<ConfigEntry>, "accounts" | "admins" | "pzs"> {
  /** Under which the configuration knows it. */
  key?: string;
  pzs: Partial<ConfigEntry>;
  eZdravie?: ConfigEntry["eZdravie"];
  config: PracticeSettings & { cfgLabDef: LabTables | false; cfgSumar: SummaryConfig };
}

export interface PzsOperations {
  getSafeIdentity(key: string): SafeIdentity;
  getPriceBuilders(identityKey: string): Promise<PriceBuilders>;
}

/** All practices, then all identities, by key. Walking it yields these entries only. */
export type PzsConfig = { [key: string]: ConfigEntry } & PzsOperations;

/** User name to identity key to the roles there. */
export type PzsAccount = { [username: string]: { [identityKey: string]: { roles: string[] } } };

declare module "../application.ts" {
  interface Settings {
    pzsConfig: PzsConfig;
    pzsAccount: PzsAccount;
  }
}
