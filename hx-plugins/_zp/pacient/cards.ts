/** Pages about an insured person: his drugs, their interactions, and his health card, which an SMS code opens. */
import { escapeHtml } from "../../../shared/html-text.ts";
import { specializationsOf } from "../../../shared/odbornost.ts";
import { monthCode } from "../codes.ts";
import type { SoapError } from "../soap/soap-error.ts";
import type { PatientJob } from "./patient-job.ts";

/**
 * Sends the period from the user's filter just as it came, so without a filter Obdobie is
 * undefined. A failure is caught and reported here under this operation's own name, which lets
 * callers run it beside the interactions without one rejecting the other.
 */
export async function DajLiekovuKartu(job: PatientJob): Promise<void> {
  const name = "DajLiekovuKartu";
  const Obdobie = job.data["filter"]?.Obdobie;
  try {
    const output = await job.ask<{ LiekovaKarta?: string }>("poistenec", name, {
      FormaVystup: "API",
      Obdobie,
    });
    showPage(job, name, "lieková karta", output?.LiekovaKarta);
  } catch (error) {
    job.fail(name, error);
  }
}

export async function DajInterakciePoistenca(job: PatientJob): Promise<void> {
  const name = "DajInterakciePoistenca";
  // Unlike the drug card, this request falls back to monthCode(), also when the filter holds an
  // empty string.
  const Obdobie = job.data["filter"]?.Obdobie || monthCode();
  try {
    const output = await job.ask<{ InterakcieLiekovPoistenca?: string }>("poistenec", name, {
      FormaVystup: "API",
      Obdobie,
    });
    showPage(job, name, "interakcie", output?.InterakcieLiekovPoistenca);
  } catch (error) {
    job.fail(name, error);
  }
}

/** Nothing is shown of a page that can't be read. */
function showPage(job: PatientJob, name: string, title: string, packed: string | undefined): void {
  const html = job.ws.decodeHtml(packed);
  if (html) job.show(name, (msg) => msg.text(title).html(html));
}

const CARD = "DajZdravotnuKartuPoistenca";
const CODE = "DajKodPreZdravotnuKartuPoistenca";
const WRONG_CODE = `${CODE}-Err`;

/** General practitioners and paediatricians: who need the card are told why they don't get it. */
const firstContact = ["020", "009", "008"];

export async function DajZdravotnuKartuPoistenca(job: PatientJob): Promise<void> {
  // One function serves the first try and the try with a typed code: an empty entry becomes
  // undefined, so the request then goes out without a code.
  const SMSKod = job.typed("s_smscode", "smscode") || undefined;
  try {
    const output = await job.ask<{ ZdravotnaKarta?: string }>("poistenec", CARD, {
      SMSKod,
      FormaVystup: "API",
    });
    if (!output) return;
    // The card has come, so the message that offers or asks for the code is withdrawn. An empty
    // answer returns before this and leaves it standing.
    job.takeBack(CODE);
    showPage(job, CARD, "zdravotná karta", output.ZdravotnaKarta);
  } catch (error) {
    const { message, text } = error as SoapError;
    const isCodeNeeded = message.includes("ERR-227");
    const isCodeWrong = message.includes("ERR-224");
    const warn = (name: string) => job.show(name, (msg) => msg.text(escapeHtml(text)).warn());
    const { identity } = job.data;
    // Only the first specialization counts. With none, ownField is "" and matches nothing in
    // firstContact.
    const [ownField = ""] = specializationsOf({
      specialization: identity?.specialization,
      code: identity?.code,
    });
    // A missing code gives a doctor with "009" both this warning and the offer of a code; one with
    // a field outside the list gets the offer alone.
    if (isCodeNeeded && firstContact.includes(ownField)) warn(CARD);
    if (isCodeNeeded || isCodeWrong) offerCode(job);
    else job.fail(CARD, error);
    // The warning has a name of its own, so it stands beside the new offer instead of replacing
    // it.
    if (isCodeWrong) warn(WRONG_CODE);
  }
}

/**
 * Shown under CODE, the name that the code request uses too: offer, entry form and refusal replace
 * one another there.
 */
function offerCode(job: PatientJob): void {
  job.show(CODE, (msg) =>
    msg
      .text("Vyžiadať kód pre zdravotnú kartu")
      .action("UI_HEALTH_CARD_CODE_REQUEST", "Odoslať SMS kód", job.payload),
  );
}

/** Has the insurer send the code to the patient's telephone. */
export async function DajKodPreZdravotnuKartuPoistenca(job: PatientJob): Promise<void> {
  try {
    const output = await job.ask<{ Odoslana?: boolean; ChybaSpracovanie?: { Text?: string } }>(
      "poistenec",
      CODE,
    );
    if (!output) return;
    // Once the insurer has answered, the old warning about a wrong code goes, even if no new SMS
    // was sent.
    job.takeBack(WRONG_CODE);
    job.show(CODE, (msg) =>
      output.Odoslana
        ? msg
            .text("Sms kód bol odoslaný")
            .action("UI_HEALTH_CARD_CODE_SUBMIT", "Zadajte SMS kód pre získanie", {
              ...job.payload,
              _input: "sms_code",
            })
        : msg.text(escapeHtml(output.ChybaSpracovanie?.Text || "Sms kód nebol odoslaný")).warn(),
    );
  } catch (error) {
    job.fail(CODE, error);
  }
}
