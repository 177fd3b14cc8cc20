/** The surveillance authority: it knows who insures whom. */
import { join } from "node:path";
import { passwordAt } from "./logins.ts";
import type { Insured } from "./people.ts";
import { Schema } from "./schema.ts";
import { Refusal, SoapServer } from "./soap-server.ts";

const description = join(import.meta.dirname, "../../../hx-plugins/udzs/overenie-poistenosti.wsdl");

export function openAuthority(insured: Map<string, Insured>): SoapServer {
  return new SoapServer([new Schema(description)], {
    overitPoistenca({ rodneCislo }, login) {
      if (!login || login.password !== passwordAt("udzs", login.username)) throw new Refusal("", 401);
      const person = insured.get(rodneCislo);
      if (!person) return { vysledokOverenia: { status: false, poznamka: "Osoba nie je v registri." } };
      const { insurer } = person;
      return {
        vysledokOverenia: insurer
          ? { status: true, aktualnaZP: insurer }
          : { status: true, poznamka: "Osoba nie je verejne zdravotne poistená." },
      };
    },
  });
}
