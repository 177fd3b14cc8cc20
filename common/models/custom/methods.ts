/*
 * Declares the REST routes of the custom model: maintenance, the debug state, imports, OpenPGP and
 * the open part of the practice's configuration. The handlers do little themselves; they check
 * what the declared arguments leave open and pass the work to a neighbouring module, an operation
 * of the model or the application's settings. The model takes the exports of this module as a
 * whole, so an export added here reaches it too.
 */
import { runOpenPgpBeside } from "../../../lib/open-pgp/index.ts";
import type { ConfigHelper } from "../../../lib/practice/config-helper.ts";
import type { ConfigEntry } from "../../../lib/practice/types.ts";
import { arg, badRequest, method } from "../../../lib/rest/index.ts";
import { readBundlesMeta } from "./bundles-meta.ts";
import { fixModels as fix } from "./fix-models.ts";
import { importData as doImport } from "./import-data.ts";

export const rebuildViews = method({
  route: "GET /rebuild-views",
  access: "account:admin",
  handler: async (_args, { app, req }) => {
    // Awaited but not returned, so the route answers without a body's worth of result; the request
    // goes along so that the window that asked can follow the progress.
    await app.models.custom.runMaintenance("rebuild-views", null, req);
  },
});

export const fixModels = method({
  route: "POST /fix-models",
  access: "account:admin",
  handler: (_args, { app, req }) => fix(app, req),
});

export const dbgStateGet = method({
  route: "GET /dbgState",
  handler: (_args, { app }) => ({ dbgState: app.get("dbgState") ?? "false" }),
});

export const dbgStateSet = method({
  route: "POST /dbgState",
  access: "account:admin",
  accepts: { state: arg.string() },
  handler: ({ state }, { app }) => {
    app.set("dbgState", state);
    return { dbgState: state };
  },
});

export const importData = method({
  route: "POST /import-data",
  accepts: { file: arg.files(), type: arg.string(), params: arg.object().optional() },
  handler: async ({ file: [file], type, params }, call) => {
    // The files come as a list, of which the first is imported and further ones are ignored; an
    // empty list ends here.
    if (!file) throw badRequest("file is a required argument");
    return doImport(type, file, params, call);
  },
});

/** For windows whose browsers can't do it themselves. */
export const openPgp = method({
  route: "POST /open-pgp",
  accepts: {
    encrypt: arg.string().optional(),
    decrypt: arg.string().optional(),
    password: arg.string(),
  },
  handler: async ({ encrypt, decrypt = "", password }) => {
    // Only an absent `encrypt` leads to decryption, so `encrypt` wins when a request brings both.
    const task = encrypt === undefined ? { decrypt, password } : { encrypt, password };
    const text = await runOpenPgpBeside(task);
    if (text === null) throw badRequest("the password is wrong, or the text is damaged");
    return text;
  },
});

export const meta = method({ route: "GET /meta", handler: (_args, { app }) => readBundlesMeta(app) });

/** The practice as printouts and the closing's viewer see it: nothing that is secret or theirs alone to know. */
export const configPzsUsers = method({
  route: "GET /config-pzs-users",
  handler: (_args, { app }) =>
    Object.fromEntries(
      Object.entries(app.get("pzsConfig")).map(([key, entry]) => [
        key,
        openPart(key, entry, app.get("configHelper")),
      ]),
    ),
});

function openPart(key: string, entry: ConfigEntry, helper: ConfigHelper): object {
  // Whatever is not named here goes out to the caller, so a new private member of ConfigEntry has
  // to be added to this list.
  const { admins, sequences, accounts, config, ...open } = entry;
  return key.includes("@") ? { ...open, shortName: helper.getLekarNameFromCode(key, true) } : open;
}
