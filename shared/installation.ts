/**
 * Addresses of what lies outside. A practice sets its own in the server's settings (`qz.installation`), from where
 * windows learn them with the handshake. An empty one hides what needs it. Paths are put behind them with a slash.
 */
export const installation = {
  /** Stands below each invoice. */
  websiteUrl: "www.olva.example",
  supportEmail: "podpora@olva.example",
  /** The maker's store of help videos and of the questions that users send. */
  supportCloudUrl: "",
  /** Below it lie the downloads of each operating system. */
  downloadUrl: "https://stiahnut.olva.example",
  /** The maker's knowledge base, which the scope "@?" searches: scheme, host and port. */
  knowledgeBaseUrl: "",
  /** The portal of drugs, aids and foods, to which the items of a search lead. */
  drugPortalUrl: "",
  /** The regulation whose annex lists the codes of driving licences. */
  driverCodesUrl: "https://www.slov-lex.sk/pravne-predpisy/SK/ZZ/2009/9/",
  /** The service that keeps a practice's queues: its plugin works below it, and there is its terminal. */
  ecasenkaUrl: "https://ecasenka.olva.example",
  /** The page of another such service, which the waiting room shows in a frame. */
  stackWidgetUrl: "",
  /** Where doctors write their requests, and read results. */
  laboratoryPortals: { alphalab: "https://alphalab.example", synlab: "https://synlab.example" },
  /** Where a practice deals with each insurer. */
  insurerPortals: {
    "24": "https://portal-24.olva.example",
    "25": "https://portal-25.olva.example",
    "27": "https://portal-27.olva.example",
  },
};
export type Installation = typeof installation;

/** "lab.example" of "https://lab.example:8443/portal". */
export const domainOf = (address: string): string =>
  address.replace(/^https?:\/\//i, "").replace(/[:/].*$/, "");

type Addresses = { [name: string]: string | Addresses };

function lay(own: unknown, over: Addresses): void {
  if (typeof own !== "object" || own === null) return;
  for (const [name, value] of Object.entries(own)) {
    const usual = Object.hasOwn(over, name) ? over[name] : undefined;
    if (typeof usual === "object") lay(value, usual);
    else if (usual !== undefined && typeof value === "string") over[name] = value;
  }
}
/** Takes over the addresses that are given; whatever else stands there is no business of this program. */
export const setInstallation = (own: unknown): void => lay(own, installation);
