import { sharedBy, ZpWs } from "../zp-ws.ts";

class Vszp extends ZpWs {
  readonly key = "vszp";
  readonly zpCode = "VšZP";
  protected readonly folder = import.meta.dirname;
  protected readonly files = {
    system: "ESB.Service.WS.B2B.V01.System.wsdl",
    poskytovatel: "ESB.Service.WS.B2B.V01.Poskytovatel.wsdl",
    poistenec: "ESB.Service.WS.B2B.V02.Poistenec.wsdl",
    lieky: "ESB.Service.WS.B2B.V01.Lieky.wsdl",
    erecept: "ESB.Service.WS.B2B.V03.ERecept.wsdl",
  };
  protected override readonly announcements = { operation: "DajOznamyZP", member: "OznamZP" };
}

export const vszp = sharedBy(Vszp);
