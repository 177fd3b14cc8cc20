import type { Msg } from "../../../server/hxplugins/msg.ts";
import type { Response } from "../../../server/hxplugins/response.ts";
import type { PluginMessageData } from "../../../server/hxplugins/types.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { getPatientIds, type PatientIds } from "../codes.ts";
import { reportFailure } from "../failures.ts";
import type { SoapError } from "../soap/soap-error.ts";
import type { ServiceKey, ZpWs } from "../zp-ws.ts";

/** One message about one patient: what is asked of the insurer for it, and what the user is shown. */
export class PatientJob {
  readonly ws: ZpWs;
  readonly data: PluginMessageData;
  readonly response: Response;
  readonly patientKey: string;

  constructor(ws: ZpWs, data: PluginMessageData, response: Response, patientKey: string) {
    this.ws = ws;
    this.data = data;
    this.response = response;
    this.patientKey = patientKey;
  }

  /** What an action brings back, so that it reaches the same insurer about the same patient. */
  get payload(): { patient: unknown; billTo: string | undefined } {
    return { patient: this.data["patient"], billTo: this.data.healthInsurance };
  }

  ask<Output>(service: ServiceKey, operation: string, input: object = {}, keepFor = 0) {
    const ids: PatientIds = getPatientIds(this.data["patient"]);
    return this.ws.ask<Output>(service, operation, this.data.identity, { ...ids, ...input }, keepFor);
  }

  /** Takes the place of what stood under the same name for this patient. */
  show(name: string, fill: (msg: Msg) => unknown): void {
    this.response.send(fill, this.#id(name));
  }

  takeBack(name: string): void {
    this.response.send(true, this.#id(name));
  }

  fail(name: string, error: unknown): void {
    reportFailure(this.response, error as SoapError, this.#id(name));
  }

  /** An entry of the form that the window showed before it sent the action. */
  typed(section: string, field: string): string {
    return htmlToText(this.data["_input"]?.[section]?.[0]?.value?.[field]?.value).trim();
  }

  #id(name: string): string {
    return `${this.patientKey}|${name}`;
  }
}
