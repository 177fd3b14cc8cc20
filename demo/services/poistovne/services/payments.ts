/*
 * Tells an insured person's debt and takes the payment of it. Symbols are issued first, then
 * either a registration or a cancellation uses them up. The debt is worked out anew at each
 * request from the shared books, and whatever changes them saves before it answers.
 */
import { pdf } from "../documents.ts";
import type { Office } from "../insurer.ts";
import { type Input, type Operations, Refusal } from "../soap-server.ts";

export function payments({ books, save, pack, ownPerson }: Office): Operations {
  const debtor = (input: Input) => {
    const found = ownPerson(input);
    // A payment leaves the person's own debt as it is; the id in `books.paid` is what turns it to
    // 0, given as "0.00".
    const debt = books.paid.includes(found.id) ? 0 : found.debt;
    return { ...found, debt: debt.toFixed(2) };
  };
  /** The symbols of a payment that has begun; each is used up by its registration or cancellation. */
  function take(input: Input): string {
    const { id } = ownPerson(input);
    // The first test matters: without it, a request with no VS would match a person who has no
    // symbols.
    if (!books.symbols[id] || books.symbols[id] !== input.DokladPreUhradu.VS)
      throw new Refusal("Platobné symboly nie sú platné");
    delete books.symbols[id];
    return id;
  }
  return {
    DajSumuDlhu(input) {
      const { debt, name } = debtor(input);
      const isDetailed = input.AjDetailnyRozpis === "true";
      const paper = () => pack(pdf(`Dlh na poistnom: ${name}, ${debt} EUR`));
      return { DlhCelkom: debt, StrukturaDlhu: isDetailed ? { Obsah: paper() } : undefined };
    },
    DajSymbolyPreUhradu(input) {
      const { id, debt } = debtor(input);
      books.symbols[id] = String(9_000_000_000 + Object.keys(books.symbols).length + books.paid.length);
      save();
      return { DokladPreUhradu: { VS: books.symbols[id], SS: "24", KS: "3558", SumaNaUhradu: debt } };
    },
    ZaevidujUhradu(input) {
      // Checked before `take`, so that a refused request leaves the symbols usable.
      if (!input.DokladPreUhradu.DatumUhrady) throw new Refusal("Chýba dátum úhrady");
      books.paid.push(take(input));
      save();
      return { Potvrdenie: true };
    },
    StornoSymbolovPreUhradu(input) {
      take(input);
      save();
      return { Stornovanie: true };
    },
  };
}
