/*
 * Holds cases for number patterns such as {RRRR}{MM}-{NNN} as data: each entry is a function
 * followed by pairs of its arguments and the expected result. They cover parsing a pattern,
 * writing it back, turning it into an expression, making a number and reading one again. Small
 * functions in front join several steps, so that a case can compare one plain value.
 */
import * as s from "./clever-sequence.ts";
import type { CaseTable } from "./vocabulary.cases.ts";

/**
 * Months count from 0, so this is 5 March 2024, half an hour after local midnight; east of
 * Greenwich a reading in UTC would give the 4th.
 */
const DATE = new Date(2024, 2, 5, 0, 30);
/**
 * Between the backquotes stand a name, a default value and an expression; with the number 12 this
 * makes A000012.
 */
const PREF = "`pref;A;[A-Z]{1}`{NNNNNN}";
const MONTHLY = "{RRRR}{MM}-{NNN}";

/** What a number's parts are read as; false when the number does not fit. */
function readNumber(pattern: string, number: string) {
  const { test, parsed } = s.sequenceParseResult(pattern, number);
  if (test) return parsed.vars.map((part) => part.newValue);
  // A refused number that still left a newValue on some part gives this message. It equals no
  // expected value, so such a case fails instead of passing as false.
  return parsed.vars.some((part) => "newValue" in part) ? "not matched, but read" : false;
}

function regExpOf(pattern: string) {
  // The name is left out and the ending is kept with its signs escaped: "fa"{NN},1.0 gives
  // ^([0-9]+),1\.0$.
  return s.buildSequenceRegExp(pattern, s.parseSequenceParts(pattern));
}

function normalise(pattern: string) {
  // Parsing and writing back trims the text and moves the name to the front: {NNNN} "fa",10
  // becomes "fa"{NNNN}.
  return s.buildSequenceDef(s.parseSequenceParts(pattern));
}

function partResults(pattern: string) {
  const results = {};
  // The call writes the value of each part into the object passed last, so its return value is not
  // needed here. The B passed in beats the default A of pref, and {DD} gives 05 from DATE.
  s.sequenceResolvePattern(pattern, 7, DATE, { pref: "B" }, false, results);
  return results;
}

function needsDate(pattern: string) {
  return s.parseSequenceComponents(pattern).needsDate;
}

function partNames(pattern: string) {
  return s.parseSequenceComponents(pattern).vars.map((part) => part.name + part.match);
}

/** Numbers must be recognised by the pattern that they come from, whatever it holds. */
function readsItsOwnNumber(pattern: string) {
  // With MONTHLY this makes 202403-012 and reads it again. Literal signs such as ( + [ | $ must be
  // escaped for that, or a pattern would refuse its own number.
  return s.sequenceParseResult(pattern, s.sequenceResolvePattern(pattern, 12, DATE)).test;
}

export const sequenceCases: CaseTable = [
  [
    s.parseSequenceParts,
    [
      ['"fa" `pref;A;[A-Z]{1}`/{rr;x}{NNN} ,10'],
      {
        name: { value: "fa", match: '"fa"' },
        vars: [
          { name: "pref", value: "A", rx: "[A-Z]{1}", match: "`pref;A;[A-Z]{1}`" },
          { name: "@R", value: "x", rx: "[0-9]{2,4}", len: 2, match: "{rr;x}" },
          { name: "@N", value: undefined, rx: "[0-9]+", len: 3, match: "{NNN}" },
        ],
        pattern: "`pref;A;[A-Z]{1}`/{rr;x}{NNN}",
        needsDate: true,
      },
    ],
    [["x"], { name: null, vars: [], pattern: "x", needsDate: false }],
    [["  "], { name: null, vars: [], pattern: "", needsDate: false }],
  ],
  [
    s.parseSequenceComponents,
    [
      ['""{N}.,'],
      {
        name: { value: "", match: '""' },
        vars: [
          { name: "@N", value: undefined, rx: "[0-9]+", len: 1, match: "{N}" },
          { name: "static", value: ".", rx: "\\.", match: "." },
          { name: "static", value: ",", rx: ",", match: "," },
        ],
        pattern: "{N}.,",
        needsDate: false,
      },
    ],
  ],
  [
    partNames,
    // The last quoted text is the name; what no delimiter closes, and braces of no known kind, are literal.
    [['"a""b"{N'], ["static{", "staticN"]],
    [["{X}{}`{N}"], ["static{", "staticX", "static}", "static{", "static}", "static`", "@N{N}"]],
    // The comma of the quantifier starts the ending.
    [["`p;A;[A-Z]{1,2}`"], [..."`p;A;[A-Z]{1"].map((sign) => `static${sign}`)],
  ],
  [needsDate, [[PREF], false], [[MONTHLY], true], [["`@D;1;1`{NN}"], false]],
  [
    s.buildSequenceDef,
    [[{ name: "fa", pattern: "{NNNN}" }], '"fa"{NNNN}'],
    [[{ name: { value: "fa" }, pattern: "{NNNN}" }], '"fa"{NNNN}'],
    [[{ pattern: "{NNNN}" }], "{NNNN}"],
  ],
  [normalise, [[' {NNNN} "fa",10'], '"fa"{NNNN}'], [[' "a"{N}"a" '], '"a"{N}"a"'], [[" {NNNN},"], "{NNNN},"]],
  [
    regExpOf,
    [["{RRRR}{MM}{NNN}"], "^([0-9]{2,4})([0-9]{2})([0-9]+)$"],
    [[MONTHLY], "^([0-9]{2,4})([0-9]{2})-([0-9]+)$"],
    [['"fa"{NN},1.0'], "^([0-9]+),1\\.0$"],
  ],
  [
    readNumber,
    [
      [MONTHLY, "202403-007"],
      ["2024", "03", "007"],
    ],
    [[MONTHLY, "202403-07a"], false],
    [[MONTHLY, "2024031-007"], false],
    [[MONTHLY, "x202403-007"], false],
    [
      [PREF, "X000012"],
      ["X", "000012"],
    ],
    [[PREF, "x000012"], false],
    [
      ["{NN}.{NN}", "01.02"],
      ["01", "02"],
    ],
    [["{NN}.{NN}", "01x02"], false],
    // Broken or missing expressions match nothing.
    [["`p;A;[A-Z`{NN}", "A01"], false],
    [["`p;A`{NN}", "A01"], false],
  ],
  [
    s.sequenceResolvePattern,
    [[MONTHLY, 7, DATE], "202403-007"],
    [["{RR}{MM}-{NNN}", 7, DATE], "2403-007"],
    [["{R}/{D}{MMM}", 7, "2024-03-05T00:30:00"], "2024/0503"],
    [[PREF, 12], "A000012"],
    [[PREF, "12", null, { pref: "X" }], "X000012"],
    [["{NNN}", 1234], "1234"],
    [["{N}", 5], "5"],
    [["{nnn}", 0], "000"],
    [['"fa"{NNNN},10', 5], "0005,10"],
    [['"fa" {NNNN},', 5], "0005,"],
    [["{NNNN}", 5, DATE, null, "#"], "####"],
    [["{N}", 5, DATE, null, "#"], "#"],
    [["{NNN}", 5, DATE, null, true], "XXX"],
    // What stands in a name, or comes in with a value, is no part.
    [['"{N}"{N}', 5], "5"],
    [["`p;{N};.*`-{N}", 5], "{N}-5"],
    [["`p;A;.*`-{N}", 5, DATE, { p: "`p;A;.*`$&" }], "`p;A;.*`$&-5"],
    [["`constructor;A;.`{N}", 5, DATE, {}], "A5"],
    // A typed number is built again from its own parts; without them nothing is made up.
    [[MONTHLY, 8, undefined, { "@R": "2024", "@M": "03", "@N": "007" }], "202403-008"],
    [[MONTHLY, 8], "{RRRR}{MM}-008"],
    [[MONTHLY, 8, "marec"], "{RRRR}{MM}-008"],
  ],
  [partResults, [['"x"`pref;A;[A-Z]`{DD}{N}'], { pref: "B", "@D": "05", "@N": "7" }]],
  [
    readsItsOwnNumber,
    [[MONTHLY], true],
    [[PREF], true],
    [['"fa" F(1)+{RR}.{MM}.{DD}\\[{NNN}]|$^*?,{NN}'], true],
    [['"x{N}""y"{N}'], true],
    [["{Q}{N}{"], true],
  ],
  [
    s.sequenceHelp,
    [
      [PREF],
      '<strong><span style="color:magenta">A</span><span style="color:green">000001</span></strong><br/>' +
        'čo predstavuje: <span style="color:magenta">meniteľná znaková časť</span>, ' +
        '<span style="color:green">poradové číslo</span>',
    ],
    [
      // Editable parts take their colours first, the sixth part has none.
      ["{DD}.{mm}{RRRR}{N}{NN}`p`"],
      '<strong><span style="color:green">DD</span>.<span style="color:blue">mm</span>' +
        '<span style="color:red">RRRR</span><span style="color:yellow">1</span>01' +
        '<span style="color:magenta">?</span></strong><br/>čo predstavuje: ' +
        '<span style="color:magenta">meniteľná znaková časť</span>, <span style="color:green">deň</span>, ' +
        '<span style="color:blue">mesiac</span>, <span style="color:red">rok</span>, ' +
        '<span style="color:yellow">poradové číslo</span>, poradové číslo',
    ],
    [
      ["<img onerror=x>`p;<b>;.`,&"],
      '<strong>&lt;img onerror=x&gt;<span style="color:magenta">&lt;b&gt;</span>,&amp;</strong><br/>' +
        'čo predstavuje: <span style="color:magenta">meniteľná znaková časť</span>',
    ],
    [["FA"], "<strong>FA</strong><br/>čo predstavuje: "],
    [[""], undefined],
    [[undefined], undefined],
  ],
];
