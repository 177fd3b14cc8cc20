/** What the definitions read of the application around the record. In a worker there is none of it. */
import type { AppDataProvider } from "../editor-interface.ts";

/** A section, a field or an editor. */
export interface AppDataSource {
  getAppData(key: string): AppDataProvider;
}

export interface IdentityInfo {
  specialization?: string;
  code?: string;
  config?: {
    /** Restrictions of prescribing that this doctor needs no recommendation for. */
    prescrObmedzenia?: string[];
    receiptDocument?: { id: { [key: string]: string }; label: string }[];
  };
  pzs?: { sequences?: { [id: string]: { label: string; pattern: string; accountingDoc?: boolean } } };
}

export function identityInfo(source: AppDataSource): IdentityInfo {
  return source.getAppData("currentUserIdentity")()?.info ?? {};
}

/** The record being edited. */
export function sessionModel(source: AppDataSource): { time?: string | Date; billTo?: string | number } {
  return source.getAppData("sessionModel")() ?? {};
}
