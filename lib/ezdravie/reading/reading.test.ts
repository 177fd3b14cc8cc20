/*
 * Tests both directions of reading: what is sent to the national system for a filter, and what
 * becomes of the answer. A fake client replaces the network and writes down each warning and each
 * id it is asked to name. Searches are compared as shortened XML. Answers are made with the
 * program's own message writer and parsed again, so the reader is tested on what the writer really
 * produces.
 */
import { expect, it } from "vitest";
import type { ExaminationFilter } from "../../../shared/types/plugin.ts";
import { content, type FieldDraft, section } from "../../../test/builders.ts";
import { parseXml, writeXml, type XmlElement, type XmlTree } from "../../xml.ts";
import { examinationMessage } from "../message/index.ts";
import { NzisError } from "../nzis-error.ts";
import { examinationsToHtml } from "./html.ts";
import { readExaminations } from "./records.ts";
import { findExaminations, isWithoutExaminations } from "./searches.ts";

/**
 * These two lists are filled by the shared client and never emptied. The test that compares them
 * whole must therefore stay the first one to read a record.
 */
const warnings: string[] = [];
const asked: string[] = [];
/**
 * Notes the id and gives every id the same code, so that only the name tells a doctor from a
 * department.
 */
const named = (displayName: string) => async (id: string) => {
  asked.push(id);
  return { displayName, code: "K1" };
};
const client = {
  log: { warn: (text: string) => warnings.push(text), debug: () => {} },
  przsUdaje: named("MUDr. Eva Malá"),
  pzsUdaje: named("Interná <ambulancia>"),
  // Three outcomes: "1" is known, "2" is unknown, and any other number can't be looked up. The
  // operator has to be "??", since "||" would turn the false of "2" into null.
  icoToJruzId: async (ico: string) => ({ "1": "J1", "2": false as const })[ico] ?? null,
  // Every code but "P1" is unknown; this lookup has no null.
  pzsToJruzId: async (code: string) => (code === "P1" ? "J2" : (false as const)),
};

/** What goes to the national system for a filter: the service, and its body without what never changes. */
async function sentFor(filter: ExaminationFilter, failure?: Error): Promise<string> {
  // Stays as it is when the search ends before anything is sent, which the cases with an unknown
  // provider or department expect.
  let sent = "nothing";
  const send = async (service: string, body: XmlElement, patient: string): Promise<XmlTree> => {
    // Shortens a root to the last two numbers of its oid: one that ends in ".40.110" becomes
    // "|40.110".
    const oid = /<root><oid>[\d.]+\.(\d+\.\d+)<\/oid><\/root>/g;
    // Noted before the failure is thrown, so a search that catches the failure can still be
    // compared.
    sent = `${service} ${patient} ${writeXml(body).replace(oid, "|$1")}`;
    if (failure) throw failure;
    return { name: "a" };
  };
  const answer = await findExaminations({ ...client, send }, "PAC", filter);
  // Removes the default namespace but not "xmlns:xsi", which has a colon where the pattern wants
  // "=". A null answer is marked at the end, as the request alone wouldn't show it.
  return sent.replace(/ xmlns="[^"]+"/, "") + (answer ? "" : " -> null");
}

/**
 * The body names the patient by a placeholder; the real id, "PAC", is handed to send separately.
 */
const patient = "<Pacient><extension>[[ESID]]</extension>|40.110</Pacient>";
/**
 * The three parts are joined without a separator, so each case spells out the exact order of the
 * elements.
 */
const criteria = (first: string, last: string, pages: string) =>
  `VyhladajZaznamyOVysetreniach_v3 PAC <ZaznamOVysetreniCriteria_v3 xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance">${first}${last}${pages}</ZaznamOVysetreniCriteria_v3>`;
const kinds = ["ODBORNOM_VYSETRENI", "ZOBRAZOVACOM_VYSETRENI"].map((kind) => `ZAZNAM_O_${kind}`);
const allKinds = [...kinds, "ZAZNAM_PREPUSTACIA_SPRAVA"]
  .map((kind) => `<TypVysetrenia>${kind}</TypVysetrenia>`)
  .join("");
const pages = (size: string, page: string, field: string, way: string) =>
  `<Strankovanie_Metadata><VelkostStranky>${size}</VelkostStranky><Index>${page}</Index></Strankovanie_Metadata><Triedenie_Metadata><Pole>${field}</Pole><Typ>${way}</Typ></Triedenie_Metadata>`;
/**
 * The paging and sorting used when the filter sets none: ten records, first page, newest first.
 */
const usual = pages("10", "1", "DatumVytvorenia", "DESC");

it.each<[string, ExaminationFilter, string]>([
  [
    "one record, whatever else is asked",
    { IDZaznamuVysetrenia: "027", IDVymennehoListku: "028", DatumOd: "2026-01-01" },
    `DajZaznamOVysetreni_v3 PAC <IdentifikatorZaznamuVysetrenia><IdZaznamuVysetrenia><extension>027</extension>|60.90</IdZaznamuVysetrenia>${patient}</IdentifikatorZaznamuVysetrenia>`,
  ],
  [
    "the answers to an exchange ticket",
    { IDVymennehoListku: "028", PoskytovatelZS: "2" },
    `VyhladajZaznamyOVysetreniPreZiadatela_v3 PAC <VyhladajZaznamyOVysetreniachPreZiadatela_Request>${patient}<ExternyIDVymennehoListku>028</ExternyIDVymennehoListku><Odporucanie_Odpoved>VYMENNYLISTOK_VYSLEDOK</Odporucanie_Odpoved></VyhladajZaznamyOVysetreniachPreZiadatela_Request>`,
  ],
  ["all records", {}, criteria(patient, allKinds, usual)],
  [
    "by all conditions",
    {
      ...{ page: 2, pageSize: "15", sortField: "TypVysetrenia", sortType: "ASC", TypVysetrenia: [] },
      ...{ DatumOd: "2026-01-01", DatumDo: "2026-02-01", DatumVysetreniaOd: "A", DatumVysetreniaDo: "B" },
      ...{ OdborneZameranie: "f", ZdravotnickaOdbornost: "s", OdbornyUtvarPZS: "P1", PoskytovatelZS: "1" },
    },
    criteria(
      `<DatumDo>2026-02-01</DatumDo><DatumOd>2026-01-01</DatumOd>${patient}<OdborneZameranie><codeValue>f</codeValue><codingScheme><oid>1.3.158.00165387.100.10.39</oid></codingScheme></OdborneZameranie>`,
      "<OdbornyUtvarPZS><extension>J2</extension>|40.70</OdbornyUtvarPZS><PoskytovatelZS><extension>J1</extension>|40.80</PoskytovatelZS><DatumVysetreniaOd>A</DatumVysetreniaOd><DatumVysetreniaDo>B</DatumVysetreniaDo><ZdravotnickaOdbornost><codeValue>s</codeValue><codingScheme><oid>1.3.158.00165387.100.10.34</oid></codingScheme></ZdravotnickaOdbornost>",
      pages("15", "2", "TypVysetrenia", "ASC"),
    ),
  ],
  [
    "by the national id of a department",
    { OdbornyUtvarPZS: "9", TypVysetrenia: null },
    criteria(patient + allKinds, "<OdbornyUtvarPZS><extension>9</extension>|40.70</OdbornyUtvarPZS>", usual),
  ],
  ["nothing of an unknown provider", { PoskytovatelZS: "2" }, "nothing -> null"],
  ["nothing of an unknown department", { OdbornyUtvarPZS: "p9" }, "nothing -> null"],
])("searches for %s", async (_what, filter, sent) => {
  // The whole request is compared, so an additional element or a changed order fails as well.
  expect(await sentFor(filter)).toBe(sent);
});

it("tells an unknown ticket from a refusal, and an unknown provider from one that nobody could look up", async () => {
  // Only the code for an unknown ticket becomes null. The refusal goes through to the caller, for
  // a ticket and for a single record alike.
  expect(await sentFor({ IDVymennehoListku: "1" }, new NzisError("E000001", "neznámy"))).toContain("-> null");
  for (const filter of [{ IDVymennehoListku: "1" }, { IDZaznamuVysetrenia: "1" }])
    await expect(sentFor(filter, new NzisError("E900001", "súhlas"))).rejects.toThrow("súhlas");
  // The fake client answers null for "3", which must be an error and not an empty result.
  await expect(sentFor({ PoskytovatelZS: "3" })).rejects.toThrow("IČO 3");
});

/** What a doctor wrote, as others get it back. */
const answerOf = (...extra: string[]): XmlTree => {
  // The shown text is the same for every choice, so what is read can only come from propValue.
  const id = (propValue: string): FieldDraft => ["voľba", { propValue }];
  const visit = {
    ts: "2019-03-05T06:05:00.000Z",
    time: "2019-03-05T06:01:00.000Z",
    data: content(
      section("od", { reason: id("O") }),
      section("o", { o: "A &lt; B<br>&lt;script&gt;" }),
      section("vd", { id: ["[I10] Hypertenzia", { id: "I10", idEzid: "I10" }] }),
      section("vd", { id: ["[J45] Astma", { id: "J45", idEzid: "J45" }] }),
    ),
  };
  const context = { ispzsInstallId: "12345", ehrSystem: "E", citlivostVysetrenia: 3 };
  const xml = writeXml(examinationMessage(visit, context));
  // A string pattern replaces just the first match, which puts the additional items at the end of
  // the only record.
  return parseXml(xml.replace("</content>", `${extra.join("")}</content>`));
};
const item = (title: string, value: string) =>
  `<items xsi:type="ELEMENT"><name><originalText>${title}</originalText></name>${value}</items>`;

it("reads a record by the titles of its items", async () => {
  // One item of an unknown type, one without a title and a second "Popis". The first leaves a
  // warning, the next leaves nothing, and the last turns the single value into a list.
  const answer = answerOf(
    item("Množstvo", '<value xsi:type="PQ_RANGE"/>'),
    item("", '<value xsi:type="BL"><value>true</value></value>'),
    item("Popis", '<value xsi:type="SIMPLE_TEXT"><originalText>druhý</originalText></value>'),
  );
  const [record] = await readExaminations(client, answer);
  // Turns maps into plain objects at every depth, so that the expectation can be written as a
  // literal.
  const plain = (value: unknown): unknown => {
    if (value instanceof Map) return Object.fromEntries([...value].map(([key, one]) => [key, plain(one)]));
    return Array.isArray(value) ? value.map(plain) : value;
  };
  // The first diagnosis of the visit is expected as the main one and the second is not; both stand
  // under one title.
  const diagnosis = (isMain: boolean, v: string) => ({
    "Hlavná diagnóza": { t: "bl", v: isMain },
    Diagnóza: { "Kód diagnózy": { t: "cv", v } },
  });
  expect(plain(record)).toEqual({
    "Typ vyšetrenia": "Záznam o vyšetrení - Specialization: Záznam o odbornom vyšetrení",
    "RC ID": "027001234519054651005",
    PZS: "K1 - Interná <ambulancia>",
    "Dátum a čas odoslania": { t: "ts", v: "[[NOW]]" },
    "Dátum a čas vyšetrenia": { t: "ts", v: "2019-03-05T06:01:00.000Z" },
    Popis: [
      { t: "simpletext", v: "A < B\n<script>" },
      { t: "simpletext", v: "druhý" },
    ],
    Dispenzarizácia: { t: "bl", v: false },
    "Urgentnosť vyšetrenia": { t: "cv", v: "Bežné" },
    "Diagnostický záver": [diagnosis(true, "Hypertenzia"), diagnosis(false, "Astma")],
    "Odosielajúci lekár": [
      {
        "Identifikácia ZPrac": { t: "ii", v: "MUDr. Eva Malá (K1)" },
        "Identifikácia OÚ PZS": { t: "ii", v: "K1 - Interná <ambulancia>" },
        "Špecializácia lekára": { t: "cv", v: "[[UserContextSpecialization.display]]" },
      },
    ],
  });
  // "PQ_RANGE" is reported as "PqRange". The item without a title isn't reported, because its
  // value is never looked at.
  expect(warnings).toEqual(["Unknown type: PqRange"]);
  // The facility of the record is named before its items are read, then the doctor and the
  // department inside the cluster. The order is certain because each lookup is awaited before the
  // next.
  expect(asked).toEqual(["[[IDOUPZS]]", "[[IDZPr]]", "[[IDOUPZS]]"]);
});

it("shows records as escaped text, in a list with a link to each", async () => {
  const html = await examinationsToHtml(client, answerOf());
  // The line break of the finding stays a real one, while markup that the doctor typed stays text.
  expect(html).toContain("<b>Popis:</b> A &lt; B\n&lt;script&gt;</p>");
  // Stored as 6:01 UTC and expected an hour later, as in Central European winter time.
  expect(html).toContain("<b>Dátum a čas vyšetrenia:</b> 05.03.2019 07:01</p>");
  // Each level moves in by 20 pixels: the cluster at 0, its items at 20, the items of the inner
  // cluster at 40.
  const second = `<p style="margin-left: 0px"><b>Diagnostický záver:</b></p><p style="margin-left: 20px"><b>Hlavná diagnóza:</b> nie</p><p style="margin-left: 20px"><b>Diagnóza:</b></p><p style="margin-left: 40px"><b>Kód diagnózy:</b> Astma</p>`;
  expect(html).toContain(second);
  expect(html).not.toContain("Získať detail");
  expect(await examinationsToHtml(client, answerOf(), true)).toContain('data-id="027001234519054651005"');
});

it("knows an answer without records", async () => {
  // Has the element around the records but no record in it.
  const empty = { name: "a", children: [{ name: "all_compositions" }] };
  expect([null, { name: "a" }, empty, answerOf()].map(isWithoutExaminations)).toEqual([
    true,
    true,
    true,
    false,
  ]);
  // The section must have nothing at all between its tags, not even a space, or the style for an
  // empty list wouldn't show its message.
  expect(await examinationsToHtml(client, empty, true)).toMatch(/<section class="ev-list"><\/section>$/);
});
