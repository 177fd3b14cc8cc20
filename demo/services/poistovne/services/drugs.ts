/*
 * Answers questions about drugs from the demo's code lists: which codes are known, which drugs
 * share an ATC code, and a page on interactions. The lists are read once, when the module loads,
 * into a map that all the operations search. Only the page on interactions needs a person, who
 * must be the insurer's own.
 */
import { demoRows } from "../../../code-lists.ts";
import { page } from "../documents.ts";
import type { Office } from "../insurer.ts";
import type { Operations } from "../soap-server.ts";

/**
 * A single element may come as a bare value instead of a list.
 */
const asList = <Item>(value: Item | Item[]): Item[] => (Array.isArray(value) ? value : [value]);

/** Drugs and foods for special diets, by the insurers' code. */
export const categorised = new Map(
  Object.entries({ C: "liek", S: "potravina" }).flatMap(([sign, list]) =>
    demoRows(list).map((row) => [sign + row["id"], row] as const),
  ),
);

export function drugs({ pack, ownPerson }: Office): Operations {
  return {
    NajdiLieky({ Vstup }) {
      const found = asList<string>(Vstup.string).filter((code) => categorised.has(code));
      return found.length ? { Lieky: { Liek: found.map((Kod) => ({ Kod })) } } : {};
    },
    NajdiGenerika({ KodLieku }) {
      const atc = categorised.get(KodLieku)?.["ids.atc"];
      // Without an ATC code nothing matches; otherwise all drugs that lack one would count as
      // generics of each other.
      const same = [...categorised].filter(
        ([code, drug]) => atc && drug["ids.atc"] === atc && code !== KodLieku,
      );
      return {
        Generika: { Liek: same.map(([Kod, drug]) => ({ Kod, Nazov: drug["displayName"] ?? "" })) },
      };
    },
    OverInterakciePacienta(input) {
      const { name } = ownPerson(input);
      const codes = asList<string>(input.KodyLiekov.KodLieku);
      const rows = codes.map((code) => [code, categorised.get(code)?.["displayName"] ?? ""]);
      // Only the number of codes decides: two give the warning, one doesn't.
      const note = codes.length > 1 ? "Sledujte pacienta: lieky sa môžu ovplyvňovať." : "Bez interakcií.";
      return { InterakcieLiekovPacienta: pack(page(`Interakcie: ${name}`, rows, note)) };
    },
  };
}
