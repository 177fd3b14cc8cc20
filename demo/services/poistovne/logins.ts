import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";

const folder = join(import.meta.dirname, "../../config-pzs");

export interface Customer {
  username: string;
  password: string;
  doctor: string;
  practice: string;
}

/**
 * Whom a service knows: the doctors of the demo practice, with the logins that they were given. Who writes another
 * password into his settings is refused, as he would be anywhere.
 */
export function customersOf(service: string): Customer[] {
  return readdirSync(folder).flatMap((name) => {
    const login = JSON.parse(readFileSync(join(folder, name), "utf8")).config?.[service];
    const [practice = "", doctor = ""] = name.replace(".json", "").split("-");
    return login && doctor ? [{ username: login.username, password: login.password, doctor, practice }] : [];
  });
}
