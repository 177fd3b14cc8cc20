/** The messages in which a laboratory sends results: DASTA 3, in windows-1250. */
import iconv from "iconv-lite";
import { escapeHtml } from "../../../shared/html-text.ts";

export interface Measured {
  code: string;
  name: string;
  /** As the laboratory writes it: "5,25", "<0,1". */
  value: string;
  unit?: string;
  min?: string;
  max?: string;
  note?: string;
  /** When the sample was taken, if not with the others: "2026-03-05T08:15:00". */
  taken?: string;
}

export interface Report {
  patientCode: string;
  lastName: string;
  /** When the samples were taken, and when the report was made. */
  taken: string;
  reported?: string;
  request?: string;
  values: Measured[];
}

const element = (name: string, text: string | undefined) =>
  text === undefined ? "" : `<${name}>${escapeHtml(text)}</${name}>`;

function resultOf({ code, name, value, unit, min, max, note, taken }: Measured, report: Report): string {
  const isNumber = /^[<>]?[\d,]+$/.test(value);
  const request = report.request ? ` id_lo_is="${escapeHtml(report.request)}"` : "";
  const content = isNumber
    ? `<vrn priznak_kvant="">${element("hodnota", value)}<nazvy jednotka="${escapeHtml(unit)}" material="sérum"/>
       ${element("pozn", note)}<skala>${element("s4", min)}${element("s5", max)}</skala></vrn>`
    : `<vrx>${element("hodnota_nt", value)}</vrx>`;
  return `<vr typpol_fh="${isNumber ? 2 : "X"}" klic_nclp="${escapeHtml(code)}" id_lis="BIO|${escapeHtml(code)}"${request}>
      ${element("nazev_lclp", name)}${element("dat_du", taken ?? report.taken)}${content}</vr>`;
}

const patientOf = (report: Report): string => `<ip id_pac="1">
    ${element("rodcis", report.patientCode)}${element("prijmeni", report.lastName)}
    <v dat_vb="${report.reported ?? report.taken}">
      ${report.values.map((value) => resultOf(value, report)).join("\n      ")}
    </v>
  </ip>`;

/** One message for a doctor; `laboratory` is the name that he sees. */
export function messageOf(
  reports: Report[],
  { doctor = "A90001020", provider = "P90001020101", laboratory = "Laboratórium Údolie" } = {},
): Uint8Array {
  const xml = `<?xml version="1.0" encoding="windows-1250"?>
<!DOCTYPE dasta SYSTEM "ds030102.dtd">
<dasta id_soubor="demo" verze_ds="03.01.02" typ_odesm="LB">
<pm sr_lekar="${doctor}" sr_kod="${provider}"><a typ="O"><jmeno>Ambulancia</jmeno></a></pm>
<is sr_kod="L90001" sr_typ="L"><as><vnitrni>${escapeHtml(laboratory)}</vnitrni></as>
  ${reports.map(patientOf).join("\n  ")}
</is>
</dasta>
`;
  return Uint8Array.from(iconv.encode(xml, "windows-1250"));
}
