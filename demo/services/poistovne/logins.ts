import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";

const folder = join(import.meta.dirname, "../../config-pzs");

/**
 * The password of a user name at one of the services, as the doctors of the demo practice got it. Who writes another
 * one into his settings is refused, as he would be anywhere.
 */
export function passwordAt(service: string, username: string): string | undefined {
  for (const name of readdirSync(folder)) {
    const login = JSON.parse(readFileSync(join(folder, name), "utf8")).config?.[service];
    if (login?.username === username) return login.password;
  }
  return undefined;
}
