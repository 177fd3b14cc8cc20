/*
 * Feeds the reader small messages put together from templates and compares what it makes of them.
 * The innermost helper builds a measured value, which is wrapped into a result and then into a
 * message with one sender, patient and report; a test replaces just the part it is about. All
 * tests share one reader and one log, so a test that looks at the log has to empty it first. Where
 * files are needed, a test makes its own temporary folder and removes it at the end.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import iconv from "iconv-lite";
import { expect, it } from "vitest";
import { ProcessorDasta } from "./dasta.ts";
import { LvDedupper } from "./known-values.ts";

/**
 * Repeats the text from dasta.ts, which does not export it; both have to change together.
 */
const ONLY_IN_REPORT = "výsledok je len v správe laboratória";
const log: string[] = [];
/**
 * An error joins the line as its text, so its message can be matched in the log.
 */
const reader = new ProcessorDasta((level, ...parts) => log.push(`${level}: ${parts.join("; ")}`));

interface Parts {
  addressee?: string;
  sender?: string;
  patient?: string;
  report?: string;
}
/**
 * The sender and the report leave their elements open, because message() puts the patient and the
 * results inside and closes both after them. A replacement has to do the same.
 */
const usual = {
  addressee: '<pm sr_lekar="A1" sr_kod="P1"><a><jmeno>Ambulancia</jmeno></a></pm>',
  sender: '<is sr_kod="L1" sr_typ="L"><as><vnitrni>Údolie</vnitrni></as>',
  patient: "<rodcis>8551011234</rodcis><prijmeni> Líška </prijmeni>",
  report: '<v dat_vb="2026-03-06T12:00:00">',
};
const message = (results: string, parts: Parts = {}): string => {
  // Only a part that is left out falls back to the usual one; an empty string stays empty and
  // removes it from the message.
  const { addressee, sender, patient, report } = { ...usual, ...parts };
  return `<dasta>${addressee}${sender}<ip>${patient}${report}${results}</v></ip></is></dasta>`;
};
const result = (kind: string, content: string) =>
  `<vr typpol_fh="${kind}" klic_nclp="00812" id_lis="BIO|7" id_lo_is="55"><nazev_lclp>CRP</nazev_lclp>
   <dat_du>2026-03-05T08:15:00</dat_du>${content}</vr>`;
const measured = (kind: string, value: string, more = "") =>
  result(kind, `<vrn priznak_kvant="N"><hodnota>${value}</hodnota>${more}</vrn>`);

it("reads whose results they are, and from where", () => {
  // The second result gets another request number, so that both have to appear in idRequest, as
  // "55,56".
  const xml = message(measured("1", "6,1") + measured("1", "6,2").replace('"55"', '"56"'));
  // The empty object stands for the second result: the number of results is compared, its content
  // is not.
  expect(reader.processXmlString(xml, "link", 7)).toMatchObject([
    {
      ...{ identity: "A1@P1", labName: "Údolie", patientCode: "8551011234", lastName: "Líška" },
      ...{ dLab: new Date("2026-03-06T12:00:00Z"), idRequest: "55,56", sourceLink: "link", mark: 7 },
      rs: [{ labTest: "00812", typLab: "BIO", name: "CRP", dOdberu: new Date("2026-03-05T08:15:00Z") }, {}],
    },
  ]);
  // Each usual source is empty or does not count here. Without sr_lekar the doctor comes from the
  // sender's address, and the provider code then from the sender too, so P9 and not P1. Type "O"
  // takes the name of the laboratory from the addressee, and cispoj stands in for the empty
  // rodcis.
  const other: Parts = {
    addressee: '<pm sr_lekar="" sr_kod="P1"><a><jmeno>Ambulancia</jmeno></a></pm>',
    sender: '<is sr_kod="P9" sr_typ="O"><a><adr>A9</adr></a><as><vnitrni>Údolie</vnitrni></as>',
    patient: "<rodcis/><prijmeni/><p><cispoj>77</cispoj></p>",
  };
  const [found] = reader.processXmlString(message(measured("1", "1"), other));
  expect(found).toMatchObject({ identity: "A9@P9", labName: "Ambulancia", patientCode: "77" });
  expect(found).not.toHaveProperty("lastName");
});

// Only a kind made of digits turns texts into numbers: "5,25" is 5.25 for kind 2 but stays text
// for X. The sign needs an upper limit, so a lower one alone leaves it undefined. In the converted
// row 100 would lie below 200, but the local 5.6 is compared with 5.5 and gives 1. A note that
// replaces a missing value is no number, compares as neither below nor above, and gives 0.
it.each([
  [measured("2", "5,25"), { value: 5.25, comment: "", material: "" }],
  [measured("X", "5,25"), { value: "5,25", prec: "X" }],
  [measured("1", "&lt;0,1"), { value: "<0,1" }],
  [
    measured("1", "6,1", "<pozn>hem.</pozn><skala><s4>3,5</s4><s5>5,0</s5></skala>"),
    { value: 6.1, refMin: 3.5, refMax: 5, refSign: 1, comment: "hem.", priznak: "N" },
  ],
  [measured("1", "1", "<skala><s4>3,5</s4><s5>5,0</s5></skala>"), { refSign: -1 }],
  [measured("1", "1", "<skala><s4>3,5</s4></skala>"), { refMin: 3.5, refSign: undefined }],
  [measured("1", "1", '<nazvy jednotka="g/l" material="sérum"/>'), { unit: "g/l", material: "sérum" }],
  [measured("1", "1", "<jednotka>g/l</jednotka>"), { unit: "g/l" }],
  [
    measured(
      "1",
      "100",
      `<skala><s5>200</s5></skala>
       <prepocet hodnota_lok="5,6" jednotka_lclp="mmol/l"><skala_lok><s5>5,5</s5></skala_lok></prepocet>`,
    ),
    { value: 5.6, unit: "mmol/l", refMax: 5.5, refSign: 1 },
  ],
  [result("X", "<vrx><hodnota_nt>bez nálezu</hodnota_nt></vrx>"), { value: "bez nálezu" }],
  [result("X", ""), { value: "" }],
  [result("R", "<vrr><text><ptext>r</ptext></text></vrr>"), { value: "r" }],
  [result("B", "<vrb><text><ptext>b</ptext></text></vrb>"), { value: "b" }],
  [result("Z", "<vrz><text><ptext>z</ptext></text></vrz>"), { value: "z" }],
  [measured("1", ""), { value: "", comment: "", refSign: undefined }],
  [
    measured("1", "", "<pozn>hemolýza</pozn><skala><s4>2</s4><s5>5</s5></skala>"),
    { value: "hemolýza", refSign: 0 },
  ],
  [result("R", ""), { value: "" }],
  [result("R", "<vrr><text><ptext/></text><pozn>málo</pozn></vrr>"), { value: "málo" }],
  [result("R", "<vrx><hodnota_nt>r</hodnota_nt></vrx>"), { value: ONLY_IN_REPORT }],
  [result("4", ""), { value: ONLY_IN_REPORT }],
  [result("F", "<vrf>obrázok</vrf>"), { value: ONLY_IN_REPORT }],
  [
    measured("1", "1", "<pozn>< Request - Clinical info ></pozn>"),
    { comment: "| Request - Clinical info |" },
  ],
])("reads the value of %s", (xml, expected) => {
  const [found] = reader.processXmlString(message(xml));
  // The reader leaves out fields that are undefined, while toMatchObject wants an expected key to
  // exist even then; the default supplies it.
  expect({ refSign: undefined, ...found?.rs[0] }).toMatchObject(expected);
});

it("keeps the blanks of a table, which is known also from a time when it had lost them", () => {
  const table = "   E. coli  Proteus\nAMP   S        R";
  // The line breaks around the table and the blank at its end have to go, but not the three blanks
  // before "E. coli", which hold the columns in place.
  const [found] = reader.processXmlString(
    message(result("B", `<vrb><text><ptext>\r\n${table}\r\n </ptext></text></vrb>`)),
  );
  expect(found?.rs[0]?.value).toBe(table);
  const folder = mkdtempSync(join(tmpdir(), "olva-dasta-"));
  const known = new LvDedupper(folder);
  known.open();
  // The trimmed table is delivered first, as the value already known. The one with its blanks then
  // has to count as a repeat, so nothing of it is left.
  known.deduppeBlv({ ...found!, rs: [{ ...found!.rs[0]!, value: table.trim() }] }, "a.xml");
  expect(known.deduppeBlv(found!, "b.xml").rs).toEqual([]);
  known.close();
  rmSync(folder, { recursive: true });
});

// A time without a zone is read as UTC, and +01:00 moves 08:15 back to 07:15. The last two are no
// valid times, so the sample gets the time of the report, 12:00 on the next day.
it.each([
  ["2026-03-05T08:15", "2026-03-05T08:15:00Z"],
  ["2026-03-05T08:15:00+01:00", "2026-03-05T07:15:00Z"],
  ["2026-03-05", "2026-03-05T00:00:00Z"],
  ["2026-02-30T12:00:00", "2026-03-06T12:00:00Z"],
  ["ráno", "2026-03-06T12:00:00Z"],
])("reads the sample time %s", (text, expected) => {
  const [found] = reader.processXmlString(message(measured("1", "1").replace("2026-03-05T08:15:00", text)));
  expect(found?.rs[0]?.dOdberu).toEqual(new Date(expected));
});

it("reads all patients of all senders, and says of whom nothing can be recorded", () => {
  const one = message(measured("1", "1"), { report: '<v dat_vb="ráno">' });
  const timeless = one.replace("2026-03-05T08:15:00", "");
  // The first has neither code nor date, but no results either, so it gives an empty list and no
  // obstacle. The second has results but no patient code, and the third has no readable time at
  // all.
  const others = [
    ...[message("", { patient: "<rodcis/>", report: "<v>" }), message(measured("1", "1"), { patient: "" })],
    ...[timeless, message(measured("1", "2")).replace("Údolie", "Kopec")],
  ];
  // Only the sender elements are taken over, so that all of them share the addressee of the first
  // message.
  const senders = others.map((xml) => /<is .*<\/is>/s.exec(xml)?.[0]);
  const found = reader.processXmlString(one.replace("</dasta>", `${senders.join("")}</dasta>`));
  const taken = new Date("2026-03-05T08:15:00Z");
  expect(
    found.map(({ labName, obstacle, rs }) => [labName, obstacle ?? rs.map(({ value }) => value)]),
  ).toEqual([
    ["Údolie", [1]],
    ["Údolie", []],
    ["Údolie", "chyba RC pacienta"],
    ["Údolie", "chyba datum"],
    ["Kopec", [2]],
  ]);
  // "ráno" is no date for the report, so the time of its latest sample takes its place.
  expect(found[0]?.dLab).toEqual(taken);
});

it.each(["windows-1250", "utf8"])("reads %s, whatever the message says of itself", (encoding) => {
  const folder = mkdtempSync(join(tmpdir(), "olva-dasta-"));
  const path = join(folder, "a.xml");
  // The declaration names the other encoding on purpose: a reader that believed it would garble
  // "Líška" and "Údolie".
  const xml = `<?xml version="1.0" encoding="${encoding === "utf8" ? "windows-1250" : "utf-8"}"?>${message("")}`;
  writeFileSync(path, Uint8Array.from(iconv.encode(xml, encoding)));
  expect(reader.processXmlFile(path)).toMatchObject([{ lastName: "Líška", labName: "Údolie" }]);
  rmSync(folder, { recursive: true });
});

// Nine characters are the closing tag of dasta and the last sign of the tag before it, so the XML
// breaks off inside a tag.
it.each([
  ["XML that is cut off", message(measured("1", "1")).slice(0, -9), /./],
  ["no doctor", message("", { addressee: "<pm/>" }), /chyba kod lekara/],
  [
    "no laboratory",
    message("", { addressee: '<pm sr_lekar="A" sr_kod="P"/>', sender: "<is>" }),
    /chyba lab name/,
  ],
  ["no patient", message("").replace(/<ip>.*<\/ip>/s, ""), /no patient/],
])("refuses the whole file for %s", (_, xml, reason) => {
  const folder = mkdtempSync(join(tmpdir(), "olva-dasta-"));
  const path = join(folder, "a.xml");
  // Empties the very array that the reader writes to, so that only entries of this case are
  // matched.
  log.length = 0;
  writeFileSync(path, Uint8Array.from(iconv.encode(xml, "windows-1250")));
  expect(reader.processXmlFile(path)).toBeUndefined();
  expect(log.join("\n")).toMatch(reason);
  expect(log.at(-1)).toContain(path);
  rmSync(folder, { recursive: true });
});
