/** A health insurer with all his services. What he offers of them, his descriptions say. */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { openInsurerBooks, type Registered } from "./books.ts";
import { Description } from "./description.ts";
import { packerOf, page } from "./documents.ts";
import { type Customer, customersOf } from "./logins.ts";
import type { Insured } from "./people.ts";
import { drugs } from "./services/drugs.ts";
import { insuredPersons } from "./services/insured-persons.ts";
import { payments } from "./services/payments.ts";
import { prescriptions } from "./services/prescriptions.ts";
import { providers } from "./services/providers.ts";
import { system } from "./services/system.ts";
import { wantSignatures } from "./signature.ts";
import { type Input, type Login, type Operations, Refusal, SoapServer } from "./soap-server.ts";

/**
 * The code is what a person's insurer is compared with. The key names the file of the books, the
 * login in the settings and the folder of the descriptions, so renaming one touches all three.
 */
export const insurers = {
  blo: { code: "24", title: "Dôvera", isCompressed: true },
  vszp: { code: "25", title: "VšZP", isCompressed: true },
  union: { code: "27", title: "Union", isCompressed: false },
} as const;
export type InsurerKey = keyof typeof insurers;

/** What his services work with. */
export interface Office extends ReturnType<typeof openInsurerBooks> {
  code: string;
  title: string;
  pack: ReturnType<typeof packerOf>;
  /** Who is meant; somebody whom no insurer knows counts as insured here: newcomers invent patients. */
  person(input: Input): Insured & { id: string };
  /** His own insured person; fails for another's. */
  ownPerson(input: Input): Insured & { id: string };
  customers: Customer[];
  /** Where a browser finds him. */
  address(): string;
}

/**
 * Builds the office first, lets each service make its operations from it, wraps these in the check
 * of the login and hands them to the server. The server isn't listening yet when this returns; the
 * caller sees to that.
 */
export function openInsurer(
  key: InsurerKey,
  known: Map<string, Insured>,
  folder: string,
  root: string,
  tls?: string,
) {
  const { code, title, isCompressed } = insurers[key];
  // Takes the first of RC, RodneCislo and ICP that isn't empty. An unknown number gets this
  // insurer's own code, no debt and an empty name, so ownPerson lets it pass as well.
  const person: Office["person"] = ({ RC, ICP, RodneCislo }) => {
    const id = String(RC || RodneCislo || ICP || "");
    return {
      id,
      ...(known.get(id) ?? { name: "", insurer: code, isForeigner: false, debt: 0, drugs: [] }),
    };
  };
  const office: Office = {
    ...openInsurerBooks(join(folder, `${key}.json`)),
    code,
    title,
    pack: packerOf(isCompressed),
    person,
    // Somebody known with the code 27 is refused by the insurer with 25. Services that answer for
    // strangers too must call person instead.
    ownPerson(input) {
      const found = person(input);
      if (found.insurer !== code) throw new Refusal(`Osoba nie je poistencom ${title}`);
      return found;
    },
    customers: customersOf(key),
    // Works only once the server listens, since the port isn't known before; insurer is also
    // declared further down. That is why it is a function and not a text.
    address: () => {
      const { port } = insurer.server.address() as { port: number };
      return `${tls ? "https" : "http"}://127.0.0.1:${port}/`;
    },
  };
  const all = [system, providers, insuredPersons, drugs, prescriptions, payments];
  // All services share one set of names: if two offered the same operation, the later in the list
  // would win.
  const operations = Object.assign({}, ...all.map((service) => service(office))) as Operations;
  // The login is checked before the work starts, so a refused request changes nothing in the
  // books. The services see only what is inside Vstup, and what they return is wrapped in Vystup
  // here.
  const guarded = Object.fromEntries(
    Object.entries(operations).map(([name, work]) => [
      name,
      ({ Vstup }: Input, login: Login) => {
        checkLogin(office.customers, login, Vstup.TokenPouzivatela);
        return { Vystup: work(Vstup, login) };
      },
    ]),
  );
  // Every entry of this folder is parsed as a description, so nothing else may lie there.
  const set = join(import.meta.dirname, "../../../hx-plugins/_zp", key, "wsdl/test");
  const descriptions = readdirSync(set).map((name) => new Description(join(set, name)));
  const welcome = page(`${title}: elektronická pobočka`, [], "Skúšobná stránka: poisťovňu tu len hráme.");
  const insurer = new SoapServer(descriptions, guarded, {
    page: welcome,
    tls,
    inspect: wantSignatures(root),
  });
  // Looks into the books at each call, so prescriptions registered later are included.
  return { insurer, registered: (): Registered[] => office.books.prescriptions };
}

/** The login of the request and the one that it names must be one doctor's, in his own practice. */
function checkLogin(customers: Customer[], login: Login, token: Input): void {
  // An unknown user and a wrong password get the same answer. After that the token in the body
  // must name the same user and his practice: a right password with another practice's KodNZ is
  // still refused.
  const customer = customers.find(({ username }) => username === login.username);
  if (!customer || customer.password !== login.password)
    throw new Refusal("wsse:FailedAuthentication: The security token could not be authenticated");
  if (token.Login !== customer.username || token.KodNZ !== customer.practice)
    throw new Refusal(`Užívateľ ${customer.username} nemá práva pre ${token.Login} v ${token.KodNZ}`);
}
