/** Plays the surveillance authority for the demo practice. */
import { listen, play } from "../stand-in.ts";
import { readInsured } from "./people.ts";
import type { Mood, Seen } from "./soap-server.ts";
import { openAuthority } from "./urad.ts";

/** Who can be told how to behave, by the key of the login in a doctor's settings. */
export type ServiceKey = "udzs";

export type InsurersDeeds = {
  /** From now on; without a mood it works as it should again. */
  behave(service: ServiceKey, mood?: Mood): void;
  /** The requests that the service understood, in their order. */
  seen(service: ServiceKey): Seen[];
};

await play("poistovne", async ({ root, folder }) => {
  const services = { udzs: openAuthority(readInsured(root)) };
  const endpoint = `http://127.0.0.1:${await listen(services.udzs.server, folder, "udzs")}/`;
  const deeds: InsurersDeeds = {
    behave: (service, mood = {}) => {
      services[service].mood = mood;
    },
    seen: (service) => services[service].seen,
  };
  return { settings: { hxplugins: { plugins: { udzs: { endpoint } } } }, deeds };
});
