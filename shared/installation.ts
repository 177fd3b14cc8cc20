/** Addresses that an installation may set to its own before the interface starts. */
export const installation = {
  supportEmail: "podpora@olva.example",
  /** Below it lie the downloads of each operating system. */
  downloadUrl: "https://stiahnut.olva.example",
  /** The regulation whose annex lists the codes of driving licences. */
  driverCodesUrl: "https://www.slov-lex.sk/pravne-predpisy/SK/ZZ/2009/9/",
  /** By their domain names, with which their entries of the print list begin. */
  laboratoryPortals: { alphalab: "alphalab.example", synlab: "synlab.example" },
  /** Where a practice deals with each insurer. */
  insurerPortals: {
    "24": "https://portal-24.olva.example",
    "25": "https://portal-25.olva.example",
    "27": "https://portal-27.olva.example",
  },
};
