/** Whom the national registry knows: the cast, and the doctors and practices of the code lists. */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { JruzRequest } from "../../../lib/ezdravie/gateway.ts";
import { billTo } from "../../../shared/cs.ts";
import { demoRows } from "../../code-lists.ts";
import { installedCast } from "../../install.ts";
import { staff } from "../../staff.ts";
import { readInsured } from "../poistovne/people.ts";
import { Refusal } from "./refusal.ts";

interface Named {
  id: string;
  code: string;
  name: string;
}

/** Everybody has a number here, made of the one that he has elsewhere. */
const numbered = (kind: 2 | 3 | 4, code: string): string =>
  `${kind}${code.replace(/\D/g, "").slice(-10).padStart(10, "0")}`;
export const professionalId = (code: string): string => numbered(2, code);
export const providerId = (ico: string): string => numbered(3, ico);
export const departmentId = (code: string): string => numbered(4, code);

const professionals: Named[] = demoRows("lekar").map(({ id = "", displayName = "", displayDesc1 = "" }) => {
  const [title, ...others] = displayDesc1.split(", ");
  const name = displayName.split(" ").reverse().join(" ");
  return { id: professionalId(id), code: id, name: [`${title} ${name}`, ...others].join(", ") };
});
const departments: (Named & { provider: string })[] = demoRows("pzs").map((row) => ({
  id: departmentId(row["id"] ?? ""),
  code: row["id"] ?? "",
  name: row["displayName"] ?? "",
  provider: providerId(row["ids.ico"] ?? ""),
}));

const byId = <T extends Named>(all: T[], id: string): T => {
  const found = all.find((one) => one.id === id);
  if (!found) throw new Refusal("E700002", "Identifikátor JRUZ nebol nájdený", id);
  return found;
};
export const professional = (id: string): Named => byId(professionals, id);
export const department = (id: string): Named & { provider: string } => byId(departments, id);

/** The card that is in the reader when somebody tries the demo practice: of the doctor who is named first. */
export function firstCard(): string {
  const folder = join(import.meta.dirname, "../../config-pzs");
  const identities = readdirSync(folder).map((name) => JSON.parse(readFileSync(join(folder, name), "utf8")));
  const own = identities.find(
    ({ eZdravie, accounts }) => eZdravie?.zdravotnyPracovnik && accounts[staff[0].username],
  );
  return own.eZdravie.zdravotnyPracovnik;
}

const insurerIds = Object.fromEntries(billTo.map(({ code, ezId }) => [code, ezId]));

/** A newborn gets into the registry some weeks late. */
const DAYS_UNTIL_REGISTERED = 28;

export class Patients {
  readonly #insured: ReturnType<typeof readInsured>;
  readonly #unregistered: Set<string>;

  /** `registered`: birth numbers of those who were registered since. */
  constructor(root: string, registered: readonly string[]) {
    this.#insured = readInsured(root);
    const day = Date.now() - DAYS_UNTIL_REGISTERED * 86_400_000;
    const newborns = installedCast(root).filter(({ birthDate }) => Date.parse(String(birthDate)) > day);
    this.#unregistered = new Set(
      newborns.map(({ code }) => code).filter((code) => !registered.includes(code)),
    );
  }

  register(birthNumber: string): void {
    this.#unregistered.delete(birthNumber);
  }

  /** Newcomers invent patients: who has a birth number is registered, as he is insured. */
  find(birthNumber: string): string | undefined {
    const isRegistered = /^\d{9,10}$/.test(birthNumber) && !this.#unregistered.has(birthNumber);
    return isRegistered ? `1${birthNumber}` : undefined;
  }

  /** The identifier of his insurer; none for who pays himself. */
  insurer(id: string): string | undefined {
    const known = this.#insured.get(id.slice(1));
    return insurerIds[known ? (known.insurer ?? "0") : "25"];
  }

  /** Refuses an identifier that stands for nobody. */
  check(id: string): void {
    if (this.find(id.slice(1)) !== id) throw new Refusal("E100003", "Pacient nie je v JRUZ", id);
  }
}

/** What the registry calls somebody. */
export function findId({ search, searchType }: JruzRequest, patients: Patients): string {
  const found = {
    RC: () => patients.find(search),
    ICO: () => departments.find(({ provider }) => provider === providerId(search))?.provider,
    PZS: () => departments.find(({ code }) => code === search)?.id,
    ZDR_PR: () => professionals.find(({ code }) => code === search)?.id,
    ZP: () => insurerIds[search],
    FREE: () => [...professionals, ...departments].find(({ code }) => code === search)?.id,
    DECRYPT: () => undefined,
  }[searchType]();
  if (!found) throw new Refusal("E700002", "Identifikátor JRUZ nebol nájdený", search);
  return found;
}
