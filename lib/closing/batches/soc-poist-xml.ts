/*
 * Turns the lines of the social insurance batch into one XML text. The supplier's IBAN is split
 * into account and bank code for the head, each line becomes a numbered ZdravotnyVykon element in
 * the order in which the lines arrive, and writeXml serialises the tree. Nothing is checked or
 * sorted here, so findings and order have to come from the caller.
 */
import { rcDigits } from "../../../shared/clever-utils.ts";
import { parseIban } from "../../utils.ts";
import { writeXml, type XmlElement } from "../../xml.ts";
import type { BatchRun } from "../types.ts";
import { date, string } from "./fields.ts";
import type { SocPoistLine } from "./soc-poist.ts";

/** The social insurance's document, as its schema wants it. */

/** "000000-1234567890": the schema knows an account by prefix and number. */
function accountOf(iban: string | undefined): { account: string; bankCode: string } {
  const { account, bankCode } = parseIban(iban) || { account: "", bankCode: "" };
  // An empty account counts as whole, else the slices would make a lone "-" of it.
  // "0000001234567890" becomes "000000-1234567890".
  const isWhole = !account || account.includes("-");
  return { account: isWhole ? account : `${account.slice(0, 6)}-${account.slice(6)}`, bankCode };
}

export function socPoistXml(run: BatchRun, lines: SocPoistLine[]): string {
  const { masterState, pzsId, datumOdoslania = new Date() } = run;
  const { configHelper, ico } = masterState.company;
  const { account, bankCode } = accountOf(configHelper.getDodavatel(ico)?.["iban"] as string | undefined);
  const attributes = {
    AmbSW: "Olva",
    DatumVystavenia: date(datumOdoslania, "YYYY-MM-DD"),
    "xmlns:xsi": "http://www.w3.org/2001/XMLSchema-instance",
    "xsi:noNamespaceSchemaLocation": "SES_SYRIUS_v2012.xsd",
  };
  const services = lines.map((line, index): XmlElement => {
    const { patient, posudkovyLekar, vyziadane } = line;
    // Empty when the line has no such date; the element is then left out altogether instead of
    // being written empty.
    const requested = date(vyziadane, "YYYY-MM-DD");
    return [
      "ZdravotnyVykon",
      [
        ["PoradoveCisloVety", String(index + 1).padStart(7, "0")],
        ["KodPZS", pzsId],
        ["KodLekara", line.lekar.kodLekara],
        ["RodneCislo", string(rcDigits(patient.rc), 10)],
        ["Meno", string(patient.firstName)],
        ["Priezvisko", string(patient.lastName)],
        ["DatumVykonu", date(line.time, "YYYY-MM-DD")],
        ...(requested ? [["DatumVyziadania", requested] satisfies XmlElement] : []),
        ["CisloDPN", string(line.ppn, 24)],
        ["KodPosudkovehoLekara", string(posudkovyLekar.kod)],
        ["SkratkaVykonu", string(line.skratka, 24)],
        ["KodVykonu", string(line.vv)],
      ],
    ];
  });
  // PocetZV counts the same array that is spread below it, so the two can't disagree. The month
  // "2026/03" goes out as "2026-03".
  const root: XmlElement = [
    "ZZDRoot",
    [
      ["ICOPZS", ico],
      ["CisloBankovehoUctu", account],
      ["KodBanky", bankCode],
      ["ZuctovacieObdobie", masterState.monthId.replace("/", "-")],
      ["CisloDavky", "1"],
      ["PocetZV", String(services.length)],
      ...services,
    ],
    attributes,
  ];
  return writeXml(root, true);
}
