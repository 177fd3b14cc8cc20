/** The national interface, which two insurers offer in the same version. */
export const b2bFiles = {
  system: "ESB.Service.WS.B2B.V01.System.wsdl",
  poskytovatel: "ESB.Service.WS.B2B.V01.Poskytovatel.wsdl",
  poistenec: "ESB.Service.WS.B2B.V02.Poistenec.wsdl",
  lieky: "ESB.Service.WS.B2B.V01.Lieky.wsdl",
  erecept: "ESB.Service.WS.B2B.V03.ERecept.wsdl",
};
