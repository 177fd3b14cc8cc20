import type { RemoteContext } from "../../../lib/rest/index.ts";
import { hrStates, hrTypes } from "../../../shared/cs.ts";
import type { Hr } from "../../../shared/types/record.ts";

interface CloseLog {
  logClose?: object[];
}

/** While closing is being examined, notes saves that look wrong in the record itself. None is refused. */
export async function noteStrangeSave({ app, args, options }: RemoteContext): Promise<void> {
  if (app.get("dbgState") !== "true") return;
  const record = args["data"] as Hr & CloseLog;
  if (record["grantSave"] === 1) {
    const isEmpty = Object.keys(record.data ?? {}).length < 2;
    if (record.state !== hrStates.closed || !isEmpty) return;
    record.logClose = [...(record.logClose ?? []), { u: options.identity, msg: "empty data" }];
    return;
  }
  const stored = await app.models.hr.findById(String(args["fk"]));
  if (stored?.state !== hrStates.closed || !record.logClose) return;
  record.logClose.push({ ts: new Date().toISOString(), msg: "saved after closed!" });
}

/** Without its type nobody could tell which record is to be hidden. */
export function askForType({ args }: RemoteContext): void {
  const filter = args["filter"] as { fields?: string | string[] } | undefined;
  if (filter?.fields?.length) filter.fields = [filter.fields, "type"].flat();
}

/** Accounting documents are for doctors and administrators. */
export async function hideAccounting(ctx: RemoteContext): Promise<void> {
  if (!(await maySeeAccounting(ctx))) {
    ctx.result = (ctx.result as Hr[]).filter(({ type }) => type !== hrTypes.accountingDocument);
  }
}

async function maySeeAccounting({ app, options }: RemoteContext): Promise<boolean> {
  const userId = options.accessToken?.userId;
  // The access control is off: a call of the server's own tools.
  if (!userId) return true;
  const { account } = app.models;
  if (!options.identity) return account.hasRole(userId, "admin");
  return account.hasAnyRole(await account.getById(userId), options.identity, ["admin", "lekar"]);
}

/** The patient comes with what the caller's identity knows of him. */
export async function addOwnInfo(ctx: RemoteContext): Promise<void> {
  const patient = ctx.result as { code: string; "@my"?: object } | undefined;
  if (!patient) return;
  patient["@my"] = await ctx.app.models.patientInfo.getMergedInfo(ctx.options.identity, patient.code);
}
