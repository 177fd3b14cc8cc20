import { parseIban } from "../../utils.ts";
import type { BatchRun } from "../types.ts";
import { date, string } from "./fields.ts";
import { fixRc } from "./insured.ts";
import type { SocPoistLine } from "./soc-poist.ts";

/** The social insurance's document, as its schema wants it. */

type Element = [name: string, content: string | Element[]];

const references: { [sign: string]: string } = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

/** Control characters may not stand in XML, not even as references. */
const escapeXml = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are to be found
  text.replace(/[\x00-\x08\x0b\x0c\x0e-\x1f]/g, "").replace(/[&<>"]/g, (sign) => references[sign] ?? sign);

function write([name, content]: Element, indent: string, attributes = ""): string {
  if (content.length === 0) return `${indent}<${name}${attributes}/>\n`;
  const inner =
    typeof content === "string"
      ? escapeXml(content)
      : `\n${content.map((element) => write(element, `${indent}  `)).join("")}${indent}`;
  return `${indent}<${name}${attributes}>${inner}</${name}>\n`;
}

/** "000000-1234567890": the schema knows an account by prefix and number. */
function accountOf(iban: string | undefined): { account: string; bankCode: string } {
  const { account, bankCode } = parseIban(iban) || { account: "", bankCode: "" };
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
  const services = lines.map((line, index): Element => {
    const { patient, posudkovyLekar, vyziadane } = line;
    const requested = date(vyziadane, "YYYY-MM-DD");
    return [
      "ZdravotnyVykon",
      [
        ["PoradoveCisloVety", String(index + 1).padStart(7, "0")],
        ["KodPZS", pzsId],
        ["KodLekara", line.lekar.kodLekara],
        ["RodneCislo", string(fixRc(patient.rc), 10)],
        ["Meno", string(patient.firstName)],
        ["Priezvisko", string(patient.lastName)],
        ["DatumVykonu", date(line.time, "YYYY-MM-DD")],
        ...(requested ? [["DatumVyziadania", requested] satisfies Element] : []),
        ["CisloDPN", string(line.ppn, 24)],
        ["KodPosudkovehoLekara", string(posudkovyLekar.kod)],
        ["SkratkaVykonu", string(line.skratka, 24)],
        ["KodVykonu", string(line.vv)],
      ],
    ];
  });
  const root: Element = [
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
  ];
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeXml(value)}"`);
  return write(root, "", written.join(""));
}
