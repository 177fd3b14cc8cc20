/*
 * Describes one insurer to the shared client: the common WSDL files plus `platby`, all beside this
 * module.
 */
import { b2bFiles } from "../b2b.ts";
import { sharedBy, ZpWs } from "../zp-ws.ts";

class Blo extends ZpWs {
  readonly key = "blo";
  readonly zpCode = "Dôvera";
  protected readonly folder = import.meta.dirname;
  protected readonly files = { ...b2bFiles, platby: "ESB.Service.WS.B2B.V01.Platby.wsdl" };
}

export const blo = sharedBy(Blo);
