/** The visits whose forms certify something, or are signed by the patient. */
import { addDays, at } from "./calendar.ts";
import type { FormVisit } from "./forms.ts";
import { choice, cross, date, diagnosis, item, moment, note, text } from "./records.ts";

/**
 * Builds these visits from the given day alone, without reading the clock, so the same day gives
 * the same content. formVisits spreads the result between its own visits and the assessments, and
 * demoPrintData turns each one into a printable record. A surname here has to equal a lastName in
 * the cast, or demoPrintData throws. A page name must not stand in a second visit: the pages
 * become keys of one object, and the later visit would silently replace the earlier one.
 */
export function certificateVisits(today: Date): FormVisit[] {
  // A text field with year, month and running number: on 5 March 2027, sequence(4) gives
  // "202703-004". getMonth counts from 0, hence the + 1, and padStart keeps the month at two
  // digits. The two zeros are fixed characters and not padding, so only numbers from 0 to 9 give
  // three digits; 12 would come out as "0012". The numbers are given by hand at each use, and
  // nothing here checks that they differ.
  const sequence = (number: number) =>
    text(`${today.getFullYear()}${String(today.getMonth() + 1).padStart(2, "0")}-00${number}`);
  // The same calendar day some years on, at local midnight, since the time of day is not passed
  // on. Counting by calendar years keeps day and month, whereas five times 365 days would fall
  // short by the leap days between. A day that the target year lacks rolls over: 29 February 2024
  // plus 5 years becomes 1 March 2029.
  const inYears = (years: number) => new Date(today.getFullYear() + years, today.getMonth(), today.getDate());

  // One visit may serve several pages, which then share one record. Fields left blank stay in the
  // value with an empty text instead of being left out. The boxes of the animal injury are made
  // from their names: flat() joins the three groups into 17 names, and the three that includes()
  // finds get "x" with 1, the other 14 an empty value with null. A new box needs its name in a
  // group, and in the includes list as well if it is to be crossed. Strings given to text() are
  // stored as written, tags included, while note() passes its own through textToValue first.
  return [
    {
      forms: ["vykon-cinnosti"],
      patient: "Orech",
      sections: [
        note("s", "Vstupná prehliadka pred nástupom do skladu. Bolesti chrbta po dlhšom státí."),
        {
          code: "t-vykon-cinnosti",
          value: {
            EC: sequence(4),
            zamestnavatel: choice("pravnik", "Zamestnávateľ je právnická osoba"),
            obchodne_meno: text("Píla Zvolen, a. s."),
            sidlo: text("Drevárska 12, Zvolen, 960 01"),
            meno_priezvisko: text(""),
            miesto_podnikania: text(""),
            profesia: text("skladník, vodič vysokozdvižného vozíka"),
            faktory_prace: text("hluk, fyzická záťaž, drevný prach"),
            kategoria: text("hluk 3, fyzická záťaž 2, drevný prach 2"),
            zaver: choice(
              "sposobily_docasne_obmedzenie",
              "Spôsobilý na výkon posudzovanej práce s dočasným obmedzením",
            ),
            sposobily_docasne_obmedzenie_info: text("Ručne nezdvíhať bremená nad 15 kg, po dobu 6 mesiacov"),
            sposobily_trvale_obmedzenie_info: text(""),
            nesposobily_docasne_info: text(""),
          },
        },
      ],
    },
    {
      forms: ["sposobilost-vodica", "sposobilost-vodica-a4", "sposobilost-vodica-vyhlasenie"],
      patient: "Jedľa",
      sections: [
        note("s", "Vodič z povolania, cíti sa zdravý. Na diaľku nosí okuliare."),
        note("o", "TK 125/80, vízus s korekciou 1,0 obojstranne, zorné pole v norme."),
        {
          code: "t-sposobilost-vodica",
          value: {
            posudzovany: text("B, C, CE"),
            sposobily: text(""),
            nesposobily: text(""),
            obmedzene_sposobily: text("01.01 pre B, C, CE"),
            datum: date(today),
            platny: date(inYears(5)),
            EC: sequence(7),
            ziadana_skupina: text("CE"),
            drzitel_opravnenia_skupiny: text("AM, B1, B, C1 a C"),
            vodic_skupiny: text("2"),
            zdravotny_stav: choice(1, "cítim zdravý/zdravá, ale mám tento stav, poruchu alebo chorobu"),
            choroby: text("krátkozrakosť"),
            lieky: text(""),
            alkohol_pouzivanie: choice(2, "užívam"),
            akohol_pravidelne: choice(0, "nie"),
            navykove_latky_pouzivanie: choice(0, "neužívam/neužíval"),
            navykove_latky_pravidelne: choice(0, "nie"),
            navykove_latky: text(""),
          },
        },
      ],
    },
    {
      forms: ["drzanie-zbrane", "zbrojny-preukaz-vyhlasenie"],
      patient: "Gaštan",
      sections: [
        note("s", "Poľovník, žiada o predĺženie zbrojného preukazu."),
        {
          code: "t-drzanie-zbrane",
          value: {
            EC: sequence(2),
            pobyt: text(""),
            sposobily: choice(1, "spôsobilý"),
            ochorenia: text("vysoký krvný tlak, chronická obštrukčná choroba pľúc"),
            lieky: text("perindopril 5 mg"),
            datum: date(today),
          },
        },
      ],
    },
    {
      forms: ["zdravotny-preukaz"],
      patient: "Lopúchová",
      sections: [
        note("s", "Nastupuje ako kuchárka v školskej jedálni."),
        {
          code: "t-zdravotny-preukaz",
          value: {
            vysetrenie: text("Bez ťažkostí, koža a sliznice čisté. TK 120/75. Výter z rekta negatívny."),
            rtg: text("hrudník bez nálezu"),
            op: text("AB123456"),
            druh_prace: text("kuchárka"),
            doba_urcita: choice(1, "určitú"),
            platny_od: date(today),
            platny_do: date(addDays(today, 300)),
          },
        },
      ],
    },
    {
      forms: ["informovany-suhlas", "informovany-suhlas-jednoduchy"],
      patient: "Topoľ",
      sections: [
        diagnosis("D50.9", "Anémia z nedostatku železa"),
        diagnosis("R63.4", "Abnormálny úbytok hmotnosti"),
        { code: "plv", value: { id: item("vykon", "8") } },
        {
          code: "r",
          value: {
            id: item("liek", "0006"),
            schedule: text("večer pred vyšetrením"),
            qty: text("1"),
          },
        },
        {
          code: "t-informovany-suhlas",
          value: {
            incVD: cross(),
            incPV: cross(),
            incR: cross(),
            dovod: text("Chudokrvnosť, za dva mesiace <b>úbytok 5 kg</b>."),
            postup: text("Kolonoskopia s odberom vzoriek v analgosedácii."),
            doplnok: text("Pred rokmi operácia slepého čreva, na lieky alergiu nemá."),
          },
        },
      ],
    },
    {
      forms: ["dohoda-starostlivost", "dohoda-starostlivost-odstupenie-karta"],
      patient: "Lipnická",
      sections: [
        note("s", "Presťahovala sa, prechádza od doterajšej lekárky."),
        {
          code: "kp",
          value: {
            date: date(today),
            comment: text(""),
            prev_lekar: item("lekar", "A91001001/P91000001101", "Vrbová Alena"),
          },
        },
      ],
    },
    {
      forms: ["dohoda-starostlivost-odstupenie"],
      patient: "Tŕňová",
      sections: [
        note("s", "Prišla podpísať odstúpenie od dohody."),
        {
          code: "xkp",
          value: { date: date(addDays(today, -90)), dovod: choice("4", "zmena lekára"), comment: text("") },
        },
      ],
    },
    {
      forms: ["poranenie-zvieratom"],
      patient: "Rakytová",
      sections: [
        note("s", "Susedov pes ju pohrýzol do predlaktia, keď otvárala bránu."),
        diagnosis("S51.9", "Otvorená rana predlaktia, bližšie neurčená časť"),
        {
          code: "t-poranenie-zvieratom",
          value: {
            datetime_poranenia: moment(at(addDays(today, -1), 17, 40)),
            ...Object.fromEntries(
              [
                ["pohryzenie", "poskriabanie", "poslintanie", "infekcny_material"],
                ["vlasata", "tvar", "krk", "trup", "brucho", "predlaktie", "rameno", "predkolenie", "stehno"],
                ["uhynulo", "utratene", "zije", "nezistene"],
              ]
                .flat()
                .map((field) => [field, cross(["pohryzenie", "predlaktie", "zije"].includes(field))]),
            ),
            druh: text("pes"),
            druh_farba: text("čierny s hnedými labami"),
            druh_rasa: text("nemecký ovčiak"),
            druh_velkost: text("veľký, asi 35 kg"),
            druh_identifikacne_znaky: text("čip 941000012345678, červený obojok"),
            majitel_meno: text("Karol Brest"),
            majitel_adresa: text("Lesná 14, Banská Bystrica"),
            rvps: text("Zvolen"),
            ruvz: text("Banská Bystrica"),
          },
        },
      ],
    },
  ];
}
