/*
 * Checks a prescribed drug with the insurer: whether its code exists, which generics it has, and
 * how the patient's drugs interact. A change of one section starts these queries side by side,
 * together with the check of the recommending doctor, and the response ends when all are through.
 * Codes get the insurer's prefix before they leave and lose it when they come back. The
 * interaction check looks at the whole record and remembers the last patient and set of drugs, so
 * an unrelated edit does not ask again.
 */
import type { Response } from "../../../server/hxplugins/response.ts";
import type { PluginMessageData } from "../../../server/hxplugins/types.ts";
import { HrHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { asText } from "../../../shared/scalar.ts";
import type { Hr, Patient } from "../../../shared/types/record.ts";
import { fixKodPolozky, getPatientIds, listOf, monthCode, unfixKodPolozky } from "../codes.ts";
import { failureFor, reportFailure } from "../failures.ts";
import type { SoapError } from "../soap/soap-error.ts";
import type { ServiceKey, ZpWs } from "../zp-ws.ts";
import { checkRecommendingDoctor } from "./recommending-doctor.ts";

interface Drug {
  code: string;
  /** The code list that has it. */
  list: string;
}

const drugIn = (section: SectionHelper): Drug => ({
  code: asText(section.getIdFromField("id", "id")),
  list: asText(section.getIdFromField("classid", "id")),
});

/** Each code once, with the code list of its first prescription. */
function drugsOf(record: Hr | undefined): Drug[] {
  const helper = new HrHelper(record);
  const found = new Map<string, Drug>();
  for (const type of Object.keys(record?.data ?? {}).filter((one) => ["r", "r-o", "r-v"].includes(one)))
    for (const section of helper.getSectionsByType(type) || []) {
      const drug = drugIn(section);
      // The first section with a code wins, and the map keeps the order in which the codes were
      // found.
      if (drug.code && !found.has(drug.code)) found.set(drug.code, drug);
    }
  return [...found.values()];
}

/** The checks of one insurer; the same drugs of the same patient are checked for interactions once. */
export class DrugChecks {
  readonly #ws: ZpWs;
  readonly #interactions: ServiceKey;
  /**
   * Only the latest patient and set are remembered, for all users of this object: patient A, then
   * B, then A again means three queries.
   */
  #lastPatient: string | undefined;
  #lastDrugs: string | undefined;

  constructor(ws: ZpWs, interactions: ServiceKey) {
    this.#ws = ws;
    this.#interactions = interactions;
  }

  /**
   * Each query handles its own failure, so `end` comes after the slowest one even when another has
   * failed. A section without a code skips the two queries about the drug, but interactions are
   * still checked, because the rest of the record may have changed.
   */
  check(data: PluginMessageData, response: Response): Promise<void> {
    const section = new SectionHelper(asText(data["section"].props?.type), data["section"]);
    const drug = drugIn(section);
    response.start(`validácia kódu lieku: ${drug.code}`);
    return Promise.all([
      drug.code && this.#NajdiLieky(drug, data, response),
      drug.code && this.#NajdiGenerika(drug, data, response),
      this.#checkInteractions(data, response),
      checkRecommendingDoctor(this.#ws, section, data, response),
    ]).then(() => response.end());
  }

  async #NajdiLieky(
    { code, list }: Drug,
    { identity }: PluginMessageData,
    response: Response,
  ): Promise<void> {
    const id = `no_liek_${code}`;
    try {
      // Code "12345" goes out as "C12345", or as "S12345" from the list `potravina`; outside that
      // list, a code that begins with a letter stays as it is.
      const input = { Vstup: { string: fixKodPolozky(code, list) } };
      const output = await this.#ws.ask<{ Lieky?: unknown }>("lieky", "NajdiLieky", identity, input);
      if (!output) return;
      // For a drug that was found the text is `true`, which withdraws an earlier message with this
      // id.
      response.send(
        (msg) => msg.text(output.Lieky ? true : `Liek ${escapeHtml(code)} nebol nájdený.`).warn(),
        id,
      );
    } catch (error) {
      // Goes past `reportFailure`, so answers that count as empty elsewhere are shown here, with
      // the code of the drug.
      response.endWithError(`liek ${escapeHtml(code)}`, failureFor(error as Error), id);
    }
  }

  async #NajdiGenerika(
    { code, list }: Drug,
    { identity, section }: PluginMessageData,
    response: Response,
  ): Promise<void> {
    const id = `generika_${code}`;
    try {
      const input = { KodLieku: fixKodPolozky(code, list) };
      const output = await this.#ws.ask<{ Generika?: { Liek?: { Kod: string } | { Kod: string }[] } }>(
        "lieky",
        "NajdiGenerika",
        identity,
        input,
      );
      // Without `Generika` nothing is sent at all. With an empty one the list has no codes, and
      // `true` withdraws the earlier advice.
      if (!output?.Generika) return;
      // The search below uses the codes without the prefix: "C12345" becomes "12345" again.
      const codes = listOf(output.Generika.Liek).map(({ Kod }) => unfixKodPolozky(Kod, list));
      response.send((msg) => {
        if (codes.length === 0) return msg.text(true);
        return msg
          .text(escapeHtml(`Generiká pre ${code}: ${codes.join(", ")}`))
          .search(`@liek ${codes.join(" ")} spoj=alebo hore=doplatok`)
          .forField("id", section)
          .advice();
      }, id);
    } catch (error) {
      reportFailure(response, error as SoapError, id);
    }
  }

  async #checkInteractions(
    { identity, patient, session }: PluginMessageData,
    response: Response,
  ): Promise<void> {
    const { RC } = getPatientIds((patient ?? {}) as Patient);
    const drugs = drugsOf(session);
    // Sorted, so that moving sections does not count as a change: 222 and 111 give "111|222" in
    // either order.
    const key = drugs
      .map(({ code }) => code)
      .sort()
      .join("|");
    // Has to be compared before the next two lines overwrite what is remembered.
    const isKnown = RC === this.#lastPatient && key === this.#lastDrugs;
    // Stored before the request leaves, so that a second edit during the wait does not ask the
    // same again. After a failure the set is forgotten only if no other check has replaced it
    // meanwhile.
    this.#lastPatient = RC;
    // A record without drugs clears the memory: when the same drug is put back, it is checked
    // again.
    this.#lastDrugs = RC && key ? key : undefined;
    if (!RC || !key || isKnown) return;
    try {
      // The period covers six months with the present one: in June it runs from January, as
      // `monthCode(5)` goes five months back.
      const output = await this.#ws.ask<{ InterakcieLiekovPacienta?: string }>(
        this.#interactions,
        "OverInterakciePacienta",
        identity,
        {
          ...getPatientIds(patient),
          KodyLiekov: { KodLieku: drugs.map(({ code, list }) => fixKodPolozky(code, list)) },
          FormaVystup: "API",
          ObdobieOd: monthCode(5),
          ObdobieDo: monthCode(),
        },
      );
      if (!output) return;
      const html = this.#ws.decodeHtml(output.InterakcieLiekovPacienta) ?? "";
      const codes = drugs.map(({ code }) => code).join(", ");
      const text = `Overerenie interakcií pacienta s ${drugs.length > 1 ? "liekmi" : "liekom"} ${codes}`;
      response.send((msg) => msg.text(escapeHtml(text)).html(html).advice(), "overenie");
    } catch (error) {
      // Nobody has checked them: the next change asks again.
      if (this.#lastPatient === RC && this.#lastDrugs === key) this.#lastDrugs = undefined;
      reportFailure(response, error as SoapError, "overenie");
    }
  }
}
