import { sharedBy, ZpWs } from "../zp-ws.ts";

class Blo extends ZpWs {
  readonly key = "blo";
  readonly zpCode = "Dôvera";
  protected readonly folder = import.meta.dirname;
  protected readonly files = {
    system: "ESB.Service.WS.B2B.V01.System.wsdl",
    poskytovatel: "ESB.Service.WS.B2B.V01.Poskytovatel.wsdl",
    poistenec: "ESB.Service.WS.B2B.V02.Poistenec.wsdl",
    lieky: "ESB.Service.WS.B2B.V01.Lieky.wsdl",
    erecept: "ESB.Service.WS.B2B.V03.ERecept.wsdl",
    platby: "ESB.Service.WS.B2B.V01.Platby.wsdl",
  };
}

export const blo = sharedBy(Blo);
