/*
 * Reports that the system is online, gives out notices, and lets a user in by a token. The token
 * must first be fetched, then exchanged for a link to the wanted page.
 */
import { randomUUID } from "node:crypto";
import { page } from "../documents.ts";
import type { Office } from "../insurer.ts";
import { type Operations, Refusal } from "../soap-server.ts";

export function system({ title, pack, address }: Office): Operations {
  // Held in memory alone, so a token issued before a restart is refused after it.
  const tokens = new Set<string>();
  const news = () => pack(page(`Oznamy ${title}`, [["Táto poisťovňa je len skúšobná."]]));
  return {
    DajStavSystemu: () => ({ JeOnline: true }),
    DajOznamyDZP: () => ({ OznamDZP: news() }),
    DajOznamyZP: () => ({ OznamZP: news() }),
    DajPrihlasovaciToken() {
      const token = randomUUID();
      tokens.add(token);
      return { PrihlasovaciToken: token };
    },
    PrihlasenieTokenom({ PrihlasovaciToken, StrankaPoPrihlaseni }) {
      // It serves once.
      if (!tokens.delete(PrihlasovaciToken)) throw new Refusal("Neplatný prihlasovací token");
      return { UrlOdkaz: `${address()}?stranka=${StrankaPoPrihlaseni}&id=${randomUUID()}` };
    },
  };
}
