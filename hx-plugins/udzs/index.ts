/** The surveillance authority knows who insures a patient: the user hears when the practice has noted another one. */
import { join } from "node:path";
import type { PluginFactory } from "../../server/hxplugins/types.ts";
import { billto2ZP, rcDigits } from "../../shared/clever-utils.ts";
import { escapeHtml } from "../../shared/html-text.ts";
import { type Credentials, SoapClient, whenNeeded } from "../_zp/soap/client.ts";
import { SoapError } from "../_zp/soap/soap-error.ts";

interface Settings {
  /** In place of the address in the service's description. */
  endpoint?: string;
}

interface Result {
  /** The authority could tell. */
  status: boolean;
  aktualnaZP?: number | string;
  poznamka?: string;
}

const udzs: PluginFactory<Settings> = ({ endpoint }, _response, log, memoize) => {
  const client = whenNeeded(() =>
    SoapClient.create(join(import.meta.dirname, "overenie-poistenosti.wsdl"), { endpoint }),
  );

  async function ask(birthNumber: string, login: Credentials): Promise<Result> {
    const service = await client();
    const answer = await service.call<{ vysledokOverenia?: Result } | null>(
      "overitPoistenca",
      { rodneCislo: birthNumber },
      service.basic(login),
    );
    if (!answer?.vysledokOverenia) throw new SoapError("an answer without a result");
    return answer.vysledokOverenia;
  }

  /** The login is no part of what is remembered: an answer serves every doctor of the practice. */
  async function check(birthNumber: string, login: Credentials): Promise<Result> {
    const question = (about: string) => ask(about, login);
    return memoize ? (await memoize.fn(question))(birthNumber) : question(birthNumber);
  }

  return (_msg, { identity, patient, healthInsurance }, response) => {
    const { enable, username, password } = (identity?.config["udzs"] ?? {}) as Partial<Credentials> & {
      enable?: unknown;
    };
    if (Number(enable) !== 1) return false;
    if (!username || !password) {
      log.error("error in configuration: `username` and `password` are required.");
      return false;
    }
    // A stopped server left it, and nobody looks at that patient now.
    if (response.isLeftOver || typeof patient?.rc !== "string") return false;

    const birthNumber = rcDigits(patient.rc);
    response.start("Overovanie poistenca", birthNumber);
    check(birthNumber, { username, password }).then(
      ({ status, aktualnaZP = "", poznamka = "" }) => {
        const remark = escapeHtml(poznamka);
        if (!status)
          response.send((msg) => msg.text(`Neúspešné overenie ZP: ${remark}`).important(), birthNumber);
        else if (!aktualnaZP) response.send(`Poznámka o ZP: ${remark}`, birthNumber);
        else if (billto2ZP(aktualnaZP) !== billto2ZP(healthInsurance))
          response.send(`Odlišná ZP: ${escapeHtml(aktualnaZP)}`, birthNumber);
        response.end();
      },
      (error: SoapError) => {
        log.error(error.message);
        const { status, statusText } = error;
        response.end(status ? `${status}: ${statusText}` : "Problém s pripojením", birthNumber);
      },
    );
    return true;
  };
};

export default udzs;
