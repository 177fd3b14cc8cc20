/*
 * Answers what an insurer knows of a person: whether he is insured and owes, his drugs, and his
 * health card. The drugs join what the books hold with what was prescribed before. The health card
 * needs a code that another operation must have made first; codes and contacts are kept in the
 * shared books and saved after each change.
 */
import { randomInt } from "node:crypto";
import { page } from "../documents.ts";
import type { Office } from "../insurer.ts";
import type { Insured } from "../people.ts";
import { type Input, type Operations, Refusal } from "../soap-server.ts";

export function insuredPersons({ books, save, code, title, pack, person, ownPerson }: Office): Operations {
  // Puts the registered prescriptions that weren't cancelled before the older drugs and keeps the
  // first 40 rows. Somebody without a single drug is refused, so both callers can count on at
  // least one row.
  const card = ({ id, name, drugs }: Insured & { id: string }) => {
    const registered = books.prescriptions
      .filter(({ record, isCancelled }) => !isCancelled && record.RodneCisloVykazane === id)
      .map(({ record }) => [record.Datum2Vykazany, record.KodProduktPZSVykaz ?? record.NazovProduktVykaz]);
    const rows = [...registered, ...drugs.map((drug) => [drug.time.slice(0, 10), drug.name])];
    if (rows.length === 0) throw new Refusal("Nenašli sa lieky pre liekovú kartu pacienta");
    return { rows: rows.slice(0, 40), name };
  };
  return {
    OverPoistenca(input) {
      // Uses person and not ownPerson, because somebody insured elsewhere should get an answer
      // here and not a refusal.
      const { id, insurer, isForeigner, debt } = person(input);
      if (insurer !== code) return { PoistnyVztahPoistenca: "NieJePoistencom" };
      if (isForeigner)
        return {
          PoistnyVztahPoistenca: "JePoistencomEU",
          JeNeplatic: false,
          ZaciatokEUPoistenia: "2020-01-01",
        };
      // A debt of 187.4 counts until the birth number is among the paid; then JeNeplatic turns
      // false and the claim to deferrable care comes back.
      const owes = debt > 0 && !books.paid.includes(id);
      return { PoistnyVztahPoistenca: "JePoistencom", JeNeplatic: owes, MaNarokNaOdkladnuZS: !owes };
    },
    DajLiekovuKartu(input) {
      const { rows, name } = card(ownPerson(input));
      return { LiekovaKarta: pack(page(`Lieková karta: ${name}`, rows, title)) };
    },
    DajInterakciePoistenca(input) {
      const { rows, name } = card(ownPerson(input));
      // Five rows still give the mild note, six the warning.
      const note = rows.length > 5 ? "Pacient užíva veľa liekov naraz." : "Bez závažných interakcií.";
      return { InterakcieLiekovPoistenca: pack(page(`Interakcie: ${name}`, [], note)) };
    },
    DajZdravotnuKartuPoistenca(input) {
      const { id, name, drugs } = ownPerson(input);
      if (!input.SMSKod) throw new Refusal("ERR-227 Pre zobrazenie zdravotnej karty je potrebný SMS kód");
      // If no code was ever made for this person, the books hold undefined, which equals no code
      // that was sent, so he is refused too.
      if (input.SMSKod !== books.codes[id]) throw new Refusal("ERR-224 Nesprávny SMS kód");
      const rows = drugs.slice(0, 10).map((drug) => [drug.time.slice(0, 10), drug.name]);
      return { ZdravotnaKarta: pack(page(`Zdravotná karta: ${name}`, rows)) };
    },
    DajKodPreZdravotnuKartuPoistenca(input) {
      const { id, name } = ownPerson(input);
      // The upper bound is excluded, so the code runs from 1000 to 9999 and has four digits. A new
      // one replaces the last.
      books.codes[id] = String(randomInt(1000, 10_000));
      save();
      // In place of the patient's telephone.
      console.log(`  SMS ${title} pre ${name || id}: ${books.codes[id]}`);
      return { Odoslana: true };
    },
    AktualizujKontaktneUdajePoistenca(input: Input) {
      books.contacts[ownPerson(input).id] = input.KontaktneUdaje;
      save();
      return { Aktualizovane: true };
    },
  };
}
