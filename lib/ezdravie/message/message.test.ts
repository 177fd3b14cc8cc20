/*
 * Builds visits from short drafts, turns them into messages and checks each against the schema in
 * message.xsd. Three visits are also compared whole with golden files; the other tests read single
 * items back by their titles. The clock stands still, because a part of the message depends on
 * today's date.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { XmlDocument, type XmlNode, XsdValidator } from "libxml2-wasm";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { content, type FieldDraft, type SectionDraft, section } from "../../../test/builders.ts";
import { writeXml } from "../../xml.ts";
import { examinationMessage } from "./index.ts";

// Months count from 0, so this is 10 March 2026, 9:00 UTC. The second ticket of the full visit has
// no date and gets one a year from now; with a running clock its golden file would fail the next
// day. Only Date is replaced, so real timers go on working.
beforeEach(() => vi.useFakeTimers({ now: Date.UTC(2026, 2, 10, 9), toFake: ["Date"] }));
afterEach(() => vi.useRealTimers());

/**
 * Names are resolved beside this file, whatever directory the tests are started from.
 */
const read = (name: string) => readFileSync(join(import.meta.dirname, name), "utf8");
/**
 * Parsed once and shared by all tests, since validating doesn't use it up.
 */
const schema = XsdValidator.fromDoc(XmlDocument.fromString(read("message.xsd")));
const context = { ispzsInstallId: "12345", ehrSystem: "EHR-1", citlivostVysetrenia: 3 };

/**
 * A draft of a field is its shown text followed by its properties. The code for the national
 * system is in idEzid; "x" merely fills the id.
 */
const item = (ezId: string, value: string): FieldDraft => [value, { id: "x", idEzid: ezId }];
const option = (id: string): FieldDraft => [`voľba ${id}`, { propValue: id }];
const text = (code: string, value: string) => section(code, { [code]: value });
const history = (code: string, value: string) => section(code, { text: value });
const vd = (ezId: string, value: string) => section("vd", { id: item(ezId, value) });

/** First stored four minutes after the patient came. */
const visit = (...sections: SectionDraft[]) => ({
  ts: "2019-03-05T06:05:00.000Z",
  time: "2019-03-05T06:01:00.000Z",
  data: content(...sections),
});

/** The message that is sent, found valid. */
function valid(record: { ts?: string; time?: string }): string {
  // Validation throws on a document that breaks the schema, so a string that is returned has
  // passed it. The parsed document lives outside the JavaScript heap and is released by "using" at
  // the end of the block.
  const sent = writeXml(examinationMessage(record, context));
  using document = XmlDocument.fromString(sent);
  schema.validate(document);
  return sent;
}

/** By the titles of the items, what each says. */
function saidBy(record: { ts?: string; time?: string }): { [title: string]: string } {
  using document = XmlDocument.fromString(valid(record));
  // Matching by local name spares the search a namespace prefix. The content joins the texts of
  // all descendants, which is why a coded value reads as its list, code and display name run
  // together.
  const last = (item: XmlNode, name: string) => item.find(`*[local-name()='${name}']`).at(-1)?.content ?? "";
  const items = document.find("//*[local-name()='items']");
  // Items inside a cluster have another element name, so only the cluster's own title appears
  // here. Titles keep the order of the document; of two equal ones the later value wins.
  return Object.fromEntries(items.map((item) => [last(item, "name"), last(item, "value")]));
}

const plain = visit(
  text("s", "bolesti hlavy"),
  text("o", "Tlak 150/90, srdce a pľúca <b>v norme</b>."),
  vd("I10", "[I10] Primárna artériová hypertenzia"),
  text("z", "Kontrola o mesiac."),
);

/**
 * Covers repeated sections, codes with and without an "@" suffix, and two tickets: one filled in,
 * the other with an empty kind, blank patient information and no date.
 */
const full = visit(
  section("od", { reason: option("V"), id: "027005432118123456788" }),
  history("ga", "gynekologická"),
  history("pa", "pracovná"),
  history("ra", "rodinná"),
  history("oa", "osobná"),
  history("oa", "osobná, druhá"),
  history("la", "lieky"),
  history("aa", "alergie"),
  history("sa", "sociálna"),
  text("o", "nález"),
  vd("I10@10", "[I10] Primárna artériová hypertenzia"),
  section("td", { id: item("E11.9", "[E11.9] Diabetes"), dispenzarizacia: ["áno", { propValue: true }] }),
  vd("E11.9", "[E11.9] Diabetes mellitus 2. typu"),
  section("vl", {
    text: "ECHO<br>srdca",
    odbor: item("001@3", "[001] vnútorné lekárstvo"),
    druh: item("100", "[100] všeobecná ambulancia"),
    patientInfo: "Prísť nalačno.",
    urgency: option("neodkladne"),
    platnost: ["4.4.2019", { propValue: "2019-04-03T22:00:00.000Z" }],
  }),
  vd("J45", "[J45] Astma"),
  section("vl", { text: "Spirometria", odbor: item("002", "infektológia"), druh: "", patientInfo: " " }),
  text("z", "záver"),
);

/** Pasted from anywhere; the golden file counts the long run. */
const hostile = visit(
  section("od", { reason: option("O") }),
  text(
    "o",
    "5 &lt; 6 &amp; 7 &gt; 3 ]]&gt; &lt;/originalText&gt; \u0000\u000b[[NOW]] &quot;ž😀&quot; \ud83d<!-- preč -->",
  ),
  history("oa", "&amp;".repeat(100_000)),
  vd("I10@9", "<b>[I10]</b> A &amp; B &lt;script&gt;"),
  text("z", "[[ESID]]"),
);

describe("the message", () => {
  it.each([
    ["plain", plain],
    ["full", full],
    ["hostile", hostile],
  ])("of a %s visit is sent in one line and shown in many", (name, record) => {
    // The second argument asks for the indented form, which is the one kept in the golden files.
    const shown = writeXml(examinationMessage(record, context), true);
    // Taking out each line break with its indentation before a tag must give the sent form.
    // Comparing to a boolean keeps a failure from printing texts of hundreds of kilobytes.
    expect(valid(record) === shown.replace(/\n *(?=<)/g, "").trim()).toBe(true);
    // Each "&amp;" has five characters, so a run of 5000 characters is written as "1000 × &amp;".
    const countRuns = (xml: string) => xml.replace(/(?:&amp;){1000,}/g, (run) => `${run.length / 5} × &amp;`);
    expect(countRuns(shown)).toBe(read(`${name}.golden.xml`));
  });

  it("says the least of an empty visit", () => {
    // Without a time of its own the examination gets the same placeholder as the sending. Two
    // further items are written even though the visit has no sections.
    expect(saidBy({ ts: "2019-03-05T06:05:00.000Z" })).toEqual({
      "Dátum a čas odoslania": "[[NOW]]",
      "Dátum a čas vyšetrenia": "[[NOW]]",
      Dispenzarizácia: "false",
      "Urgentnosť vyšetrenia": "1.3.158.00165387.100.10.123200000116814Bežné",
    });
  });

  it("leaves out what the doctor left empty, but for the patient's history", () => {
    // A lone line break and a hard space count as empty, and "0" counts as no.
    const empty = visit(
      section("od", { reason: option("V"), id: "" }),
      text("o", "<br>"),
      text("z", "&nbsp;"),
      history("pa", ""),
      section("td", { id: item("I10", "[I10]"), dispenzarizacia: ["", { propValue: "0" }] }),
      section("vl", {}),
    );
    const said = saidBy(empty);
    // Arrays are compared in order, so this also fixes the sequence of the items.
    expect(Object.keys(said)).toEqual([
      "Dátum a čas odoslania",
      "Dátum a čas vyšetrenia",
      "Anamnéza",
      "Dispenzarizácia",
      "Urgentnosť vyšetrenia",
      "Odporúčané vyšetrenie",
    ]);
    expect(said).toMatchObject({ Anamnéza: "", Dispenzarizácia: "false" });
  });

  it("cuts a text only when it is too long", () => {
    const whole = "x".repeat(85_000);
    // The second text has 85,001 characters. It is cut to 84,997 and three dots are added, so the
    // limit of 85,000 includes the dots.
    const said = saidBy(visit(text("o", whole), text("z", `${whole}y`)));
    expect(said["Popis"] === whole).toBe(true);
    expect(said["Odporúčanie"] === `${whole.slice(3)}...`).toBe(true);
  });

  it("is refused for a record without a moment to number it by", () => {
    // There is no "ts", and "kedysi" can't be read as a time.
    expect(() => examinationMessage({ time: "kedysi" }, context)).toThrow("Dekurz nemá čas vzniku");
  });
});
