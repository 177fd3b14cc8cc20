/**
 * What the values of a laboratory's archive are good for beside its imports; the plugin never runs it.
 *
 *     node --import tsx hx-plugins/lab-sync/maintain.ts rebuild <folder with dedup.sqlite>
 *     node --import tsx hx-plugins/lab-sync/maintain.ts changes <folder with dedup.sqlite>
 *
 * "rebuild" learns all known values anew. With OLVA_LOGIN=user:password and the server's address behind the folder,
 * such as "http://127.0.0.1:3000/api/", it also records the results again. "changes" prints how those values came
 * that changed more than once.
 */
import { resolve } from "node:path";
import { ProcessorDasta } from "./import/dasta.ts";
import { LvDedupper } from "./import/known-values.ts";

const [command, folder = "", url] = process.argv.slice(2);
const [login = "", ...password] = (process.env["OLVA_LOGIN"] ?? "").split(":");
const values = new LvDedupper(resolve(folder));
const reader = new ProcessorDasta();

if (command === "rebuild")
  await values.devRebuildDedupDb(reader, url ? { login, password: password.join(":"), url } : null);
else if (command === "changes") {
  values.open();
  console.log(JSON.stringify(await values.devReportDiffs(reader), null, 2));
  values.close();
} else {
  console.error('"rebuild" or "changes", and the folder of a laboratory');
  process.exitCode = 1;
}
