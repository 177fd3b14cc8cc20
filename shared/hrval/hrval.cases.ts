/** Records that each validator accepts and refuses, on 12 June 2024 at 10:00. Run in Node and in a page. */
import { type FieldDraft, hr, patient, pl, r, section, td, vd, vv } from "../../test/builders.ts";
import { HrHelper } from "../hr-helper.ts";
import type { Hr, Patient } from "../types/record.ts";
import * as hrval from "./index.ts";
import { type SummaryForValidators, setUpValidatorStore, ValidationErrors, type Validator } from "./index.ts";

/**
 * An owner that jeSpecialista takes for a specialist, which the builder's default owner isn't.
 * Spread into an otherwise empty record, it turns an accepted case of validateOdMissing into a
 * refused one.
 */
const SPECIALIST = { ownerId: "P12345010@P98765" };
/**
 * A date and time without a zone is read as local time and stored as UTC. The cases at 7:00 and
 * 19:00 therefore follow the local clock wherever they run. validateXTDDisperzacia compares times
 * as strings, so log entries made here must have the same form as the time of a record.
 */
const at = (time: string) => ({ time: new Date(time).toISOString() });
/**
 * A field with a chosen item: its text in brackets, then its properties. Plain text in its place,
 * such as "barla", counts as filled but has no valid code. An id inside props would win, because
 * props is spread last.
 */
const code = (id: string, props = {}): FieldDraft => [`[${id}]`, { id, ...props }];
/**
 * A field with no text of its own, whose value lies in propValue, where getPropertyValueFromField
 * finds it. It also serves for switches such as force and dispenzarizacia, with "1" or "0" in
 * place of a day.
 */
const date = (propValue: string): FieldDraft => ["", { propValue }];

/** What a validator is given; all but the record is usually left out. */
interface Case {
  /**
   * The record under test. messagesOf also puts it first among the patient's sessions, so its own
   * "td" sections count as permanent diagnoses.
   */
  hr: Hr;
  /**
   * Overrides for the built patient, such as an empty rc. Without them the builder's values hold,
   * among them insurer 25, which the messages of validateBillTo quote.
   */
  patient?: Partial<Patient>;
  /**
   * Typed as a plain object, so the compiler doesn't notice a misspelt option and the validator
   * falls back to its default. A maxSize of 3, for example, replaces 85554 and still lets three
   * characters pass.
   */
  options?: object;
  /**
   * Carries tdLog to validateXTDDisperzacia, which accepts any record when the log is missing.
   */
  info?: SummaryForValidators;
  /** Other records that the page holds. */
  sessions?: Hr[];
  /**
   * Specialization of the current user, for the prescribing restrictions. For an item limited to
   * INT and KAR, "001" is expected to pass, while "020" needs something more.
   */
  specialization?: string;
  /**
   * Goes into the user's identity as code. One case pairs it with specialization "G" and expects
   * the restricted prescription to pass.
   */
  doctorCode?: string;
  /**
   * Becomes prescrObmedzenia in the user's config. With KAR listed here, a user of specialization
   * "020" may prescribe the item limited to INT and KAR.
   */
  ignored?: string[];
}

/**
 * Omit bars hr from the extras, because the spread comes last and an hr in it would replace the
 * record.
 */
const given = (record: Hr, more: Omit<Case, "hr"> = {}): Case => ({ hr: record, ...more });

/**
 * Runs one validator on one case and turns the outcome into a list: empty if it returns, one
 * message for a plain Error, or the separate messages of a ValidationErrors in their order. The
 * validators share one store, so it is set anew before each run, and two runs mustn't overlap.
 */
async function messagesOf(validate: Validator, given: Case): Promise<string[]> {
  setUpValidatorStore({
    // entries() pairs each record with its index, so the case's own record gets key 0 and the
    // other sessions follow. validateVdExtra and validateKupelnaStarostlivost take only the
    // values, so invented keys do them no harm.
    currentPatientSessions: () => Object.fromEntries([given.hr, ...(given.sessions ?? [])].entries()),
    // What a case leaves out stays undefined here and gets no default, so a case without
    // specialization runs as a user who has none.
    currentUserIdentity: () => ({
      info: {
        specialization: given.specialization,
        code: given.doctorCode,
        config: { prescrObmedzenia: given.ignored },
      },
    }),
  });
  try {
    // The await must stay inside the try. A promise merely returned from here would reject past
    // the catch, and an expected refusal would break the whole run.
    await validate(patient(given.patient), given.hr, new HrHelper(given.hr), given.options, given.info);
    return [];
  } catch (error) {
    // Anything that isn't a ValidationErrors is taken for a plain Error. A crash inside a
    // validator, such as a TypeError, therefore shows up as an unexpected message of that case and
    // doesn't stop the run.
    if (!(error instanceof ValidationErrors)) return [(error as Error).message];
    return error.data.map(({ message }) => message);
  }
}

/**
 * The message names the type of its section, so a record with an empty "pn" and an empty "xpn"
 * expects it twice, once with each type.
 */
const pnMissing = (type: string) =>
  `sekcia "<strong>${type}</strong>" nemá vyplnené "<strong>Číslo potvrdenia PN</strong>"`;

/**
 * A referral that names its doctor: id and idPzs both lie in the reason field, where checkReferral
 * looks for them. The case with an incomplete doctor builds its section by hand and leaves idPzs
 * out. Without a datum in fields, reason "O" still fails for the missing date.
 */
const od = (reason: string, fields: { [name: string]: FieldDraft } = {}) =>
  section("od", { reason: ["", { propValue: reason, id: "P1", idPzs: "Z1" }], ...fields });

/**
 * A prescription with three repeats of 30 days that lacks only repeatLast. On 12 June 2024 its
 * last day must lie between 19 September 2024, 99 days on, and 12 June 2025; the cases try both
 * days and the day beyond each. As fields comes last, an empty repeatAfter can replace the "30".
 */
const repeated = (fields: { [name: string]: FieldDraft }) =>
  hr(r("Paralen", "1-0-1", { repeatCount: "3", repeatAfter: "30", ...fields }));

/**
 * An item limited to INT and KAR through numbered properties. Another case writes the same limits
 * as the single text "INT, KAR" and expects the same refusal. The type is a parameter so that "r",
 * "r-p" and "pp" can share it.
 */
const restricted = (type: string, fields: { [name: string]: FieldDraft } = {}) =>
  hr(section(type, { id: code("A1", { propPo_0: "INT", propPo_1: "KAR" }), ...fields }));
/**
 * Switches on the forced entry, with which a restricted item passes without a recommendation; "0"
 * in its place is refused. It doesn't outweigh an untilDate that has passed, as a case of
 * validatePomockaRecommendation shows.
 */
const force = { force: date("1") };
/**
 * A recommendation needs both the doctor and the day; the doctor alone is refused. On 12 June 2024
 * a day of 13 June 2023 still passes, and 11 June 2023 is older than 12 months. An untilDate comes
 * in through more: 12 June 2024 itself is still valid, 11 June has expired.
 */
const recommended = (day: string, more = {}) => ({
  recommendedBy: "MUDr. Iný",
  recommendedDate: date(day),
  ...more,
});
/**
 * The parameter is the item as the message words it: the bare code for a prescription, or "na
 * pomôcku" and the code for a "pp" section.
 */
const noRecommendation = (what: string) =>
  `predpis ${what} má preskripčné obmedzenia, nezadali ste odporúčajúcého lekára alebo dátum odporúčania, ` +
  'ak si želáte pokračovať nastavte vynútený zápis na "áno"';

/**
 * One entry of the patient's log. dHr is the time of the record that made it, which
 * validateXTDDisperzacia compares with the time of the record under test. The id falls back to
 * I10., so only an entry for another diagnosis has to name one.
 */
const log = (s: string, dispenzarizacia: string, dHr: string, id = "I10.") => ({
  ownerId: SPECIALIST.ownerId,
  s,
  section: { id, dispenzarizacia, from: null },
  dHr,
});
/**
 * I10. is followed from January and ended by the visit of 12 June at 10:00. A record of that visit
 * finds its own ending at index 1 and must give a reason. A record of 11:00 finds none of its own,
 * comes after the ending and passes. Cut to the first entry, the log stands for one that doesn't
 * know of the ending yet.
 */
const tdLog = [log("td", "1", "2024-01-01T08:00:00.000Z"), log("xtd", "", at("2024-06-12T10:00").time)];
/** The same visit ended another diagnosis, from a day before this one was followed. */
const tdLogOfTwo = [log("xtd", "", at("2024-06-12T10:00").time, "E11."), ...tdLog];

/**
 * Procedure 60 with 210 points and a price of 0,02 for insurer 25, once. The decimal comma must be
 * read as a number, or the accepted case would fail for want of a price. Since props is spread
 * last, a propP25cena of "0" keeps the points and takes away just the price.
 */
const priced = (props = {}) => vv("60", { propP25body: "210", propP25cena: "0,02", ...props }, 1);
/**
 * The same text serves whichever of the two sections is missing, as either would satisfy the rule.
 * It is expected once for each procedure that has neither before it.
 */
const noSickLeave =
  "chýba sekcia <strong>PN</strong>, prípadne sekcia <strong>TDPN - Preukaz o trvaní dočasnej PN</strong>. " +
  "musia sa nachádzať pred výkonom.";

/**
 * Cases by validator. runCases looks them up by export name, so a key must match it exactly, and a
 * key that matches no validator is never run. A refused entry is a case followed by all the
 * messages it must give, in the order in which the validator collects them. Many cases stand on
 * either side of a limit: at 10:00 a record of 9:00 passes and one of 8:59 doesn't. A change to a
 * limit or a message must be made here too.
 */
const rules: { [name: string]: { accepted: Case[]; refused: [Case, ...string[]][] } } = {
  validateBillTo: {
    accepted: [given(hr()), given({ ...hr(), billTo: 25 })],
    refused: [
      [given({ ...hr(), billTo: "<24>" }), "rozdielna ZP na pacientovi (25) a dekurze (&lt;24&gt;)"],
      [given({ ...hr(), billTo: "CU25" }), "rozdielna ZP na pacientovi (25) a dekurze (CU25)"],
    ],
  },
  validateCisloPN: {
    accepted: [
      given(hr()),
      given(hr(section("pn", { id: "123", vyziadane_datum: date("2024-06-12T07:00:00Z") }))),
    ],
    refused: [
      [given(hr(section("pn"), section("xpn", { id: "" }))), pnMissing("pn"), pnMissing("xpn")],
      [
        given(
          hr(
            section("pn", { id: "1", vyziadane_datum: date("2024-06-13") }),
            section("t-preukaz-trvania-dpn"),
          ),
        ),
        pnMissing("t-preukaz-trvania-dpn"),
        "sekcia PN: dátum vyžiadania nesmie byť väčší ako dátum výkonu",
      ],
    ],
  },
  validateCorrectVdVdRelation: {
    accepted: [given(hr(vv("1"))), given(hr(vd("I10"), vd("E11"), vv("1")))],
    refused: [
      [given(hr(vv("1"), vd("I10"), vd("E11"))), "všetkým VD sekciám chýba VV"],
      [
        given(hr(vv("60"), vv("159"), vd("I10"), vd("E11"), vv("1"))),
        "výkon 60 sa nevykáže, presuňte ho pod jeho diagnózu",
      ],
    ],
  },
  validateEZdravieLength: {
    accepted: [
      given(hr(section("z", { z: "x".repeat(85550) }), section("o", { o: "four" }), section("z"))),
      given(hr(section("z", { z: "abc" })), { options: { maxSize: 3 } }),
    ],
    refused: [
      [
        given(hr(section("z", { z: "x".repeat(85550) }), section("o", { o: "fives" }))),
        "text vyšetrenia prekračuje limit stanovený v eZdravie, text bude skráteny",
      ],
    ],
  },
  validateHScore: {
    accepted: [
      given({ ...hr(vv("H0006")), billTo: "24" }),
      given(hr(vv("160"), vv("H0006"), section("h-score", { risk: "5 %" }))),
      given(hr(section("h-score", { risk: "" }))),
      given(hr(section("h-score", { risk: "5 %" })), {
        sessions: [{ ...hr(vv("H0006")), ...at("2023-06-13T10:00") }],
      }),
    ],
    refused: [
      [
        given({ ...hr(vv("160"), vv("H0006")), billTo: 25 }),
        "Pri výkone <strong>H0006</strong> je potrebné pridať aj sekciu <strong>h-score</strong>",
      ],
      [
        given(hr(section("h-score", { risk: "5 %" })), {
          sessions: [{ ...hr(vv("H0006")), ...at("2023-06-12T09:00") }],
        }),
        "Pridajte výkon <strong>H0006</strong>, je možné ho vykázať pre ZP",
      ],
      [
        given(hr(vv("60"), vv("H0006"), vv("160"), section("h-score", { risk: "5 %" }))),
        "Výkon <strong>H0006</strong>, je možné ho vykázať len spolu s výkonmi " +
          "<strong>160</strong>, <strong>H0003</strong>, <strong>H0004</strong>",
      ],
    ],
  },
  validateHrTime: {
    accepted: [given({ ...hr(), ...at("2024-06-12T09:00") }), given({ ...hr(), time: undefined })],
    refused: [
      [
        given({ ...hr(), ...at("2024-06-12T08:59") }),
        "dátum a čas dekurzu (12.6.2024 8:59) je starší ako hodina, možno by ste ho mali aktualizovať",
      ],
    ],
  },
  validateIsClosed: {
    accepted: [given(hr())],
    refused: [[given({ ...hr(), state: 1 }), "dekurz je už uzatvorený"]],
  },
  validateIsNotClosed: {
    accepted: [given({ ...hr(), state: 2 })],
    refused: [[given(hr()), "dekurz nie je uzatvorený"]],
  },
  validateKapitacia: {
    accepted: [given(hr(section("kp"))), given(hr(section("xkp")))],
    refused: [
      [
        given(hr(section("kp"), section("xkp"))),
        "dekurz nemǒže obsahovať kapitáciu a zároveň zrušenie kapitácie",
      ],
    ],
  },
  validateKupelnaStarostlivost: {
    accepted: [
      given(hr(), { sessions: [hr(td("U99.1"))] }),
      given(hr(section("t-kupelna-starostlivost")), { sessions: [hr(td("I10."))] }),
    ],
    refused: [
      [
        given(hr(section("t-kupelna-starostlivost")), { sessions: [hr(td("u99.1"))] }),
        "u pacienta evidujeme trvalú diagnózu U99.1 ktorá je kontraindikáciou kúpeľnej liečby. ",
      ],
    ],
  },
  validateLSPPVykon: {
    accepted: [
      given({ ...hr(), ...at("2024-06-12T12:00") }),
      given({ ...hr(vv("6")), ...at("2024-06-12T20:00") }),
      given({ ...hr(vv("5")), ...at("2024-06-15T12:00") }),
      given({ ...hr(), ...at("2024-06-12T07:00") }),
    ],
    refused: [
      [given({ ...hr(vv("5")), ...at("2024-06-15T03:00") }), "LSPP: chýbajúci výkon, kód 6"],
      [given({ ...hr(), ...at("2024-06-12T19:00") }), "LSPP: chýbajúci výkon, kód 6"],
      [given({ ...hr(vv("6")), ...at("2024-06-15T12:00") }), "LSPP: chýbajúci výkon, kód 5"],
    ],
  },
  validateOdMissing: {
    accepted: [
      given(hr()),
      given({ ...hr(od("O", { datum: date("2024-06-11") })), ...SPECIALIST }),
      given(hr(od("V"))),
      given({ ...hr(od("X")), ...SPECIALIST }),
    ],
    refused: [
      [given({ ...hr(), ...SPECIALIST }), "chýba sekcia OD"],
      [
        given(hr(section("od"), od("O"))),
        "dekurz obsahuje viac ako 1 sekciu OD",
        "v sekcii OD musí byť vyplnený dôvod",
        "v sekcii OD musí byť vyplnený dátum",
      ],
      [
        given(hr(od("O", { datum: date(at("2024-06-12T10:00").time) }))),
        "dátum sekcie OD nesmie byť novší ako dátum dekurzu",
      ],
      [
        given(hr(section("od", { reason: ["", { propValue: "O", id: "P1" }], datum: date("2023-06-11") }))),
        "dátum sekcie OD nesmie byť starší ako 1 rok",
        "v sekcii OD musí byť vyplnený lekár zaradený do PZS",
      ],
      [
        given({ ...hr(od("V")), ...SPECIALIST }),
        'špecialista nemôže mať v sekcii OD dôvod V ("na základe výmenného lístku")',
      ],
    ],
  },
  validatePD: {
    accepted: [given(hr(section("b-pd")))],
    refused: [[given(hr()), "chýba sekcia príjmového dokladu"]],
  },
  validatePL: {
    accepted: [
      given(hr(vv("60"), pl("00502", "AS"))),
      given(hr(vv("60"), vv("410"), pl("00502")), { options: { validVV: { "00502": [410] } } }),
    ],
    refused: [
      [given(hr(pl("00502"), vv("60"))), "sekciu Podaný Liek(pl) musí predchádzať sekcia Vykazný Výkon(vv)"],
      [
        given(hr(vv("410"), vv("60"), pl("00502", "I")), { options: { validVV: { "00502": ["410"] } } }),
        "nepovolená kombinácia podaného lieku a výkonu",
        "liek so zlým spôsobom úhrady v sekcii Podaný Liek(pl), použitý nie-Ačkový liek",
      ],
      [given(hr(vv("60"), section("pl", { id: "" }))), "prázdny podaný liek"],
    ],
  },
  validatePP: {
    accepted: [given(hr(vd("I10"), section("pp", { id: code("B1") })))],
    refused: [
      [
        given(hr(section("pp"), section("pp", { id: "barla" }))),
        "chyby v pomôckach:<br/>PP: nevyplnená pomôcka<br>PP: diagnóza nie je vopred uvedená" +
          "<br>PP: neplatný kód pomôcky<br>PP: diagnóza nie je vopred uvedená",
      ],
    ],
  },
  validateR: {
    accepted: [given(hr(vd("J06"), r("Paralen", "1-0-1"), section("r-ml")))],
    refused: [
      [
        given(hr(section("r-ml"), vd("J06"), section("r-p"), section("r", { id: "Paralen" }))),
        "chyby v receptoch:<br/>R: neplatný kód lieku<br>R: nevyplnený recept<br>R: diagnóza nie je vopred uvedená",
      ],
    ],
  },
  validateRc: {
    accepted: [given(hr())],
    refused: [
      [given(hr(), { patient: { rc: "" } }), "Neudané RČ."],
      [given(hr(), { patient: { rc: "761316/1237" } }), "Neplatné RČ."],
    ],
  },
  validateOpakovanyRecept: {
    accepted: [
      given(hr(r("Paralen", "1-0-1", { repeatCount: "1" }), r("Ibalgin"))),
      // The days that the messages below name.
      given(repeated({ repeatLast: date("2024-09-19") })),
      given(repeated({ repeatLast: date("2025-06-12") })),
      given(repeated({ repeatLast: date("2024-10-31"), recommendedDate: date("2024-04-30T22:00:00Z") })),
    ],
    refused: [
      [given(repeated({ repeatAfter: "" })), "Musíte vyplniť počet opakovaní receptu."],
      [given(repeated({})), "Musíte vyplniť dátum posledného možného výberu receptu."],
      [
        given(repeated({ repeatLast: date("2024-09-18") })),
        "Dátum posledného možného výberu je príliš skoro (min. 19.09.24).",
      ],
      [
        given(repeated({ repeatLast: date("2025-06-13") })),
        "Dátum posledného možného výberu nemôže byť tak neskoro (max. 12.06.25).",
      ],
      [
        given(
          repeated({
            repeatLast: date("2024-11-30"),
            recommendedDate: date("2024-06-01"),
            recommendedUntil: date("2024-11-15"),
          }),
        ),
        "Dátum posledného možného výberu nemôže byť tak neskoro (max. 15.11.24).",
      ],
    ],
  },
  validateReceptRecommendation: {
    accepted: [
      given(restricted("r"), { specialization: "001" }),
      given(restricted("r"), { specialization: "G", doctorCode: "P12345001" }),
      given(restricted("r"), { specialization: "020", ignored: ["KAR"] }),
      given(restricted("r", force)),
      given(restricted("r-p", recommended("2023-06-13"))),
      given(hr(section("r", { id: code("A1", { propPo: "" }) }))),
    ],
    refused: [
      [given(restricted("r", { force: date("0") }), { specialization: "020" }), noRecommendation("A1")],
      [given(restricted("r", { recommendedBy: "MUDr. Iný" })), noRecommendation("A1")],
      [given(hr(section("r", { id: code("A2", { propPo: "INT, KAR" }) }))), noRecommendation("A2")],
      [
        given(restricted("r", recommended("2023-06-11"))),
        "dátum odporúčania je starší ako 12 mesiacov, predpis nebude platný",
      ],
      [
        given(restricted("r", recommended("2024-06-01", { untilDate: date("2024-06-11") }))),
        "platnosť odporúčania vypršala, predpis nebude platný",
      ],
    ],
  },
  validatePomockaRecommendation: {
    accepted: [
      given(restricted("r")),
      given(restricted("pp", recommended("2024-06-01", { untilDate: date("2024-06-12") }))),
    ],
    refused: [
      [given(restricted("pp")), noRecommendation("na pomôcku A1")],
      [
        given(restricted("pp", recommended("2023-06-11"))),
        "dátum odporúčania je starší ako 12 mesiacov, predpis na pomǒcku nebude platný",
      ],
      [
        given(restricted("pp", { ...force, untilDate: date("2024-06-11") })),
        "platnosť odporúčania vypršala, predpis na pomǒcku nebude platný",
      ],
    ],
  },
  validateTDDisperzacia: {
    accepted: [
      given(hr(td("I10."))),
      given(hr(td("I10.", { dispenzarizacia: ["nie", { propValue: "0" }] }))),
      given({
        ...hr(td("I10.", { dispenzarizacia: date("1"), frekvencia: "4", ok: "3", to: "x", dlzka: "12" })),
        ...SPECIALIST,
      }),
    ],
    refused: [
      [
        given(hr(td("I10.", { dispenzarizacia: date("1"), to: date("2025-01-01") }))),
        "TD: disperzácia nie je možná u lekára, ktorý nie je špecialista",
        'TD: "frekvencia" musí byť zadaná',
        'TD: "obdobie kontroly" musí byť zadané',
        'TD: "dĺžka dispenzarizácie(v mesiacoch)" musí byť zadané',
      ],
    ],
  },
  validateXTDDisperzacia: {
    accepted: [
      given(hr(section("xtd", { id: code("I10.") }))),
      given(hr(section("xtd", { id: code("I10."), vyradenie: "1" })), { info: { tdLog } }),
      given(hr(section("xtd", { id: code("E11.") }), section("xtd")), { info: { tdLog } }),
      given({ ...hr(section("xtd", { id: code("I10.") })), ...at("2024-06-12T11:00") }, { info: { tdLog } }),
    ],
    refused: [
      [
        given(hr(section("xtd", { id: code("I10.") })), { info: { tdLog } }),
        'XTD: pre úspešné vytvorenie dispenzarizačnej dávky musíte uviesť "dôvod vyradenia".',
      ],
      [
        // The log doesn't know of it yet.
        given(
          { ...hr(section("xtd", { id: code("I10.") })), ownerId: SPECIALIST.ownerId },
          { info: { tdLog: tdLog.slice(0, 1) } },
        ),
        'XTD: pre úspešné vytvorenie dispenzarizačnej dávky musíte uviesť "dôvod vyradenia".',
      ],
      [
        given(hr(section("xtd", { id: code("E11.") }), section("xtd", { id: code("I10.") })), {
          info: { tdLog: tdLogOfTwo },
        }),
        'XTD: pre úspešné vytvorenie dispenzarizačnej dávky musíte uviesť "dôvod vyradenia".',
      ],
    ],
  },
  validateVdEmpty: {
    accepted: [given(hr(vd("I10"))), given(hr(vv("1", { propType: "soc" }))), given(hr())],
    refused: [
      [given(hr(vv("1"))), "chýba vykázaná diagnóza"],
      [
        given(hr(section("vd"), section("vd", { id: 'tlak<img src="x" onerror="alert(1)"> &amp; cukor' }))),
        "prázdna diagnóza",
        "VD sekcia 'tlak<img> &amp; cukor' neobsahuje všetky potrebné dáta, odstránte ju a pridajte znova",
      ],
    ],
  },
  validateVdExtra: {
    accepted: [given(hr(vd("J06."))), given(hr(vd("i10.0")), { sessions: [hr(td("I10.0"))] })],
    refused: [
      [
        given(hr(vd("i10.0"), vd("J45.9"), vd("E11.1")), { sessions: [hr(td("E11.1"), td("I10."))] }),
        "detekovali sme použitie diagnózy I10.0, J45.9, " +
          "mali by ste zvážiť zadanie trvalej diagnózy pre lepší monitoring pacienta",
      ],
    ],
  },
  validateVvBodovanie: {
    accepted: [
      given(hr(priced(), section("vv"))),
      given(hr(vv("60", { propP25_body: 210, propP25_cena: 8.4 }, 1))),
    ],
    refused: [
      [
        given(hr(vv("1", {}, 1), priced({ propP25cena: "0" }))),
        "neznáme bodovanie výkonu 1 pre ZP 25",
        "neznáme ocenenie výkonu 60 pre ZP 25",
        "žiadne výkony nebudú uhradené",
      ],
      [
        given(hr(vv("60", { propP25body: 210, propP25cena: 0.02 }, 2))),
        "neočakávaný počet výkonov pre vykon '60', počet: 2",
      ],
      [given({ ...hr(priced()), billTo: "0" }), "žiadne výkony nebudú uhradené"],
    ],
  },
  validateVvEmpty: {
    accepted: [given(hr(vv("60")))],
    refused: [
      [given(hr(section("vv"))), "chýba vykázaný výkon"],
      [given(hr(vv("60"), section("vv", { id: "" }))), "prázdny výkon"],
    ],
  },
  validateVvSoc: {
    accepted: [given(hr(vv("60"))), given(hr(section("pn"), vv("1", { propType: "soc" })))],
    refused: [[given(hr(vv("1", { propType: "soc" }), section("pn"))), noSickLeave]],
  },
  validateVvVdExists: {
    accepted: [given(hr(vv("60"), vd("I10")))],
    refused: [[given(hr(vd("I10"))), "vyšetrenie musí obsahovať aspoň 1 diagnózu a výkon"]],
  },
};

/**
 * Selects by name, so a new validator joins the run as soon as index.ts exports it with this
 * prefix. Any other export that starts with "validate" would be called as a validator too, and a
 * validator named otherwise would be left out silently.
 */
const validators = Object.fromEntries(Object.entries(hrval).filter(([name]) => name.startsWith("validate")));

/**
 * The result for one validator. expected and got share their indexes, accepted cases first and
 * refused ones after them. Comparing the two is left to the caller: runCases returns normally even
 * when they differ.
 */
export interface Outcome {
  /**
   * The export name, which is also the key in rules.
   */
  name: string;
  /** The messages of each case; none for a record that passes. */
  expected: string[][];
  /**
   * An accepted case that was refused has messages here against an empty list in expected; a
   * refused case that slipped through is the reverse.
   */
  got: string[][];
  /**
   * Records that a validator altered, as they stand after the run. An empty list means that the
   * JSON of each record is the same as before.
   */
  changedRecords: Hr[];
}

/** What every validator says to its cases. One without cases is a fault of this file. */
export async function runCases(): Promise<Outcome[]> {
  const outcomes: Outcome[] = [];
  for (const [name, validate] of Object.entries(validators)) {
    // The fallback lets a validator without a key reach the error below, which names it;
    // destructuring undefined would throw a TypeError that doesn't.
    const { accepted, refused } = rules[name] ?? { accepted: [], refused: [] };
    // Both lists must be filled, since a validator that accepts everything, or refuses everything,
    // could otherwise go unnoticed. The error ends the whole run, and the outcomes gathered so far
    // are lost with it.
    if (accepted.length === 0 || refused.length === 0) throw new Error(`${name} has no cases`);
    // An accepted case becomes a tuple with no messages after it, so both kinds take the same path
    // from here on. The annotated return type matters: without it the compiler would infer an
    // array of cases, which doesn't fit the tuple type.
    const cases: [Case, ...string[]][] = [...accepted.map((each): [Case] => [each]), ...refused];
    // Taken before the first call, because validators get the records themselves and not copies. A
    // snapshot taken later would already contain what a validator had written.
    const stored = cases.map(([each]) => JSON.stringify(each.hr));
    const got: string[][] = [];
    // One case after another, not with Promise.all: each run replaces the shared store, so a
    // validator that reads it after an await would see the sessions of a different case.
    for (const [each] of cases) got.push(await messagesOf(validate as Validator, each));
    // For an accepted case the rest of the tuple is empty, which equals what messagesOf gives for
    // a pass. The filter looks into stored by index, so the records must reach it in the order of
    // cases, with none dropped before.
    outcomes.push({
      name,
      expected: cases.map(([, ...messages]) => messages),
      got,
      changedRecords: cases
        .map(([each]) => each.hr)
        .filter((record, i) => JSON.stringify(record) !== stored[i]),
    });
  }
  return outcomes;
}
