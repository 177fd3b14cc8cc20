/**
 * From the debt to its payment at the doctor's. Each step's message takes the place of the one before and leads to the
 * next; what the steps have to know travels in their actions.
 */
import { escapeHtml } from "../../../shared/html-text.ts";
import { failureFor } from "../failures.ts";
import type { PatientJob } from "./patient-job.ts";

/**
 * Every step but the contact update shows its message, and reports its failure, under this one
 * name; that is what makes them replace one another.
 */
const DEBT = "UhradaDlhu";

/** Minutes for which a cancellation or correction waits for the insurer. */
const KEPT_FOR = 30;

interface DokladPreUhradu {
  ID?: string;
  VS: string;
  SS?: string;
  KS: string;
  SumaNaUhradu: string;
  DatumUhrady?: string;
}

export function askToPay(job: PatientJob): void {
  job.show(DEBT, (msg) =>
    msg.text("Chce pacient riešiť úhradu dlhu?").action("UI_GET_DEBT", "Áno", job.payload).dialog(),
  );
}

interface Debt {
  DlhCelkom?: string;
  StrukturaDlhu?: { Obsah?: string };
}

export async function showDebt(job: PatientJob): Promise<void> {
  try {
    const output = await job.ask<Debt>("platby", "DajSumuDlhu", { AjDetailnyRozpis: false });
    // Without an answer the message of the step before stays, with its action still usable.
    if (!output) return;
    job.show(DEBT, (msg) =>
      msg
        .text(`Informácie o dlhu: ${escapeHtml(output.DlhCelkom)} EUR`)
        .action("UI_GET_DEBT_INFO", "Získať detailnú štruktúru dlhu poistenca", job.payload)
        .dialog(),
    );
  } catch (error) {
    job.fail(DEBT, error);
  }
}

const toBeSigned =
  '<p class="red-text">Pri úhrade/stornovaní sumy postupujte podľa vytlačeného dokumentu, ktorý je v <b>tomto bode nutné podpísať</b> pacientom alebo lekárom.</p>';

export async function showDebtInDetail(job: PatientJob): Promise<void> {
  try {
    // The same operation as in showDebt, now with the breakdown, which arrives packed in
    // StrukturaDlhu.Obsah.
    const output = await job.ask<Debt>("platby", "DajSumuDlhu", { AjDetailnyRozpis: true });
    if (!output) return;
    const content = job.ws.decodeHtml(output.StrukturaDlhu?.Obsah, true);
    job.show(DEBT, (msg) => {
      msg
        .text("Detailná štruktúra dlhu poistenca")
        .action("UI_PAYMENT_START", "Začať proces úhrady", job.payload)
        .dialog({ hasCancel: false, body: toBeSigned })
        .autoOpen();
      // The PDF is added only if the breakdown could be decoded; the way on to payment is offered
      // either way.
      if (content) msg.pdf({ content, fn: `dlh-${job.patientKey}.pdf`, prefix: "BLO" });
    });
  } catch (error) {
    job.fail(DEBT, error);
  }
}

export async function DajSymbolyPreUhradu(job: PatientJob): Promise<void> {
  try {
    const output = await job.ask<{ DokladPreUhradu?: DokladPreUhradu }>("platby", "DajSymbolyPreUhradu");
    const paymentSymbols = output?.DokladPreUhradu;
    if (!paymentSymbols) return;
    // SS may be missing and then counts as "", so the text never reads "undefined": VS "12", KS
    // "3" and a sum of "4.50" give "VS: 12, SS: , KS: 3, Suma: 4.50".
    const { VS, SS = "", KS, SumaNaUhradu } = paymentSymbols;
    const symbols = escapeHtml(`VS: ${VS}, SS: ${SS}, KS: ${KS}, Suma: ${SumaNaUhradu}`);
    // The symbols travel whole and unescaped in both actions and come back as
    // job.data["paymentSymbols"]; ZaevidujUhradu and StornoSymbolovPreUhradu send them on to the
    // insurer from there.
    const payload = { ...job.payload, paymentSymbols };
    job.show(DEBT, (msg) =>
      msg
        .text(`Úhrada Dlhu: ${symbols}`)
        .action("UI_PAYMENT_REGISTER", "Uhradiť", { ...payload, _input: "contact_details" })
        .action("UI_PAYMENT_CANCEL", "Stornovať", payload)
        .dialog({ hasCancel: false, body: `<p>Úhrada Dlhu:</p><p>${symbols}</p>` }),
    );
  } catch (error) {
    job.fail(DEBT, error);
  }
}

export async function ZaevidujUhradu(job: PatientJob): Promise<void> {
  try {
    // The payment is dated when it is registered, in UTC. DatumUhrady stands last so that it
    // overrides a date already among the symbols.
    const DokladPreUhradu = { ...job.data["paymentSymbols"], DatumUhrady: new Date().toISOString() };
    const output = await job.ask<{ Potvrdenie?: boolean }>("platby", "ZaevidujUhradu", { DokladPreUhradu });
    // Only undefined stops here. A null answer goes on and is told as a refusal, since Potvrdenie
    // is then undefined.
    if (output === undefined) return;
    // A confirmed payment also withdraws what the insurance check had shown about this patient.
    if (output?.Potvrdenie) job.takeBack("OverPoistenca");
    tell(job, DEBT, output?.Potvrdenie, ["Úhrada bola úspešne zaevidovaná", "Úhrada nebola zaevidovaná"]);
  } catch (error) {
    job.fail(DEBT, error);
  }
}

export async function StornoSymbolovPreUhradu(job: PatientJob): Promise<void> {
  try {
    const input = { DokladPreUhradu: job.data["paymentSymbols"] };
    // KEPT_FOR is handed over as keepFor; registering a payment passes none and so uses the
    // default of 0.
    const output = await job.ask<{ Stornovanie?: boolean }>(
      "platby",
      "StornoSymbolovPreUhradu",
      input,
      KEPT_FOR,
    );
    if (output === undefined) return;
    tell(job, DEBT, output?.Stornovanie, [
      "Symboly na úhradu boli úspešne stornované",
      "Symboly na úhradu neboli stornované",
    ]);
  } catch (error) {
    job.fail(DEBT, error);
  }
}

export async function AktualizujKontaktneUdajePoistenca(job: PatientJob): Promise<void> {
  const name = "AktualizujKontaktneUdajePoistenca";
  const Mobil = job.typed("contact_details", "mobile") || undefined;
  const Email = job.typed("contact_details", "email") || undefined;
  // Entries are trimmed and blank ones become undefined. One of the two is enough for a request;
  // with neither the insurer isn't asked.
  if (!Mobil && !Email) return;
  try {
    const input = { KontaktneUdaje: { Mobil, Email } };
    const output = await job.ask<{ Aktualizovane?: boolean }>("poistenec", name, input, KEPT_FOR);
    if (output === undefined) return;
    tell(job, name, output?.Aktualizovane, [
      "Údaje pacienta boli úspešne aktualizované u ZP",
      "Údaje pacienta neboli aktualizované u ZP",
    ]);
  } catch (error) {
    job.response.endWithError(false, failureFor(error as Error), `${job.patientKey}|${name}`);
  }
}

/**
 * The default turns a missing confirmation into a refusal: only an explicit true shows the first
 * text, while undefined and false show the second as important.
 */
function tell(job: PatientJob, name: string, isDone = false, [done, refused]: [string, string]): void {
  job.show(name, (msg) => (isDone ? msg.text(done) : msg.text(refused).important()));
}
