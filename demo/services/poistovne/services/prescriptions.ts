/*
 * Keeps the prescriptions that doctors send to one insurer: it judges and stores them, cancels
 * them and finds them again. A new record passes through `faultsOf`, whose findings go back to the
 * sender whether or not it is stored. Stored entries live in the shared books, where a
 * cancellation only marks them. Both cancelling operations share `cancel`, which tells them apart
 * by whether the prescription is a repeated one.
 */
import { demoRows } from "../../../code-lists.ts";
import type { Office } from "../insurer.ts";
import { type Input, type Login, type Operations, Refusal } from "../soap-server.ts";
import { categorised } from "./drugs.ts";

/**
 * Codes that count as known besides the categorised drugs; both lists are read once, when the
 * module loads.
 */
const others = ["pomocka", "atc"].flatMap((list) => demoRows(list).map(({ id }) => id));
const isKnown = (code: string) => categorised.has(code) || others.includes(code);

export function prescriptions({ books, save, code, title, customers, person }: Office): Operations {
  /** What is wrong with a prescription; only a refusal can't be forced. */
  function faultsOf(record: Input, { username }: Login): [severity: string, text: string][] {
    // A login that matches no customer leaves this undefined, so a record that names a prescribing
    // doctor is then refused.
    const customer = customers.find((one) => one.username === username);
    const { name, insurer, isForeigner } = person({
      RC: record.RodneCisloVykazane ?? record.IdentifikacneCisloPoistenca,
    });
    const product = record.KodProduktPZSVykaz;
    // Each row is a test that is true when something is wrong, its severity and its text. All rows
    // are evaluated, so the sender gets every fault at once. The row about the EU fails in two
    // cases: a foreigner reported with RodneCisloVykazane, and anybody else without it.
    const faults: [boolean, string, string][] = [
      [
        record.KodPredpisujuciLekar !== customer?.doctor,
        "ODMIETNUTIE",
        "Predpisujúci lekár nie je prihlásený.",
      ],
      [insurer !== code, "ODMIETNUTIE", `Pacient nie je poistencom ${title}.`],
      // Who was added to the demo practice isn't known here.
      [
        name !== "" && isForeigner === Boolean(record.RodneCisloVykazane),
        "ODMIETNUTIE",
        "Poistenec EÚ sa vykazuje štátom.",
      ],
      [!record.KodDiagnozaVykazana, "CHYBA", "Chýba diagnóza, pre ktorú sa predpisuje."],
      [!record.Davkovanie.TypDavkovania, "CHYBA", "Chýba dávkovanie."],
      [product !== undefined && !isKnown(product), "CHYBA", `Kód ${product} nie je v kategorizácii.`],
    ];
    return faults.flatMap(([isWrong, severity, text]) => (isWrong ? [[severity, text]] : []));
  }

  function cancel(barcode: string, isRepeated: boolean): void {
    const found = books.prescriptions.find((one) => one.barcode === barcode);
    if (!found) throw new Refusal(`Preskripčný záznam ${barcode} neexistuje.`);
    if (found.isCancelled) throw new Refusal(`Preskripčný záznam ${barcode} je už stornovaný.`);
    // The comparison with 1 comes first, then its result is held against `isRepeated`. A count of
    // 3 gives true, so only ZneplatniPreskripcnyZaznam may cancel it; a count of 1, or none at all
    // (NaN), gives false and leaves it to StornujPreskripcnyZaznam.
    if (isRepeated !== Number(found.record.PocetOpakovaniOpakovanehoReceptu) > 1)
      throw new Refusal(`Preskripčný záznam ${barcode} sa ruší inou operáciou.`);
    // The entry stays in the list, because the next barcode is counted from the list's length.
    found.isCancelled = true;
    save();
  }

  return {
    UlozPreskripcnyZaznam({ PreskripcnyZaznam: record }, login) {
      const faults = faultsOf(record, login);
      // One ODMIETNUTIE among the faults is enough to make forcing useless; CHYBA alone gives way
      // to it.
      const isForced =
        record.VynutenyZapis === "true" && !faults.some(([severity]) => severity === "ODMIETNUTIE");
      const Spravy = { Sprava: faults.map(([Zavaznost, Text]) => ({ Zavaznost, Text })) };
      if (faults.length && !isForced) return { Spravy };
      // With code "27" and four entries stored, cancelled ones included, the next is 270000000005.
      const barcode = `${code}${String(books.prescriptions.length + 1).padStart(10, "0")}`;
      books.prescriptions.push({ barcode, username: login.username, record });
      save();
      const note = record.Neplatic === "true" ? "Pacient je neplatič, hradí plnú cenu." : undefined;
      return { CiarovyKod: barcode, PoznamkaZP: note, Spravy };
    },
    StornujPreskripcnyZaznam({ UdajeStornoPZS }) {
      cancel(UdajeStornoPZS.IdentifikatorZaznamuNaStorno, false);
      return { Stornovany: true };
    },
    ZneplatniPreskripcnyZaznam({ CiarovyKod }) {
      cancel(CiarovyKod, true);
      return { Zneplatneny: true };
    },
    SkontrolujPredpisPomocky: ({ KodPomocky, Diagnoza }) => ({
      PovolenyPredpis: isKnown(KodPomocky) && Boolean(Diagnoza),
    }),
    VyhladajPreskripcnyZaznam({ RC }) {
      const found = books.prescriptions.filter(
        ({ record, isCancelled }) => !isCancelled && record.RodneCisloVykazane === RC,
      );
      const list = { PreskripcnyZaznam: found.map(({ record }) => record) };
      // Union answers in a form of his own.
      return code === "27" ? { PreskripcnyZaznam: list } : { PreskripcneZaznamy: list };
    },
  };
}
