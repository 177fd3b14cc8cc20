/*
 * Expands whole templates with `TemplateParser` and compares the outcome in a short form. Section
 * drafts become markup through `JSONToDekurz`, pass through the parser and are read back with
 * `dekurzToJSON`, so conditions, variables, inserts and past sections are tested together. `start`
 * builds a parser with stubbed services for each expansion or group of them, while the past
 * records are shared by the tests and must stay unchanged. The conversion to text is set up once,
 * before any test runs.
 */
import { expect, it, vi } from "vitest";
import { setUpDekurzToText } from "../../../shared/dekurz-to-text.ts";
import type { Hr, Patient } from "../../../shared/types/record.ts";
import {
  content,
  type FieldDraft,
  hr,
  patient,
  r,
  type SectionDraft,
  section,
  vd,
  vv,
} from "../../../test/builders.ts";
import { dekurzToJSON, JSONToDekurz, sectionEntries } from "../data/index.ts";
import { elementsIn, parseHtml } from "../dom.ts";
import { getOlvaSections, getOlvaSectionsForTemplates } from "../olva-setup/index.ts";
import { offeringCondition, patientContext, type Template, TemplateParser } from "./index.ts";

setUpDekurzToText({ JSONToDekurz: (data) => JSONToDekurz(data, getOlvaSections(), "view"), parseHtml });

const catalogue = getOlvaSectionsForTemplates(null, null, true);
const t = (text: string): SectionDraft => section("t", { t: text });
/**
 * The kinds json, yaml and csv keep their value in the field `valueLong`, the others in `value`.
 * The value is markup, so a "<" that is meant as text has to be escaped by the case that passes
 * it.
 */
const variable = (name: string, type: string, value: string): SectionDraft =>
  section("premenna", {
    name,
    type: [type, { propValue: type }],
    [/json|yaml|csv/.test(type) ? "valueLong" : "value"]: value,
  });
const insert = (title: string, vars = ""): SectionDraft => section("vlozit", { title, vars });
const template = (title: string, ...sections: SectionDraft[]): Template => ({
  title,
  data: content(...sections),
});

/**
 * Counted back from now, because templates ask for the age of a record: with `d.period < 30` the
 * record of 10 days ago counts and the one of 40 days ago doesn't.
 */
const daysAgo = (days: number): string => new Date(Date.now() - days * 86_400_000).toISOString();
const record = (id: string, days: number, ...sections: SectionDraft[]): Hr => ({
  ...hr(...sections),
  id,
  time: daysAgo(days),
});

/** The open record was never saved, so it has no id. */
const { id: _, ...unsaved } = record("", 0, r("Otvorený"), vd("A00"));
/**
 * The two past records overlap in I10, Paralen and `vv` 160. Read from the newest, they give I10
 * and Paralen first; Ibalgin from the old record then finds I10 at index 0 and goes in at 1,
 * before Paralen, and the old Paralen is skipped as already met. The open record `hr-1` gets its
 * key as id from `patientContext`, and nothing of it may appear among the past sections.
 */
const records: { [key: string]: Hr } = {
  "hr-1": unsaved,
  new: record(
    "new",
    10,
    vd("I10"),
    r("Paralen", "1-0-1"),
    vv("160"),
    section("b-lv"),
    section("lv", { id: "[GLU]", value: "5" }),
    t("x"),
  ),
  old: record(
    "old",
    40,
    vd("I10"),
    section("r", { id: ["[777] Ibalgin", { id: "777" }] }),
    r("Paralen", "2-0-2"),
    vv("63"),
    vv("160"),
    vd("E11"),
    section("r-p", { id: "Bez kódu" }),
  ),
};

interface Setting {
  patient?: Partial<Patient>;
  sessions?: { [key: string]: Hr };
  templates?: Template[];
}

/**
 * The key of the open record is fixed to `hr-1`. A test that passes its own `sessions` without
 * that key therefore runs without a current record. The default `records` are handed over as they
 * are, not copied.
 */
function start({ patient: fields = {}, sessions = records, templates = [] }: Setting = {}) {
  const messages: unknown[] = [];
  // The service below looks up `context` at each call, so a test can replace it here after an
  // expansion has begun.
  const window = {
    context: () =>
      patientContext({
        identity: null,
        patient: patient(fields),
        isCapitated: false,
        records: sessions,
        sessionKey: "hr-1",
      }),
  };
  const toHtml = (one: Template) => JSONToDekurz(one.data!, catalogue);
  const parser = new TemplateParser({
    templatesApi: {
      // An empty source reaches this as `false` and matches templates of any source. The parser
      // takes the first hit, and an empty list makes the insert vanish without a message.
      getByTitle: async (title, source) =>
        templates
          .filter((one) => one.title === title && (!source || one.source === source))
          .map((doc) => ({ doc })),
    },
    getCurrentPatientContext: () => window.context(),
    templateToHtml: async (one) => toHtml(one),
    // Cloning the list as a whole keeps references between its sections, such as `_parentBlv`,
    // within the copy.
    patchHistorySections: async (sections) => structuredClone(sections),
    selConfigLabDef: () => false,
    qzDispatchUiMessage: ({ text }) => messages.push(text),
  });
  const expand = async (one: Template) => parser.parse(toHtml(one), one);
  return { parser, window, messages, expand };
}

/** The record content in short: the code of each section with what stands in its first field. */
const inShort = (html: string): string[] =>
  sectionEntries(dekurzToJSON(html))
    .sort((a, b) => a.order - b.order)
    .map(({ props, value }) => `${props.type} ${Object.values(value)[0]?.value ?? ""}`.trim());

/** Texts stand as they are stored: markup. */
const cases: [name: string, sections: SectionDraft[], result: string[]][] = [
  ["text without markers", [t("a { b } }}"), vd("I10")], ["t a { b } }}", "vd [I10]"]],
  ["values", [t("{{ vek > 18 }}, {{&nbsp;p.priezvisko }}, {{ zp }}")], ["t true, Novák, 25"]],
  [
    "a value of nothing",
    [t("a{{ 0 }}b{{ p.nič }}c{{ '0' }}d{{ + }}"), t("{{ false }}"), section("t")],
    ["t abc0d", "t"],
  ],
  ["markup within a marker", [t("{{ p.<b>meno</b> }} {{ 1 &lt; 2 }}")], ["t Ján true"]],
  ["a brace that nobody closed", [section("vd", { id: "{{ a", text: "b }}" })], ["vd {{ a"]],

  [
    "a section by a condition",
    [t("{{? vek &gt; 99}}"), t("A"), t("{{: vek &gt; 18}}"), t("B"), t("{{:}}"), t("C"), t("{{?}}"), t("D")],
    ["t B", "t D"],
  ],
  [
    "the last branch",
    [t("{{? 0}}"), t("A"), t("{{: 0}}"), t("B"), t("{{:}}"), t("C"), t("{{?}}"), t("D")],
    ["t C", "t D"],
  ],
  [
    "a condition that fails",
    [t("{{? p|nothing}}"), t("A"), t("{{?}}"), t("{{?? vek &gt; 1}}"), t("B")],
    ["t B"],
  ],
  [
    "texts by a condition",
    [t("{{? vek &gt; 18}}dospelý{{:}}dieťa{{?}}, {{? 0}}a{{: 0}}b{{: 1}}c{{:}}d{{?}}")],
    ["t dospelý, c"],
  ],
  ["no text for a condition that holds", [t("a{{? 1}}{{:}}b {{ zp }}{{?}}")], ["t ab"]],
  ["a condition without an end", [t("a{{? 0}}b")], ["t ab"]],

  [
    "variables",
    [
      variable("x", "text", "a &amp; b"),
      variable("dĺžka", "number", "1,5"),
      t("{{ var.x }} {{ var.dĺžka * 2 + 'š' }}"),
    ],
    ["t a &amp; b 3š"],
  ],
  [
    "a sign that begins no formatting as text",
    [
      variable("x", "text", "ALT &lt;ULN, kontrola"),
      variable("y", "text", "&lt;b12, AST &lt;i 3, pH &lt;7"),
      t("A {{ var.x }} B"),
      t(`{{ '&lt;b>ALT&lt;/b>&lt;br>' + var.y + '&lt;u class="x">C&lt;/u>' }} D`),
      t("{{&lt;? var.x }}"),
      t("{{&lt;?}}"),
    ],
    [
      "t A ALT &lt;ULN, kontrola B",
      't <b>ALT</b><br>&lt;b12, AST &lt;i 3, pH &lt;7<u class="x">C</u> D',
      "t ALT &lt;ULN, kontrola",
    ],
  ],
  [
    "structured variables",
    [
      variable("j", "json", '{<br>&nbsp;&nbsp;"a": [1, 2]}'),
      variable("y", "yaml", "a:<br>&nbsp;&nbsp;b: 012<br>&nbsp;&nbsp;c: 1.5<br>d: 3"),
      variable("c", "csv", '1;"x;y"<br>2;z<br>'),
      variable("broken", "json", "{"),
      t("{{ var.j.a[1] }} {{ var.y.a.b }} {{ var.y.a.c * 2 }} {{ var.c[0][1] }} {{ var.c|trans('length') }}"),
      t("{{ var.broken }}"),
    ],
    ["t 2 012 3 x;y 2"],
  ],

  [
    "past prescriptions, each drug once and behind its diagnosis",
    [t("{{&lt; sessions|getSections('r', 'r-p') }}")],
    ["vd [I10]", "r [777] Ibalgin", "r [12345] Paralen", "vd [E11]", "r-p Bez kódu"],
  ],
  [
    "past sections behind a text",
    [t("Výkony: {{&lt; sessions|getSections('vv')|where('d.isLast') }}")],
    ["t Výkony:", "vv [160]"],
  ],
  [
    "the same past sections once behind a section",
    [t("{{&lt; sessions|getSections('vv') }}A{{&lt; sessions|getSections('vv') }}")],
    ["t A", "vv [160]", "vv [63]"],
  ],
  ["a block of results with its values", [t("{{&lt; sessions|getSections('b-lv') }}")], ["b-lv", "lv [GLU]"]],
  [
    "past sections in place of the default ones",
    [t("{{&lt;? sessions|getSections('vv')}}"), t("A"), t("{{&lt;?}}"), t("B")],
    ["vv [160]", "vv [63]", "t B"],
  ],
  [
    "default sections until something is found",
    [
      t("{{&lt;? sessions|getSections('td')}}"),
      t("A"),
      t("{{&lt;? 'text'}}"),
      t("C"),
      t("{{&lt;? sessions|getSections('vv')}}"),
      t("{{&lt;?}}"),
      t("B"),
    ],
    ["t A", "t text", "t B"],
  ],
  [
    "what is asked of past sections",
    [
      t("{{ sessions|getSections('vv')|where('d.period &lt; 30')|trans('length') }}"),
      t(
        `{{ sessions|getSections('vv')|where("sekcia.kod _= '63' &amp;&amp; p.zp == 25 &amp;&amp; i == 1")|trans('length') }}`,
      ),
      t(
        `{{ sessions|getSections('r')|where("d|pred(s, 'vd')|trans('value', 'id')|trans('startsWith', '[I')")|trans('length') }}`,
      ),
      t(
        `{{ sessions|getSections('r')|where("sessions|getSections('vv')|where('sekcia.predchadzajuci')|trans('length')")|trans('length') }}`,
      ),
      t("{{ sessions|getSections('r')|trans('text') }}"),
      t("{{ sessions|getSections('r')|trans('sort', 's.value.schedule.value')|trans('text') }}"),
    ],
    [
      "t 1",
      "t 1",
      "t 3",
      "t 3",
      "t Ibalgin, davkovanie: <br>Paralen, davkovanie: 1-0-1",
      "t Paralen, davkovanie: 2-0-2<br>Ibalgin, davkovanie:",
    ],
  ],
];

// In the case with three history markers in a row, the first finds nothing, so A stays; the second
// finds a text, which hides C; the third finds sections, but they are left out because the text
// already stands for them. The marker without an expression then shows B again.
it.each(cases)("expands %s", async (_name, sections, result) => {
  // Some cases hold expressions that can't be worked out, such as a lone plus sign or `p|nothing`.
  // They count as false, and their errors would only clutter the output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  // A section that is empty from the start stays, while one that becomes empty by expansion is
  // dropped. That is why "a value of nothing" ends with a single bare `t`.
  expect(inShort(await start().expand(template("Skúška", ...sections)))).toEqual(result);
});

it("gives each template variables of its own, also around and behind an insert", async () => {
  // Three values compete for `d`: the declared "1", the "2" in `vars`, and what the insert passes,
  // which is `var.y[1]`, thus 4. The last one wins. For `x` the insert names a variable that
  // doesn't exist, so nothing is passed and the declared value stays.
  const dose = {
    ...template(
      "Dávka",
      variable("d", "text", "1"),
      variable("x", "text", "vnútri"),
      t("{{ var.d }} {{ var.x }}"),
    ),
    vars: { d: "2" },
  };
  // The condition on `var.d` fails here because `d` belongs to the inserted template only, and
  // `var.x` behind the insert still gives the outer value.
  const outer = template(
    "Skúška",
    variable("x", "text", "vonku"),
    variable("y", "json", "[3, 4]"),
    insert("Dávka", "d=var.y[1]|x=var.nothing|=0"),
    t("{{? var.d}}"),
    t("nothing of the insert is seen here"),
    t("{{?}}"),
    t("{{ var.x }}"),
    insert("Dvakrát"),
    insert("Neznámy"),
  );
  const twice = template("Dvakrát", insert("Dávka"), insert("Skúška"));
  const { expand, messages } = start({ templates: [outer, dose, twice] });
  // Two at once, as after two quick inserts; each tells of both templates that it doesn't insert again.
  const [first, second] = await Promise.all([expand(outer), expand(outer)]);
  expect(inShort(first)).toEqual(["t 4 vnútri", "t vonku"]);
  expect(second).toBe(first);
  // Two for each expansion: `Dvakrát` asks for `Dávka`, which was inserted before, and for
  // `Skúška`, which is on the list from the start as the template being expanded. The unknown
  // title adds none.
  expect(messages).toHaveLength(4);
  expect(messages).toContain("Nemôžete vložiť vzor 'Skúška' viac ako raz");
});

it("inserts a template once, or once in each branch of a condition, of which one stays", async () => {
  const inner = template("Vnútri", t("A"));
  const around = template("Okolo", insert("Vnútri"));
  const marker = (text: string) => t(`{{${text}}}`);
  // Gives the sections in short, joined by commas, and the number of refusals, so that a duplicate
  // is noticed even where the text would look the same.
  const expanded = async (...sections: SectionDraft[]) => {
    const { expand, messages } = start({ templates: [inner, around] });
    return [inShort(await expand(template("Skúška", ...sections))).join(), messages.length];
  };
  const [a, b] = [insert("Vnútri"), insert("Okolo")];
  // `first` stands before the condition, `second` in its branch and `third` in the further one.
  // The patient's `zp` is 25, so `second` stays.
  const inBranches = (...[first, second, third]: SectionDraft[][]) =>
    expanded(...first!, marker("? zp == 25"), ...second!, marker(": 1"), ...third!, marker("?"), t("B"));
  expect(await inBranches([], [a], [a])).toEqual(["t A,t B", 0]);
  expect(await expanded(marker("? 0"), a, marker(": 0"), b, marker(":"), a, marker("?"))).toEqual(["t A", 0]);
  // `Okolo` brings `Vnútri` in once more within the same branch. The list of inserted templates is
  // shared with nested expansions, so this is refused.
  expect(await inBranches([], [a, b], [])).toEqual(["t A,t B", 1]);
  expect(await inBranches([a], [t("C")], [a])).toEqual(["t A,t C,t B", 1]);
  // At the closing marker the templates of the other branches return to the list; the insert
  // behind the block is therefore a duplicate, although it stands outside of the condition.
  expect(await expanded(marker("? 1"), a, marker(":"), t("C"), marker("?"), a)).toEqual(["t A", 1]);
  // Two branches without a condition both stay, since neither marks the block as decided. They
  // count as standing beside each other, and the second insert is refused.
  expect(await expanded(marker("? 0"), marker(":"), a, marker(":"), a)).toEqual(["t A", 1]);
  expect(await expanded(a, marker(": 0"), marker(":"), a)).toEqual(["t A", 1]);
});

it("writes the values of attributes as text, and has bound fields worked out by the editor", async () => {
  // The quote would end an attribute and the rest would open a tag if the name were put into the
  // markup unescaped.
  const { expand } = start({ patient: { lastName: 'O"Hara <i>' } });
  const bound = (expression: string): FieldDraft => ["{{ x }}", { expr: expression }];
  const html = await expand(
    template(
      "Skúška",
      section("vd", { id: bound("={{ p.priezvisko }}"), text: bound("={{ 0 }}") }),
      section("zfp", { weight: bound("={{ 1.1 * 3 }}") }),
      t('<i title="{{ p.priezvisko }}">{{ p.priezvisko }}</i>{{ 1.1 * 3 }} {{ 8581234567890 }}'),
    ),
  );
  const fields = Object.fromEntries(
    elementsIn(parseHtml(html), "div").map((div) => [div.getAttribute("data-name"), div]),
  );
  expect(fields["id"]?.getAttribute("data-expr")).toBe('=O"Hara <i>');
  expect(fields["id"]?.getAttribute("data-bound-var")).toBe("");
  // Zero counts as no value, so no expression is left and the attribute is missing altogether.
  expect(fields["text"]?.getAttribute("data-expr")).toBeNull();
  // In binary floating point 1.1 * 3 is 3.3000000000000003, so numbers have to be rounded before
  // they are written. The 13 digits below show that rounding must not shorten large whole numbers.
  expect(fields["weight"]?.getAttribute("data-expr")).toBe("=3.3");
  expect(fields["t"]?.textContent).toContain("3.3 8581234567890");
  expect(elementsIn(parseHtml(html), "i")[0]?.getAttribute("title")).toBe('O"Hara <i>');
});

it("keeps to the patient for whom it began, and leaves his records as they are", async () => {
  const { expand, window } = start();
  // `patientContext` copies only records whose id differs from their key; the others reach the
  // expansion as the very objects in `records`, where a change would also spoil later tests.
  const before = structuredClone(records);
  const running = expand(
    template("Skúška", t("{{ p.meno }} {{&lt; sessions|getSections('vv')|where('d.isLast')}}")),
  );
  // `parse` reads the context before its first `await`, so it already has the patient when this
  // replacement is made. Any later look at the open patient would throw.
  window.context = () => {
    throw new Error("another patient is open now");
  };
  expect(inShort(await running)).toEqual(["t Ján", "vv [160]"]);
  expect(records).toEqual(before);
});

it("brings no result that the laboratory has corrected, whatever the template asks for", async () => {
  // All values share this date, and the two reports differ in `dLab`: HGB 45 was reported 9 days
  // ago and its correction to 145 came a day later.
  const date: FieldDraft = ["", { propValue: daysAgo(10) }];
  const reported = (days: number) => section("b-lv", { date }, { dLab: daysAgo(days) });
  const lv = (id: string, value: string, rank = "") => section("lv", { id, value, rank, date });
  const sessions = {
    // Taken over before the correction came, one under the name of the code list.
    visit: record("visit", 8, lv("[HGB] Hemoglobín", "45", "-"), lv("[CRP] CRP", "3")),
    laboratory: record(
      "laboratory",
      10,
      reported(9),
      lv("[HGB] Hb", "45", "-"),
      reported(8),
      lv("[CRP] CRP", "3"),
      lv("[HGB] Hb", "145"),
    ),
  };
  const { expand } = start({ sessions });
  // The query closes the parenthesis of `getSections` itself when it goes on with a filter, and
  // leaves its last one open. The full stop behind the marker keeps the section alive when nothing
  // is found; without text it would be dropped.
  const textOf = async (query: string) =>
    inShort(await expand(template("List", t(`{{ sessions|getSections(${query})|trans('text') }}.`))));
  expect(await textOf("'lv'")).toEqual(["t [CRP] CRP:3, [HGB] Hb:145."]);
  // Only the two values of 45 have this rank, and both are corrected. The correction isn't among
  // the entries, so validity has to be worked out from all sessions.
  expect(await textOf(`'lv')|where("s.value.rank.value == '-'"`)).toEqual(["t ."]);
  // The newest record is `visit`, whose HGB is outdated by a correction that stands in the other
  // record; only CRP remains.
  expect(await textOf("'lv')|where('d.isLast'")).toEqual(["t [CRP] CRP:3."]);
  const blocks = template("List", t("{{&lt; sessions|getSections('b-lv') }}"));
  // The first report held nothing but the corrected value, so its block is left out along with it.
  expect(inShort(await expand(blocks))).toEqual(["b-lv", "lv [CRP] CRP", "lv [HGB] Hb"]);
});

it("offers a template by all of its conditions, each for the patient who is open", async () => {
  // The conditions are joined by "or", so one that holds is enough. The last marker is a plain
  // value and adds nothing.
  const condition = offeringCondition(
    content(t("{{?? vek &gt; 60 }}"), t("x {{??sessions|getSections('td')|trans('length')}} {{ vek }}")),
  );
  expect(condition).toBe("(vek > 60) || (sessions|getSections('td')|trans('length'))");
  const old = start({ patient: { birthDate: "1940-01-01" } });
  const young = start();
  expect(await old.parser.isOffered(condition, old.window.context())).toBe(true);
  // This patient is not over 60 and has no `td` section, so the second condition yields a length
  // of 0, which counts as false.
  expect(await young.parser.isOffered(condition, young.window.context())).toBe(false);
  expect(await young.parser.isOffered("", young.window.context())).toBe(true);
});
