/** The surveillance authority: it knows who insures whom. */
import { join } from "node:path";
import { Description } from "./description.ts";
import { customersOf } from "./logins.ts";
import type { Insured } from "./people.ts";
import { Refusal, SoapServer } from "./soap-server.ts";

/**
 * Resolved from this file's folder, so it doesn't depend on where the process was started.
 */
const description = join(import.meta.dirname, "../../../hx-plugins/udzs/overenie-poistenosti.wsdl");

/**
 * The map is looked up at each request, so a later change to it shows in the next answer.
 */
export function openAuthority(insured: Map<string, Insured>, tls: string | undefined): SoapServer {
  const customers = customersOf("udzs");
  const operations = {
    overitPoistenca: (
      { rodneCislo }: { rodneCislo: string },
      login: { username: string; password: string },
    ) => {
      const customer = customers.find(({ username }) => username === login.username);
      // An unknown username and a wrong password get the same answer. The status makes it a bare
      // HTTP 401 instead of a SOAP fault.
      if (!customer || customer.password !== login.password) throw new Refusal("", 401);
      const person = insured.get(rodneCislo);
      // A false status means that the person isn't in the register; somebody registered but
      // uninsured still gets true, with a note in place of the insurer.
      if (!person) return { vysledokOverenia: { status: false, poznamka: "Osoba nie je v registri." } };
      const { insurer } = person;
      return {
        vysledokOverenia: insurer
          ? { status: true, aktualnaZP: insurer }
          : { status: true, poznamka: "Osoba nie je verejne zdravotne poistená." },
      };
    },
  };
  return new SoapServer([new Description(description)], operations, { tls });
}
