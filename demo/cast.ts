/*
 * Turns a hand-written list of people into patients with a birth number, timestamped records and
 * appointments, all relative to one day. Data flows from people(), where visits are given as days
 * ago, through buildCast, which appends the form visits by last name, to buildPatient, which fills
 * in defaults and real times. A person's position in the list is the shared thread: birthday,
 * serial number, default address, telephone and visit hours derive from it. Inserting somebody in
 * the middle therefore changes the generated identity of those after him, and the two twins have
 * to stay next to each other.
 */
import { hrStates } from "../shared/cs.ts";
import { localIso } from "../shared/time-helper.ts";
import { addDays, at, birthNumber, isoDay, workday } from "./calendar.ts";
import { formVisits } from "./forms.ts";
import {
  aid,
  capitation,
  capitationEnd,
  colonoscopy,
  contact,
  content,
  type DemoSection,
  diagnosis,
  driversCertificate,
  drug,
  history,
  lab,
  measurements,
  note,
  permanent,
  procedure,
  reminder,
  sickLeave,
  smoker,
  unreadResults,
  vaccination,
  weaponsCertificate,
} from "./records.ts";
import { type Doctor, doctors } from "./staff.ts";

/**
 * Whatever is left out here is filled in by buildPatient, from the person or from a fixed default.
 * The position of a visit in its list also matters, as it sets the hour and minute of the record.
 */
interface Visit {
  /** Days before today. */
  ago: number;
  /**
   * Falls back to the person's own doctor. The internist's patient Klenová uses it for the visit
   * 25 days ago, which she made to the doctor for adults.
   */
  doctor?: Doctor;
  /**
   * A key of hrStates, not the stored value; buildPatient looks the value up and takes "closed"
   * where none is given.
   */
  state?: keyof typeof hrStates;
  /**
   * Becomes "examination" when absent.
   */
  type?: string;
  /** Where another insurer paid than the one of today. */
  billTo?: string;
  sections: DemoSection[];
}

/**
 * Fields that buildPatient does not take out by name are copied to the finished patient as they
 * are. A new field that only steers the building has to be added to its destructuring, or it ends
 * up in the imported data.
 */
interface Person {
  /** Why he is in the cast. */
  trait: string;
  firstName: string;
  lastName: string;
  title?: string;
  gender: "male" | "female";
  /** Completed years, or days for the youngest. */
  age?: number;
  /**
   * Wins over age when both are set, and gives an exact day of birth instead of one spread over
   * the year.
   */
  ageInDays?: number;
  billTo: string;
  doctor: Doctor;
  /** Instead of the code that follows from the birth number. */
  code?: string;
  /**
   * An empty string is a real value here and replaces the generated address; leave the field out
   * to get the default.
   */
  address?: string;
  city?: string;
  postcode?: string;
  country?: string;
  /**
   * Null means that he has no telephone and is kept, while a missing field gets a generated
   * number.
   */
  telephone?: string | null;
  comment?: string;
  /**
   * Need not be in order of time, since nothing here sorts them: longHistory runs from the newest
   * back, most other lists from the oldest on.
   */
  visits?: Visit[];
  /** Working days from today, and the time, of the next appointment. */
  appointment?: { inDays: number; time: [number, number]; type: string; minutes: number };
}

/** A patient as the server imports him, with his records and appointments. */
export interface DemoPatient {
  /**
   * The same value stands in each of the patient's records and ties them to him. It is the birth
   * number without its slash, unless the person brings a code of his own.
   */
  code: string;
  lastName: string;
  firstName: string;
  [field: string]: unknown;
  __: {
    hrs: { data: { [field: string]: unknown }[] };
    appointments: { data: { [field: string]: unknown }[] };
  };
}

/**
 * The frame of an ordinary control: complaint and finding come first, the procedure last, and
 * whatever the caller adds goes between them. Callers spread or pass the result as the whole
 * section list, so a visit made with it already has its procedure 62.
 */
const control = (finding: string, ...more: DemoSection[]): DemoSection[] => [
  note("s", "Prichádza na kontrolu."),
  note("o", finding),
  ...more,
  procedure("62", "Cielené vyšetrenie"),
];

/**
 * One object shared by the visits that list it, so changing it in place would change them
 * together.
 */
const hypertension = diagnosis("I10", "Primárna artériová hypertenzia");

/** Quarterly controls of a chronic patient, with a yearly blood test: twenty years fill a screen many times over. */
function longHistory(today: Date, years: number): Visit[] {
  // Quarter 0 is the newest visit and higher numbers lie further back. Twenty years give 80
  // visits, the oldest 20 + 79 * 91 = 7209 days ago, which is after the first visit in people() at
  // 20 * 365 + 20 = 7320 days.
  return Array.from({ length: years * 4 }, (_, quarter) => {
    // 91 days are exactly 13 weeks, so the whole series falls on one weekday; if that is a
    // Saturday or Sunday, buildPatient moves each visit to the Monday after.
    const ago = 20 + quarter * 91;
    const taken = addDays(today, -ago);
    // The remainders make values that vary yet come out the same on each run. For quarter 4, 28 %
    // 25 is 3 and the pressure 133; the range is 130 to 154.
    const sys = String(130 + ((quarter * 7) % 25));
    const diast = String(80 + ((quarter * 3) % 12));
    const pulse = String(64 + ((quarter * 5) % 18));
    // Grows smaller with the quarter, hence further into the past: 88.5 kg now and about 78.6 kg
    // at the oldest of 80 visits, so he has gained weight over the years.
    const weight = 88.5 - quarter / 8;
    // Laboratories write decimal commas.
    const result = (code: string, name: string, least: number, spread: number): DemoSection =>
      lab(code, name, (least + ((quarter * 7) % spread) / 10).toFixed(1).replace(".", ","), taken);
    // Built for each quarter but used in every fourth one only. The spread is in tenths and its
    // upper end is never reached: glucose with 5 and 9 stays between 5,0 and 5,8, and quarter 4
    // gives 28 % 9 = 1, so "5,1".
    const blood = [
      result("GLU", "Glukóza", 5, 9),
      result("CHOL", "S-Cholesterol celkový", 4.8, 11),
      result("HDL", "HDL cholesterol", 1.1, 5),
      result("LDL", "LDL cholesterol", 2.9, 12),
      result("TAG", "Triacylglyceroly", 1.2, 13),
      result("UREA", "Urea", 4.9, 17),
      result("K", "Draslík", 3.9, 9),
      result("CA", "Vápnik", 2.2, 4),
      result("HBA1C", "Glykovaný hemoglobín", 5.3, 8),
      result("FT4", "Voľný tyroxín", 12, 31),
      lab("KREA", "Kreatinín", String(78 + (quarter % 20)), taken),
    ];
    // Once he told all about himself.
    const interview = [
      smoker(20, addDays(today, -16_000), addDays(today, -5500)),
      contact("Manžel(ka)", "Mária Dubová", "+421900001071"),
      driversCertificate(taken, "B", "01.06"),
      vaccination("T", "Tetanus", taken),
      colonoscopy("Bez polypov."),
      history("oa", "Apendektómia 1975."),
      history("aa", "Jód: žihľavka."),
    ];
    // The finding and the measurements use the same variables, so text and numbers cannot drift
    // apart. The 1.74 in the BMI has to follow the height of "174": the newest visit gives 88.5 /
    // 3.0276, written "29,2". The interview joins quarter 15 alone, 1385 days ago, so a history
    // shorter than four years would lack it.
    return {
      ago,
      sections: control(
        `Dýchanie čisté, akcia srdca pravidelná. TK ${sys}/${diast}, P ${pulse}/min.`,
        measurements({
          sys,
          diast,
          pulse,
          weight: weight.toFixed(1).replace(".", ","),
          height: "174",
          bmi: (weight / 1.74 ** 2).toFixed(1).replace(".", ","),
        }),
        hypertension,
        drug("0001", "Perindopril 5 mg tbl 90", "1-0-0", 1),
        ...(quarter % 4 === 0 ? blood : []),
        ...(quarter === 15 ? interview : []),
      ),
    };
  });
}

/**
 * The order of this list is part of the data, because buildPatient works with the index. New
 * people are best added at the end, which leaves the generated numbers of the others alone. Last
 * names also count: a form visit goes to each person who bears its name, so for two namesakes both
 * would get it.
 */
function people(today: Date): Person[] {
  const before = (days: number) => addDays(today, -days);
  // So that one month holds records for both insurers whatever the day of today.
  const midLastMonth = new Date(today.getFullYear(), today.getMonth() - 1, 15);
  // addDays(today, 0) cuts off the time of day, so both ends are midnights. Rounding is needed
  // because a change to or from summer time between them makes the difference an hour more or less
  // than whole days.
  const daysSince = (day: Date) => Math.round((addDays(today, 0).getTime() - day.getTime()) / 86_400_000);
  // Days back to the 15th of last month; in January the month index of -1 rolls over to December.
  // Breza's visits at changed + 6 and changed - 6 then fall on the 9th and the 21st, one for each
  // insurer. A weekend moves them two days at most, so both stay in that month, and with at least
  // 14 days since the 15th the later one is never in the future.
  const changed = daysSince(midLastMonth);

  // Where map() makes two people from one template, as with the twins and the father and son, they
  // share the same trait text. buildCast compares that text with the previous person's to find
  // twins, so a trait reused by two neighbouring children would give them one birthday.
  return [
    {
      trait: "novorodenec",
      firstName: "Ela",
      lastName: "Púpavová",
      gender: "female",
      ageInDays: 9,
      billTo: "25",
      doctor: "children",
      telephone: "+421900001001",
      comment: "Kontakt: matka",
      visits: [
        {
          ago: 2,
          sections: [
            note("o", "Hmotnosť 3 450 g, dĺžka 51 cm, pupok hojený."),
            capitation(before(2)),
            procedure("2", "Prevencia novorodenca"),
          ],
        },
      ],
      appointment: { inDays: 3, time: [8, 0], type: "P", minutes: 20 },
    },
    {
      trait: "dojča uprostred očkovania",
      firstName: "Matúš",
      lastName: "Skorocel",
      gender: "male",
      ageInDays: 130,
      billTo: "24",
      doctor: "children",
      visits: [
        { ago: 100, sections: [capitation(before(100)), note("o", "Primeraný vývoj.")] },
        {
          ago: 60,
          sections: [
            vaccination("HEXA", "Hexavakcína", before(60), "1. dávka"),
            procedure("252", "Očkovanie"),
          ],
        },
      ],
      appointment: { inDays: 1, time: [9, 0], type: "P", minutes: 15 },
    },
    {
      trait: "opakované zápaly ucha",
      firstName: "Tobias",
      lastName: "Slivka",
      gender: "male",
      age: 2,
      billTo: "27",
      doctor: "children",
      visits: [300, 210, 95, 12].map((ago) => ({
        ago,
        sections: [
          note("s", "Teplota, plače, chytá sa za ucho."),
          note("o", "Bubienok začervenaný, vyklenutý."),
          diagnosis("H66.0", "Akútny hnisavý zápal stredného ucha"),
          drug("0002", "Amoxicilín sus 250 mg/5 ml", "1-1-1"),
        ],
      })),
    },
    {
      trait: "astmatik s alergiou na arašidy",
      firstName: "Nina",
      lastName: "Jahodová",
      gender: "female",
      age: 9,
      billTo: "25",
      doctor: "children",
      visits: [
        {
          ago: 400,
          sections: [
            history("aa", "Arašidy: anafylaxia! Nosí adrenalínové pero."),
            contact("Rodič", "Jana Jahodová", "+421900001009"),
            permanent("J45.0", "Prevažne alergická astma", before(400), 6),
          ],
        },
        {
          ago: 35,
          sections: control("Dýchanie čisté, bez piskotov.", diagnosis("J45.0", "Prevažne alergická astma")),
        },
      ],
    },
    ...["Adam", "Andrej"].map(
      (firstName): Person => ({
        trait: "dvojčatá: rovnaké priezvisko, adresa aj deň narodenia",
        firstName,
        lastName: "Hruška",
        gender: "male",
        age: 6,
        billTo: "25",
        doctor: "children",
        address: "Sadová 7",
        visits: [
          {
            ago: 50,
            sections: [
              note("s", `${firstName}: kašeľ 3 dni.`),
              diagnosis("J06.9", "Akútna infekcia horných dýchacích ciest"),
            ],
          },
        ],
      }),
    ),
    {
      trait: "pred osemnástimi narodeninami, prechádza k lekárke pre dospelých",
      firstName: "Simona",
      lastName: "Višňová",
      gender: "female",
      age: 17,
      billTo: "24",
      doctor: "children",
      visits: [
        { ago: 700, sections: [capitation(before(700)), note("o", "Zdravá, bez ťažkostí.")] },
        {
          ago: 15,
          sections: [
            note("z", "Výpis zo zdravotnej dokumentácie pre lekára pre dospelých."),
            reminder("odovzdať dokumentáciu", before(-30)),
          ],
        },
      ],
    },
    {
      trait: "dvadsať rokov záznamov",
      firstName: "Jozef",
      lastName: "Dubový",
      gender: "male",
      age: 71,
      billTo: "25",
      doctor: "adults",
      visits: [
        {
          ago: 20 * 365 + 20,
          sections: [
            capitation(before(20 * 365 + 20)),
            permanent("I10", "Primárna artériová hypertenzia", before(7000)),
          ],
        },
        ...longHistory(today, 20),
      ],
      appointment: { inDays: 0, time: [8, 30], type: "K", minutes: 15 },
    },
    {
      trait: "zmenil poisťovňu uprostred mesiaca",
      firstName: "Milan",
      lastName: "Breza",
      gender: "male",
      age: 44,
      billTo: "24",
      doctor: "adults",
      visits: [
        { ago: 900, billTo: "25", sections: [capitation(before(900))] },
        {
          ago: changed + 6,
          billTo: "25",
          sections: control("Bez nálezu.", diagnosis("M54.5", "Bolesť v krížoch")),
        },
        {
          ago: changed - 6,
          billTo: "24",
          sections: control("Zlepšený, hybnosť voľná.", diagnosis("M54.5", "Bolesť v krížoch")),
        },
      ],
    },
    {
      trait: "poistenec z iného štátu EÚ",
      firstName: "Jiřina",
      lastName: "Nováková",
      gender: "female",
      age: 38,
      code: "8855123456-CZ",
      country: "Česká republika",
      billTo: "25",
      doctor: "adults",
      visits: [
        {
          ago: 8,
          sections: [
            note("s", "Na dovolenke, bolesť hrdla 2 dni."),
            diagnosis("J02.9", "Akútny zápal hltana"),
          ],
        },
      ],
    },
    {
      trait: "cudzinec z tretej krajiny",
      firstName: "Oksana",
      lastName: "Kovaľčuk",
      gender: "female",
      age: 31,
      code: "UA4455667-UA",
      country: "Ukrajina",
      billTo: "25",
      doctor: "adults",
      comment: "Rozumie po slovensky, píše azbukou.",
    },
    {
      trait: "bezdomovec",
      firstName: "Štefan",
      lastName: "Neznámy",
      gender: "male",
      age: 58,
      code: "BE90000001",
      address: "",
      city: "Banská Bystrica",
      telephone: null,
      billTo: "25",
      doctor: "adults",
      visits: [
        {
          ago: 4,
          sections: [
            note("o", "Omrzliny prstov PDK I. stupňa."),
            diagnosis("T33.8", "Povrchové omrzliny členka a nohy"),
          ],
        },
      ],
    },
    {
      trait: "samoplatca",
      firstName: "Viktor",
      lastName: "Orech",
      gender: "male",
      age: 50,
      billTo: "0",
      doctor: "adults",
      visits: [
        {
          ago: 33,
          sections: [
            note("s", "Vstupná prehliadka do zamestnania."),
            note("z", "Schopný práce bez obmedzenia."),
          ],
        },
      ],
    },
    {
      trait: "takmer storočná, rodné číslo bez kontrolnej číslice",
      firstName: "Anna",
      lastName: "Lieskovcová",
      gender: "female",
      age: 99,
      billTo: "25",
      doctor: "adults",
      comment: "Nepočuje, volať dcére.",
      visits: [{ ago: 70, sections: control("Na svoj vek čulá.", hypertension) }],
    },
    {
      trait: "alergia na penicilín",
      firstName: "Lucia",
      lastName: "Malinová",
      gender: "female",
      age: 29,
      billTo: "27",
      doctor: "adults",
      visits: [
        {
          ago: 500,
          sections: [
            history("aa", "PENICILÍN: opuch tváre a dusenie."),
            measurements({ sys: "115", diast: "75", weight: "61", height: "168" }),
          ],
        },
        {
          ago: 18,
          sections: [
            diagnosis("J03.9", "Akútny zápal mandlí"),
            drug("0003", "Azitromycín 500 mg tbl 3", "1-0-0"),
          ],
        },
      ],
    },
    {
      trait: "diabetik na inzulíne",
      firstName: "Ladislav",
      lastName: "Cukor",
      gender: "male",
      age: 63,
      billTo: "24",
      doctor: "adults",
      visits: [120, 30].map((ago) => ({
        ago,
        sections: control(
          "DK bez defektov.",
          permanent("E11.9", "Diabetes mellitus 2. typu", before(4000), 3),
          lab("HBA1C", "Glykovaný hemoglobín", ago > 100 ? "8.9" : "7.6", before(ago)),
          drug("0004", "Inzulín glargín 100 j/ml", "0-0-0-22", 2),
        ),
      })),
      appointment: { inDays: 0, time: [7, 15], type: "OKI", minutes: 5 },
    },
    {
      trait: "warfarín s meniacim sa INR",
      firstName: "Helena",
      lastName: "Šípková",
      gender: "female",
      age: 76,
      billTo: "25",
      doctor: "adults",
      visits: [84, 56, 28, 7].map((ago, place) => ({
        ago,
        sections: [
          lab("INR", "INR", ["2,4", "3,9", "1,8", "2,6"][place] ?? "", before(ago)),
          ...(place === 0 ? [permanent("I48.2", "Chronická fibrilácia predsiení", before(900))] : []),
          diagnosis("I48.2", "Chronická fibrilácia predsiení"),
          note("odp", "Warfarín podľa rozpisu, kontrola o 4 týždne."),
        ],
      })),
    },
    {
      trait: "práve práceneschopný",
      firstName: "Roman",
      lastName: "Javorina",
      gender: "male",
      age: 36,
      billTo: "25",
      doctor: "adults",
      visits: [
        {
          ago: 11,
          sections: [
            diagnosis("M51.1", "Poškodenie medzistavcovej platničky s radikulopatiou"),
            sickLeave("A000101", before(11), "Píla Zvolen, a. s."),
          ],
        },
      ],
      appointment: { inDays: 2, time: [10, 0], type: "K", minutes: 10 },
    },
    {
      trait: "odišla k inému lekárovi",
      firstName: "Zuzana",
      lastName: "Tŕňová",
      gender: "female",
      age: 47,
      billTo: "27",
      doctor: "adults",
      visits: [
        { ago: 2000, sections: [capitation(before(2000))] },
        { ago: 90, sections: [capitationEnd(before(90))] },
      ],
    },
    {
      trait: "dispenzarizovaná u internistu",
      firstName: "Božena",
      lastName: "Klenová",
      gender: "female",
      age: 68,
      billTo: "25",
      doctor: "internist",
      visits: [
        {
          ago: 720,
          sections: [permanent("I50.0", "Kongestívne zlyhanie srdca", before(720), 6), note("o", "EF 42 %.")],
        },
        { ago: 60, sections: [reminder("ECHO nález poslať všeobecnej lekárke", before(5))] },
        {
          ago: 40,
          sections: control("EF 45 %, bez opuchov.", diagnosis("I50.0", "Kongestívne zlyhanie srdca")),
        },
        { ago: 25, doctor: "adults", sections: control("Stabilizovaná.", hypertension) },
      ],
    },
    ...[
      { age: 62, comment: "Pozor: syn má rovnaké meno." },
      { age: 35, comment: "Pozor: otec má rovnaké meno." },
    ].map(
      (person): Person => ({
        trait: "otec a syn rovnakého mena na jednej adrese",
        firstName: "Ján",
        lastName: "Smrek",
        gender: "male",
        address: "Lesná 3",
        billTo: "25",
        doctor: "adults",
        visits: [
          { ago: 65, sections: control("Bez nálezu.", diagnosis("Z00.0", "Všeobecné lekárske vyšetrenie")) },
        ],
        ...person,
      }),
    ),
    {
      trait: "dlhé meno s titulmi a diakritikou",
      title: "prof. PhDr. Mgr.",
      firstName: "Ľubomíra Žofia",
      lastName: "Krížovničková-Ďurďovičová",
      gender: "female",
      age: 55,
      billTo: "24",
      doctor: "adults",
      address: "Námestie Slovenského národného povstania 1245/112, vchod C",
    },
    {
      trait: "rozpísaný dnešný záznam",
      firstName: "Dávid",
      lastName: "Agát",
      gender: "male",
      age: 27,
      billTo: "24",
      doctor: "adults",
      visits: [{ ago: 0, state: "open", sections: [note("s", "Od rána bolesť hlavy a")] }],
      appointment: { inDays: 0, time: [9, 0], type: "O", minutes: 10 },
    },
    {
      trait: "zrušený záznam",
      firstName: "Irena",
      lastName: "Rakytová",
      gender: "female",
      age: 41,
      billTo: "27",
      doctor: "adults",
      visits: [
        { ago: 21, state: "canceled", sections: [note("s", "Omylom založené, patrí inej pacientke.")] },
        { ago: 20, sections: control("Bez nálezu.", diagnosis("Z00.0", "Všeobecné lekárske vyšetrenie")) },
      ],
    },
    {
      trait: "nový pacient bez záznamov",
      firstName: "Filip",
      lastName: "Bukový",
      gender: "male",
      age: 33,
      billTo: "25",
      doctor: "adults",
    },
    {
      trait: "tehotná",
      firstName: "Katarína",
      lastName: "Lipnická",
      gender: "female",
      age: 30,
      billTo: "25",
      doctor: "adults",
      visits: [
        {
          ago: 28,
          sections: [
            permanent("Z32.1", "Potvrdená gravidita", before(60)),
            note("odp", "Žiadne ACE inhibítory. Kontroly u gynekológa."),
          ],
        },
      ],
    },
    {
      trait: "desať liekov naraz",
      firstName: "Margita",
      lastName: "Borievková",
      gender: "female",
      age: 82,
      billTo: "25",
      doctor: "adults",
      visits: [
        {
          ago: 14,
          sections: [
            hypertension,
            ...Object.entries({
              12525: "Perindopril Lipa 5",
              19063: "Amlovita 5",
              20491: "Bisokard 2,5",
              23384: "Atorvalin 20",
              26366: "Furosan 40",
              27627: "Hydrotian 25",
              39060: "Metforvit 500",
              35366: "Pantoval 20",
              63475: "Alopurin Lipa 100",
              30457: "Aspivita Protect 100",
            }).map(([code, name], place) => drug(code, name, place % 2 ? "1-0-1" : "1-0-0")),
          ],
        },
      ],
    },
    {
      trait: "chodí len po opakované recepty",
      firstName: "Emil",
      lastName: "Gaštan",
      gender: "male",
      age: 66,
      billTo: "25",
      doctor: "adults",
      visits: [
        { ago: 700, sections: [smoker(10, before(14_000)), weaponsCertificate(before(700))] },
        ...[180, 90, 1].map((ago) => ({
          ago,
          sections: [hypertension, drug("0001", "Perindopril 5 mg tbl 90", "1-0-0", 1)],
        })),
      ],
    },
    {
      trait: "laboratórny výsledok čaká na prečítanie",
      firstName: "Oto",
      lastName: "Topoľ",
      gender: "male",
      age: 53,
      billTo: "24",
      doctor: "adults",
      visits: [
        { ago: 3, sections: control("Únava, chudnutie 5 kg za 2 mesiace.") },
        {
          ago: 1,
          type: "lab-results",
          sections: [
            unreadResults(before(1)),
            lab("CRP", "C-reaktívny proteín", "86", before(1), "H"),
            lab("HGB", "Hemoglobín", "98", before(1), "L"),
          ],
        },
      ],
    },
    {
      trait: "dlžník Dôvery bez nároku na odkladnú starostlivosť",
      firstName: "Marek",
      lastName: "Jedľa",
      gender: "male",
      age: 39,
      billTo: "24",
      doctor: "adults",
    },
    {
      trait: "v kartotéke VšZP, poistený je v Unione",
      firstName: "Silvia",
      lastName: "Lopúchová",
      gender: "female",
      age: 52,
      billTo: "25",
      doctor: "adults",
    },
    {
      trait: "je na rade: preventívna prehliadka, INR aj manažment hypertenzie",
      firstName: "Viera",
      lastName: "Ibišová",
      gender: "female",
      age: 57,
      billTo: "25",
      doctor: "adults",
      visits: [
        {
          ago: 1000,
          sections: [
            capitation(before(1000)),
            permanent("E78.0", "Čistá hypercholesterolémia", before(1000)),
            permanent("I10", "Primárna artériová hypertenzia", before(1000)),
            permanent("I48.0", "Paroxyzmálna fibrilácia predsiení", before(1000)),
            vaccination("T", "Tetanus", before(1000)),
            procedure("160", "Preventívna prehliadka dospelého"),
          ],
        },
        {
          ago: 400,
          sections: [
            hypertension,
            lab("LDL", "LDL cholesterol", "4,1", before(400)),
            procedure("H0003", "Manažment hypertenzie a dyslipidémie"),
            procedure("H0004", "Manažment hypertenzie a dyslipidémie"),
            procedure("H0007", "Stanovenie INR z kvapky krvi"),
          ],
        },
        { ago: 100, sections: [reminder("FOB test vydaný", before(100))] },
        { ago: 45, sections: [procedure("159x", "Test na okultné krvácanie v stolici, nevrátený")] },
      ],
    },
    {
      trait: "každý mesiac rovnaké pomôcky",
      firstName: "Rudolf",
      lastName: "Bršlen",
      gender: "male",
      age: 79,
      billTo: "24",
      doctor: "adults",
      visits: [
        {
          ago: 420,
          sections: [capitation(before(420)), hypertension, procedure("10", "Rozhovor lekára")],
        },
        ...[69, 38, 7].map((ago) => ({
          ago,
          sections: [
            diagnosis("U99.9", "Inkontinencia, opakovaný predpis"),
            aid("B20002", 3, "Inkontinencia III. stupňa"),
            ...(ago === 7 ? [aid("B20005", 2, "Inkontinencia III. stupňa")] : []),
          ],
        })),
      ],
    },
  ];
}

/**
 * Gives a birthday that fits the stated age on that day. The place is not always the person's own:
 * buildCast passes the place of the first twin for the second.
 */
function birthday(today: Date, { age, ageInDays }: Person, place: number): Date {
  // Tested against undefined, so that 0 would mean born today.
  if (ageInDays !== undefined) return addDays(today, -ageInDays);
  // Spread over the year, yet past in this one, so that everybody has the age he is said to have.
  const lived = addDays(today, -(5 + ((place * 37) % 300)));
  // lived lies 5 to 304 days back, so the last birthday has passed and the age is complete. The
  // day is capped at 28 because February 29 would roll into March in a common year. Place 7 and
  // age 71 on 2024-03-20: 264 days back is 2023-06-30, hence born 1952-06-28.
  return new Date(lived.getFullYear() - (age ?? 40), lived.getMonth(), Math.min(lived.getDate(), 28));
}

/**
 * Expects born from the caller instead of working it out, since twins share a day of birth but not
 * a place.
 */
function buildPatient(today: Date, person: Person, place: number, born: Date): DemoPatient {
  // Takes out what must not reach the patient; _age and _days are named only to keep them out of
  // given. The rest of given is spread into the result below.
  const { trait, age: _age, ageInDays: _days, doctor, visits = [], appointment, ...given } = person;
  // The place makes the serial, so twins born on one day still differ. birthNumber may lower it by
  // 100, but only once, because 100 leaves 1 when divided by 11 and turns a remainder of 10 into
  // 9. Serials thus stay in the 800s or 900s. People with a code of their own get no birth number
  // at all.
  const rc = given.code ? undefined : birthNumber(born, person.gender, 900 + place);
  // For a birth on 1952-06-28 and serial 907, "520628/907" becomes "520628907", nine digits as
  // there is no check digit before 1954.
  const code = given.code ?? rc?.replace("/", "") ?? "";
  const name = `${person.lastName} ${person.firstName}`;

  // The index runs over the person's own visits and the form visits that buildCast put after them,
  // so an added visit shifts the times of those behind it.
  const hrs = visits.map((visit, index) => {
    // Only the time of the record moves off a weekend. Dates inside the sections were fixed when
    // people() ran and stay on the calendar day, so the two may differ by up to two days.
    const day = addDays(today, -visit.ago);
    // On a weekend, the next open day is still to come.
    const open = workday(day);
    // Built on a Sunday, yesterday's visit would move to Monday and lie in the future, so it keeps
    // its Saturday. Hours run from 7 to 12 and minutes in tens: place 8 and index 1 give 10:10.
    const time = at(open > today ? day : open, 7 + ((place + index) % 6), (index * 10) % 60);
    // The doctor's fields are spread in the middle, so time, type, state, billTo and data win over
    // keys of the same name there, while a code among them would replace the patient's.
    return {
      code,
      ...doctors[visit.doctor ?? doctor],
      time: time.toISOString(),
      type: visit.type ?? "examination",
      state: hrStates[visit.state ?? "closed"],
      billTo: visit.billTo ?? person.billTo,
      data: content(visit.sections),
    };
  });
  // One optional appointment is turned into a list of none or one, so that a person without it
  // gets an empty array and not a missing one.
  const appointments = (appointment ? [appointment] : []).map(({ inDays, time, type, minutes }) => {
    // inDays is added as calendar days, and only then does a Saturday or Sunday move to Monday.
    // From a Friday, 1 and 3 both land on the same Monday.
    const start = at(workday(addDays(today, inDays)), ...time);
    const end = new Date(start.getTime() + minutes * 60_000);
    // The calendars of her practice; the other one has none.
    const cal = doctor === "adults" && { cal: type === "OKI" ? "odbery" : "ordinacia" };
    // cal is false for doctors other than "adults", and spreading false adds no key. Start and end
    // pass through localIso, whereas the records above use toISOString and so carry UTC.
    return { title: name, type, patient: name, start: localIso(start), end: localIso(end), ...cal };
  });

  // The order of the spreads decides. Defaults come first and given may replace them, even with ""
  // or null, as for the patient without an address. comment and code follow given, since they are
  // already worked out from it. rc and rcClean are added only when there is a birth number, so
  // foreigners lack both keys. Place 0 gets the telephone +421900002000.
  return {
    address: `Cvičná ${place + 1}`,
    city: doctor === "children" ? "Zvolen" : "Banská Bystrica",
    postcode: doctor === "children" ? "96001" : "97401",
    country: "Slovenská republika",
    telephone: `+42190000${String(2000 + place)}`,
    ...given,
    comment: [given.comment, `(${trait})`].filter(Boolean).join(" "),
    code,
    ...(rc && { rc, rcClean: code }),
    birthDate: isoDay(born),
    __: { hrs: { data: hrs }, appointments: { data: appointments } },
  };
}

/** The invented patients of the demo practice, each with a trait, as they are on that day. */
export function buildCast(today = new Date()): DemoPatient[] {
  // Uses the same today as people() and buildPatient, so that the dates in forms, visits and
  // birthdays agree. A caller who passes a fixed day gets results for that day.
  const written = formVisits(today);
  const all = people(today).map((person) => {
    const own = written.filter(({ patient }) => patient === person.lastName);
    // This place counts within the person's form visits, not within the cast: the first is 2 days
    // ago, the next 3, and so on.
    const visits = own.map(({ sections }, place): Visit => ({ ago: 2 + place, sections }));
    return { ...person, visits: [...(person.visits ?? []), ...visits] };
  });
  // Runs after the whole list is known, because each person is compared with the one before. For
  // the first, all[-1] is undefined and the optional chaining makes the test false.
  return all.map((person, place) => {
    // The doctor is checked too, since father and son also share a trait but must not share a
    // birthday. This works for pairs only: a third child with the same trait would take the place
    // of the second, not of the first.
    const isTwin = all[place - 1]?.trait === person.trait && person.doctor === "children";
    // Only the birthday takes the shifted place. buildPatient gets the real one, which keeps the
    // twins' birth numbers, telephones and visit times apart.
    return buildPatient(today, person, place, birthday(today, person, isTwin ? place - 1 : place));
  });
}
