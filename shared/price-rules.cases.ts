/** Expressions, rule contexts and price lists on 12 June 2024 at 10:00. Run in Node and in a page. */
import socialInsurance from "../demo/cenniky/soc/cennik.json" with { type: "json" };
import insurer from "../demo/cenniky/zp/cennik.json" with { type: "json" };
import { type FieldDraft, hr, patient, type SectionDraft, section, td, vd, vv } from "../test/builders.ts";
import { ExpressionLanguage } from "./expression.ts";
import { contextPatient, getContext, sharedRuleTransforms } from "./patient-context.ts";
import { PriceBuilder, type PriceRules } from "./price-builder.ts";
import type { Hr, Patient, SectionEntry } from "./types/record.ts";

/**
 * Nothing is compared here. Values may be arrays, objects or undefined, so whoever checks them has
 * to compare in depth and must tell undefined from null.
 */
export interface Outcome {
  name: string;
  expected: unknown;
  got: unknown;
}

/**
 * The text has no time zone and is read as local time, so the visit falls on the same day wherever
 * the cases run. It also serves as the id, which makes visits of one moment share it.
 */
const visit = (time: string, ...sections: SectionDraft[]): Hr => ({
  ...hr(...sections),
  id: time,
  time: new Date(time).toISOString(),
});
const sectionOf = (record: Hr, code: string, index = 0) => record.data?.[code]?.[index] as SectionEntry;
/**
 * Local midnight, for the same reason: the day must print as written in every zone.
 */
const date = (day: string): FieldDraft => ["", { propValue: new Date(`${day}T00:00:00`).toISOString() }];

/** What the language gives, over a record as a page or a laboratory may have stored it. */
async function expressionCases(): Promise<Outcome[]> {
  // The language is the cases' own, so the transform and the operator added below don't reach the
  // one that price lists use.
  const language = new ExpressionLanguage();
  sharedRuleTransforms(language);
  // Answers only after a moment, to show that results are awaited before the next transform or
  // operator: `(1|later|later)` is 3, and with the 5 weeks of 40 days the sum is 8.
  language.addTransforms({ later: (value: number) => new Promise((done) => setTimeout(done, 1, value + 1)) });
  // Fails on a number, which has no toLowerCase. The last expression relies on this to show that
  // an operator that throws counts as false.
  language.addBinaryOp("_=", 20, (a: string, b: string) => a.toLowerCase() === b.toLowerCase());
  let reads = 0;
  const context = {
    kod: 160,
    s: { text: "Nový", list: [{ n: 1 }, { n: 2 }] },
    constructor: "own",
    // No expression names this variable. The counter would rise if the language copied the context
    // or read through it, which would be costly for the lazy contexts of patients.
    get lazy() {
      reads++;
      return 7;
    },
  };
  const cases: [expression: string, value: unknown][] = [
    ["kod == '160' && kod in ['25', '160']", true],
    ["s.list[1].n + s.list[.n > 1][0].n * 10", 22],
    ["s.list.n", 1],
    ["1 || missing.x && missing", 1],
    ["!missing.path.of.names ? 'none' : 'some'", "none"],
    ["(1|later|later) + (40|vTyzdnoch)", 8],
    ["s.text _= 'nový'", true],
    ["'1.3.2024'|rozdiel('01.04.24')", 31],
    ["'11.6.2024'|rozdiel", 1],
    ["[730|vRokoch, 65|vMesiacoch]", [2, 2]],
    ["", undefined],
    ["constructor", "own"],
    // Nothing of JavaScript itself can be reached.
    ["toString", undefined],
    ["s['con' + 'structor']", undefined],
    ["s.text.constructor", undefined],
    ["s['__proto__'].constructor", undefined],
    ["s.list['map']", undefined],
    // What fails counts as false.
    ["s.text|constructor", false],
    ["kod ==", false],
    ["kod _= 'x'", false],
  ];
  const outcomes: Outcome[] = [];
  for (const [name, expected] of cases)
    outcomes.push({ name, expected, got: await language.evaluateOrFalse(name, context) });
  // Has to come after the loop, when all expressions have run.
  outcomes.push({ name: "reads no variable that is not named", expected: 0, got: reads });
  return outcomes;
}

/**
 * One diagnosis, I10, is written in 2019 and ended in 2023. Service 5702 appears twice, so that
 * the current one has a chain of two predecessors. Service 160 is more than two years old, which
 * the recommendations need.
 */
const history = [
  visit("2019-03-10T08:00", td("I10", { from: date("2018-12-31") }), vv("160", { propBody: 1 }, 1)),
  visit("2023-01-05T08:00", vv("5702", { propBody: 300 }, 1), section("xtd", { id: ["", { id: "I10" }] })),
  visit("2024-05-20T08:00", vv("5702", { propBody: 300 }, 1), td("E78")),
];
/**
 * The order of sections matters. No diagnosis stands before service 60, while 5702 has two and
 * must get the nearer one, I10. Service 60 has no points of its own, only those under an insurer's
 * number.
 */
const current = visit(
  "2024-06-12T09:00",
  vv("60", { propP25body: "120" }, 1),
  vd("J00"),
  vd("I10"),
  vv("5702", { propBody: "300", propType: "x" }, 2),
  section("od", { reason: ["", { propValue: "A" }] }),
  section("oc", { id: ["", { id: "T" }], datum: ["", {}] }),
);
const records = [...history, current];

async function contextCases(): Promise<Outcome[]> {
  const language = new ExpressionLanguage();
  sharedRuleTransforms(language);
  // The period is null, so ages are those of today unless `kuDnu` is given. `cena` stands for any
  // parameter of a price list.
  const evaluate = (expression: string, who: Patient, code?: string, index?: number, kuDnu?: string) =>
    language.evaluate(
      expression,
      getContext(
        null,
        { info: { name: "MUDr. Lipa" } },
        who,
        true,
        records,
        current,
        code ? sectionOf(current, code, index) : null,
        { kuDnu, cena: 3 },
      ),
    );
  const jan = patient();
  const born = (birthDate?: string) => patient({ birthDate });
  // The third member holds the remaining arguments of `evaluate`: patient, section code, index and
  // day. From 16.02.1976 to 16.02.2000 there are 24 years with 6 leap days, hence 24 * 365 + 6 =
  // 8766 days.
  const cases: [expression: string, value: unknown, context: [Patient, string?, number?, string?]][] = [
    ["[identita.nazov, cena, dekurz.datum, d.vv[1].kod]", ["MUDr. Lipa", 3, "12.06.2024", "5702"], [jan]],
    [
      "[p.celeMeno, pacient.rc0, p.typ, p.datumNarodenia]",
      ["Novák Ján", "7602161237", "SK", "16.02.1976"],
      [jan],
    ],
    ["[p.vek, p.vekDni]", [24, 8766], [jan, undefined, undefined, "16.02.2000"]],
    ["[p.vek, p.vekDni, p|vekDni('12.6.2024')]", [0, 74, 74], [born("2024-03-30")]],
    ["p|vekMedzi(0, 1) && p|vekMedzi(0, 0) && !(p|vekMedzi(1, 0))", true, [born("2024-03-30")]],
    ["[p.datumNarodenia, p|vekDni, p.vek < 18, p.vek >= 18]", [null, false, false, false], [born()]],
    ["p.typ", "CU", [patient({ code: "BE1234567" })]],
    ["p.typ", "EU", [patient({ code: "123456-CZ" })]],
    // Points that only the insurer of the record gives; no diagnosis stands before.
    [
      "[s.body, s.pocet, s.bodyCelkom, s.diagnoza, s.predchadzajuci]",
      [120, 1, 120, false, false],
      [jan, "vv", 0],
    ],
    ["[vykon.bodyCelkom, vv.diagnoza, sekcia.typ, s.sekciaKod]", [600, "I10", "x", "vv"], [jan, "vv", 1]],
    [
      "[s.predchadzajuci.sekciaDatum, s.predchadzajuci.predchadzajuci.sekciaDatum]",
      ["20.05.2024", "05.01.2023"],
      [jan, "vv", 1],
    ],
    ["[s.jeNeodkladna, s.sekciaDatum]", [true, "12.06.2024"], [jan, "od"]],
    ["[s.typ, s.datum]", ["T", null], [jan, "oc"]],
  ];
  const outcomes: Outcome[] = [];
  for (const [name, expected, context] of cases)
    outcomes.push({ name, expected, got: await evaluate(name, ...context) });

  const started = sectionOf(history[0]!, "td");
  // Added at the end of the list although it is older than the current visit; the history is
  // sorted by time, so the place makes no difference. It is newer than the end of 2023 and makes
  // I10 last again.
  const again = visit("2024-06-01T08:00", td("I10"));
  const tdOf = (hrs: Hr[]) => {
    const { s } = getContext(null, null, null, false, hrs, history[0], started);
    return [s?.["zacaty"], s?.["zruseny"]];
  };
  outcomes.push({
    name: "a diagnosis is ended until it is written again",
    expected: [
      ["31.12.2018", "05.01.2023"],
      ["31.12.2018", false],
    ],
    got: [tdOf(records), tdOf([...records, again])],
  });
  // Both contexts are built before either age is read. Were the day shared between them, the two
  // ages would be equal.
  const ages = ["1.1.2000", "1.1.2010"].map((kuDnu) => contextPatient(null, jan, false, [], null, { kuDnu }));
  outcomes.push({ name: "every context keeps its day", expected: [23, 33], got: ages.map(({ vek }) => vek) });

  const april = { from: new Date("2024-04-01T00:00"), to: new Date("2024-04-30T23:59:59.999") };
  const daysOf = async (period: unknown, record: Hr | null, kuDnu?: string) => {
    // The two variables and the transform without a day must all agree on the day they use.
    const p = contextPatient(period, born("2023-04-20"), true, [], record, { kuDnu });
    return [p.vek, p.vekDni, await language.evaluate("p|vekDni", { p })];
  };
  // Born on 20.04.2023, the child turns one between the visit and the end of April. The visit on
  // the 10th gives 356 days, the end of the month 376, whether as a span or as "2024/04". Without
  // a period today counts, 419 days, and a day set by the price list beats everything.
  outcomes.push({
    name: "a child is as old as at the visit, or at the end of the capitated month, whenever that is computed",
    expected: [
      [0, 356, 356],
      [1, 376, 376],
      [1, 376, 376],
      [1, 419, 419],
      [0, 1, 1],
    ],
    got: [
      await daysOf(april, visit("2024-04-10T08:00")),
      await daysOf(april, null),
      await daysOf("2024/04", null),
      await daysOf(null, visit("2024-04-10T08:00")),
      await daysOf(april, visit("2024-04-10T08:00"), "21.4.2023"),
    ],
  });
  return outcomes;
}

/** A builder changes its data, so each gets its own. */
const own = (list: unknown): PriceRules => JSON.parse(JSON.stringify(list));

async function priceCases(): Promise<Outcome[]> {
  const prices = new PriceBuilder(own(insurer));
  // Has a copy of its own, so the agreed values below don't change what `prices` gives. The call
  // without parameters must leave them as they are.
  const agreed = new PriceBuilder(own(insurer));
  agreed.replaceParams({ cenaBodu: 0.05, kapitaciaDospely: 3 });
  agreed.replaceParams();
  // The two ways in which a formula can lack its number: a parameter that is not there, and one
  // that is NaN.
  const incomplete = new PriceBuilder({ ...own(insurer), params: {} });
  incomplete.replaceParams({ kapitaciaDospely: Number.NaN });
  const social = new PriceBuilder(own(socialInsurance));
  // An empty condition is never true for capitation but is filled in for services. "nova" is
  // missing at first, so rule "b" holds only once it is set, and then "2,5" with its decimal comma
  // times 2 gives 5. Of the checks, a filled list, a filled text and a failing transform count as
  // unmet; a missing value, an empty text, a number and true are fine.
  const bare = new PriceBuilder({
    pacient: [
      { label: "never", if: "", value: 1, calc: "cena" },
      { label: "b", if: "nova", value: "2,5", calc: "cena * nova" },
    ],
    vykon: [{ label: "all", if: "", value: 1, calc: "cena|nic" }],
    kontrola: ["d.vv", "d.nic", "''", "'x'", "5", "nic|nic", "true"].map((check) => ({
      label: check,
      if: "1",
      check,
    })),
  });
  const none = { label: null, if: null, value: 0, _valid: false };
  const jan = patient();
  const vykon = async (builder: PriceBuilder, kapitacia: boolean, record: Hr, index = 0) => {
    const { label, value } = await builder.cenaZaVykon(
      null,
      jan,
      kapitacia,
      records,
      record,
      sectionOf(record, "vv", index),
    );
    return [label, value];
  };
  const capitation = async (builder: PriceBuilder, who: Patient, kapitacia = true) => {
    // The empty period has no last day, so the ages are those of today. A patient born on
    // 12.06.1962 is 62 on that very day and already belongs to the upper group.
    const { label, value } = await builder.cenaZaPacienta({ from: "", to: "" }, who, kapitacia);
    return [label, value];
  };
  // The history is passed separately, so that the same rules can be tried with and without a
  // recent check-up.
  const advice = (record: Hr, hrs: Hr[]) => prices.odporucaniaPreDekurz(null, jan, true, hrs, record);
  // Has the same time as `current`, so the 5702 of that record doesn't count as an earlier one;
  // the one before is that of 20 May, 23 days back. The diagnosis stands first and nothing is
  // urgent, so the rules for those cases don't apply.
  const plain = visit(
    "2024-06-12T09:00",
    vd("I10"),
    vv("62", { propBody: 210 }, 1),
    vv("5702", { propBody: 300 }, 1),
  );
  // Must be worked out before the parameter is set on the next line, as it shows the result
  // without it.
  const first = await bare.cenaZaPacienta(null, jan);
  bare.replaceParams({ nova: 2 });

  // The members are worked out in this order. The case of the empty condition depends on it: it
  // reads the rule's `if` after the price of a service was asked for, which is what changes it to
  // "1".
  return [
    {
      name: "capitation by age",
      expected: [
        ["18 - 62 rokov", 2.6],
        ["do 1 roka", 6.5],
        ["od 62 rokov", 3.5],
      ],
      got: [
        await capitation(prices, jan),
        await capitation(prices, patient({ birthDate: "2024-03-30" })),
        await capitation(prices, patient({ birthDate: "1962-06-12" })),
      ],
    },
    { name: "the agreed parameter", expected: ["18 - 62 rokov", 3], got: await capitation(agreed, jan) },
    {
      name: "the catchment area",
      expected: ["spádové územie", 0.05],
      got: await capitation(prices, { zaSpad: true }, false),
    },
    { name: "nobody's patient", expected: none, got: await prices.cenaZaPacienta(null, jan, false) },
    {
      name: "urgent care",
      expected: ["neodkladná starostlivosť", 6],
      got: await vykon(prices, true, current),
    },
    { name: "in the capitation", expected: ["výkon v kapitácii", 0], got: await vykon(prices, true, plain) },
    { name: "points by the agreed price", expected: ["výkon", 10.5], got: await vykon(agreed, false, plain) },
    {
      name: "too soon after the last one",
      expected: ["EKG viac ako raz za mesiac", 0],
      got: await vykon(prices, false, plain, 1),
    },
    {
      name: "social insurance",
      expected: ["posudková činnosť", 5],
      got: await vykon(
        social,
        false,
        visit("2024-06-12T09:00", vv("S1", { propBody: 100, propType: "soc" }, 1)),
      ),
    },
    { name: "no rule for it", expected: [null, 0], got: await vykon(social, false, plain) },
    {
      name: "an empty condition and a wrong formula",
      expected: [none, ["b", 5], ["all", false], "1"],
      got: [first, await capitation(bare, jan), await vykon(bare, false, plain), bare.data.vykon?.[0]?.if],
    },
    {
      name: "a parameter that is missing, or no number, is as wrong as the formula that asks for it",
      expected: [
        ["výkon", false],
        ["18 - 62 rokov", false],
        ["od 62 rokov", false],
      ],
      got: [
        await vykon(incomplete, false, plain),
        await capitation(incomplete, jan),
        await capitation(incomplete, patient({ birthDate: "1962-06-12" })),
      ],
    },
    {
      name: "nothing found is well, something found is not",
      expected: ["d.vv", "'x'", "nic|nic"],
      got: await bare.odporucaniaPreDekurz(null, jan, true, [], plain),
    },
    {
      name: "recommendations",
      expected: [["preventívna prehliadka nebola 2 roky", "pred výkonom chýba diagnóza"], []],
      got: [
        await advice(current, records),
        await advice(plain, [visit("2023-01-01T08:00", vv("160")), plain]),
      ],
    },
    {
      name: "drugs",
      expected: [4.85, 0.62, undefined, undefined, undefined],
      got: ["0005A", "0006", "x", "", "constructor"].map((code) => prices.liekByCode(code)?.price),
    },
  ];
}

/**
 * The groups run one after another, and their outcomes form one flat list in the order of the
 * cases.
 */
export const runCases = async (): Promise<Outcome[]> => [
  ...(await expressionCases()),
  ...(await contextCases()),
  ...(await priceCases()),
];
