import type { ServerApp } from "../application.ts";
import type { Doctor } from "./types.ts";

/** The doctor identities of the practice; each of them has information of its own on every patient. */
export function configuredDoctors(app: ServerApp): Doctor[] {
  const helper = app.get("configHelper");
  return Object.entries(app.get("pzsConfig") ?? {})
    .filter(([key]) => key.includes("@"))
    .map(([identity, { config }]) => ({
      identity,
      capitates: helper.jeLekarKapitujuci(identity),
      isSpecialist: helper.jeLekarSecialista(identity),
      appointmentTypes: config?.["appointmentTypes"] as Doctor["appointmentTypes"],
    }));
}
