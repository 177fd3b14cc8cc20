/*
 * Asks the data server for month closings, patient lists, code systems and reports. Most requests
 * are handed as functions to orReport, with a name under which a failure is told, and then answer
 * with undefined; the last two go through orErr instead. Only postMonthContext is bare, so its
 * failure rejects towards the caller, while fetchMonthContext wraps that same call.
 */
import { orReport } from "../../features/errors.ts";
import { orErr } from "./api-helpers.ts";
import { apiAs, apiS, type Query } from "./endpoint.ts";
import { hxRebuildInfo } from "./hx-admin.ts";
import { fetchCodeSystemItems } from "./hx-codesystem.ts";

/** Under which the failures of a closing are told. */
export const closing = "uzavierka";

export const postRemoteDavka = (
  zp: string,
  refDate: string,
  action: string,
  config?: object,
  identity?: string,
) =>
  orReport("postRemoteDavka", () =>
    apiAs(identity).post(["months", "remoteDavka"], { zp, refDate, action, config, speakToUi: true }),
  );

/** Calculates a month, or closes it, for the practice in which the identity works. That takes up to minutes. */
export const postMonthContext = (
  contextId: string,
  refDate: string,
  close?: boolean,
  reset?: boolean,
  faOpts?: object,
  serveBundle?: boolean,
  debugSessionIds?: readonly string[],
  identity?: string,
): Promise<unknown> =>
  apiAs(identity).post(["months", close ? "finishContext" : "makeContext"], {
    contextId,
    refDate,
    reset,
    serveBundle,
    close,
    config: { faOpts, debugSessionIds },
  });

/**
 * The answer sits under `davka`, so even an empty one differs from the undefined of a failure.
 */
export const fetchMonthContext = (
  ...asked: Parameters<typeof postMonthContext>
): Promise<{ davka: unknown } | undefined> =>
  orReport(closing, async () => ({ davka: await postMonthContext(...asked) }));

export const fetchConfigPzsUsers = () =>
  orReport(closing, async () => ({ "config-pzs": await apiS.get(["customs", "config-pzs-users"]) }));

/**
 * `allowWrite` becomes 0 only when the query leaves it undefined; a null is passed on as it is.
 */
export const fetchTestHr = ({
  examinedFrom,
  examinedUntil,
  procedure,
  billTo,
  patientId,
  allowWrite = 0,
}: Query) =>
  orReport(closing, () =>
    apiS.get(["hrs", "test"], { examinedFrom, examinedUntil, procedure, billTo, patientId, allowWrite }),
  );

/**
 * Names the fields one by one, so whatever else the query holds is not sent.
 */
export const fetchPatientQuery = (query: Query) => {
  const { examinedFrom, examinedUntil, bornFrom, bornUntil, billTo, kapit, nonsk } = query;
  return orReport(closing, async () => ({
    patients: await apiS.get(["patients", "query"], {
      examinedFrom,
      examinedUntil,
      bornFrom,
      bornUntil,
      billTo,
      kapit,
      nonsk,
    }),
  }));
};

export const fetchCodesystemBulk = (
  entities: readonly string[],
): Promise<{ [codeSystem: string]: { [code: string]: unknown } } | undefined> =>
  orReport(closing, async () => {
    // The Set keeps the first of each name: ["a", "b", "a"] becomes ["a", "b"].
    const entity = [...new Set(entities)];
    // Without entities no request is made, and the empty object still differs from the undefined
    // of a failure.
    return entity.length ? fetchCodeSystemItems(entity) : {};
  });

export const fetchAmbulantnaKniha = (query: Query) => {
  const { examinedFrom, examinedUntil, filterSections, billTo, hrState, patientId, ownerId } = query;
  return orReport("fetchPatient", async () => ({
    hrs: await apiS.get(["hrs", "query"], {
      examinedFrom,
      examinedUntil,
      filterSections,
      billTo,
      hrState,
      patientId,
      ownerId,
      enrich: 1,
    }),
  }));
};

/**
 * Passes the query on whole, unlike the requests above that pick their fields.
 */
export const fetchPrehladyAmbulancie = (query: Query) =>
  orReport("fetchPrehladyAmbulancie", () => apiS.get(["dashboard", "xlsx-report"], query));

export const hxBuildPatientInfo = () => orErr(hxRebuildInfo);

/**
 * The date is the moment of the call in UTC, and `isSure` stays false unless the caller sets it.
 */
export const hxPatchSequenceChangeVars = (
  sequenceName: string,
  pattern: string,
  sequenceResult: string,
  isSure = false,
) =>
  orErr(() =>
    apiS.patch<{ result: string; next: string; behindTyped?: string }>("sequences", {
      query: { sequenceName, sequenceResult, pattern, date: new Date().toISOString(), isSure },
    }),
  );
