/*
 * Gives the part of the practice configuration that an administrator's settings page shows.
 * Entries are first narrowed to practices that list the user in `admins`, then cut down to named
 * fields.
 */
import type { ServerApp } from "../../../../lib/application.ts";
import type { ConfigEntry } from "../../../../lib/practice/types.ts";

const shown = [
  "name",
  "name_short",
  "street",
  "city",
  "zip",
  "ico",
  "dic",
  "icdph",
  "vz",
  "authority",
  "reg_name",
  "reg_street",
  "reg_city",
  "reg_zip",
  "odborny_zastupca_name",
  "odborny_zastupca_kod",
];

export const isAdminOf = (entry: ConfigEntry | undefined, username: string): boolean =>
  entry?.admins?.includes(username) ?? false;

/** The practices whose settings the user may change, without their secrets. */
export function readPractices(app: ServerApp, username: string): { [pzsId: string]: object } {
  const own = Object.entries(app.get("pzsConfig")).filter(
    ([key, entry]) => !key.includes("@") && isAdminOf(entry, username),
  );
  return Object.fromEntries(
    own.map(([key, entry]) => {
      const ecasenka = entry.config?.["ecasenka"] as { key?: string } | undefined;
      // A field that the entry lacks is left out, not sent as undefined.
      const values = shown.flatMap((name) => (name in entry ? [[name, entry[name]]] : []));
      // Of `config` just the key of `ecasenka` goes out; its `secret` stays behind.
      return [
        key,
        { ...Object.fromEntries(values), config: ecasenka ? { ecasenka: { key: ecasenka.key } } : {} },
      ];
    }),
  );
}
