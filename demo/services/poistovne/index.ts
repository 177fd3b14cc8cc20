/** Plays the three health insurers and the surveillance authority. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { listen, play } from "../stand-in.ts";
import type { Registered } from "./books.ts";
import { type InsurerKey, insurers, openInsurer } from "./insurer.ts";
import { readInsured } from "./people.ts";
import type { Mood, Seen } from "./soap-server.ts";
import { openAuthority } from "./urad.ts";

/** By the key of the login in a doctor's settings. */
export type ServiceKey = InsurerKey | "udzs";

export type InsurersDeeds = {
  /** From now on; without a mood it works as it should again. */
  behave(service: ServiceKey, mood?: Mood): void;
  /** The requests that the service understood since it started, in their order. */
  seen(service: ServiceKey): Seen[];
  /** All prescriptions that an insurer has ever registered. */
  registered(insurer: InsurerKey): Registered[];
};

const families = ["lieky", "pacient", "poskytovatel", "predpis", "recovery"];

await play("poistovne", async ({ root, folder }) => {
  const insured = readInsured(root);
  // With a key and a certificate in its folder it speaks HTTPS.
  const pem = join(folder, "tls.pem");
  const tls = existsSync(pem) ? pem : undefined;
  const keys = Object.keys(insurers) as InsurerKey[];
  const offices = keys.map((key) => [key, openInsurer(key, insured, folder, root, tls)] as const);
  const authority = openAuthority(insured, tls);

  const plugins: { [key: string]: object } = {};
  const services = { udzs: authority } as { [key in ServiceKey]: typeof authority };
  for (const [key, { insurer }] of offices) services[key] = insurer;
  for (const [key, { server }] of Object.entries(services)) {
    const endpoint = `${tls ? "https" : "http"}://127.0.0.1:${await listen(server, folder, key)}/`;
    if (key === "udzs") plugins[key] = { endpoint };
    else for (const family of families) plugins[`${key}-${family}`] = { soap: { endpoint } };
  }
  const deeds: InsurersDeeds = {
    behave: (service, mood = {}) => {
      services[service].mood = mood;
    },
    seen: (service) => services[service].seen,
    registered: (insurer) => Object.fromEntries(offices)[insurer]?.registered() ?? [],
  };
  return { settings: { hxplugins: { plugins } }, deeds };
});
