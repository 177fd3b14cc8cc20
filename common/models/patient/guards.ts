import type { RemoteContext } from "../../../lib/rest/index.ts";
import { hrStates } from "../../../shared/cs.ts";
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

/** The patient comes with what the caller's identity knows of him. */
export async function addOwnInfo(ctx: RemoteContext): Promise<void> {
  const patient = ctx.result as { code: string; "@my"?: object } | undefined;
  if (!patient) return;
  patient["@my"] = await ctx.app.models.patientInfo.getMergedInfo(ctx.options.identity, patient.code);
}
