/**
 * A visit for each printed form, as a doctor writes it, for the patient whom it suits. They stand among the visits of
 * the cast, so that every form can be printed from the search line.
 */
import { assessmentVisits } from "./assessments.ts";
import { addDays, at, slovakDay } from "./calendar.ts";
import { certificateVisits } from "./certificates.ts";
import { choice, cross, type DemoSection, date, diagnosis, item, moment, note, text } from "./records.ts";

/**
 * One visit becomes one patient and one record in demoPrintData, and every page named in `forms`
 * points to that same pair. The patient is found by comparing `patient` with lastName in the cast;
 * the first match is taken, and no match is an error. A surname may return in several visits, as
 * Gaštan does for "rtg" and for "drzanie-zbrane", and each visit still gets a record of its own.
 */
export interface FormVisit {
  /** Pages that print it. */
  forms: readonly string[];
  /** His surname. */
  patient: string;
  /**
   * The order matters, because content() numbers the sections from 1 as they stand and then
   * gathers them by code. In the first visit below, the "r" sections get the ids 3, 4, 5 and 8 and
   * the diagnoses 2 and 6, so moving a section changes the ids of those it passes.
   */
  sections: DemoSection[];
}

/**
 * Two fields to be spread into the value of a prescription or an aid: who recommended it and on
 * which day. The label has the form that item() would give, "[code] name", but the props are
 * written by hand, because the two halves of the code are kept under separate keys, `id` and
 * `idPzs`. Whoever changes the code has to change it in the label and in both props.
 */
const recommendedBy = (day: Date) => ({
  recommendedBy: {
    value: "[A91001001/P91000001101] Vrbová Alena",
    props: { id: "A91001001", idPzs: "P91000001101", idClassid: "lekar" },
  },
  recommendedDate: date(day),
});

/**
 * Every date below is counted from `today`, and the same day goes on to the certificates and
 * assessments. demoPrintData passes it to buildCast too, so patients and visits belong to one day.
 * Page names must be unique across all three sources, since of two equal names the last one wins.
 */
export function formVisits(today: Date): FormVisit[] {
  // Takes a positive number of days and counts back: before(20) on 21 March is 1 March. Days ahead
  // are written with addDays directly.
  const before = (days: number) => addDays(today, -days);
  // Makes only the value of a prescription; the caller picks the section code, so "r" and "r-p"
  // can share it. No name is given to item(), so the label comes from the "liek" table and the
  // code has to stand there. The quantity is turned into a string, 2 into "2", as text() takes no
  // numbers. `more` is spread last: it adds fields such as the instruction or barcode, and would
  // replace one of the first three if it had the same name.
  const prescribed = (code: string, schedule: string, qty: number, more: DemoSection["value"] = {}) => ({
    id: item("liek", code),
    schedule: text(schedule),
    qty: text(String(qty)),
    ...more,
  });

  // An uncrossed box is written as cross(false) and so stays in the value, with an empty text and
  // null. The visit for "pn" holds the number A000102 in two sections, which should be changed
  // together. The one for "ct-vysetrenie" and "z-mr-vysetrenie" holds a section for each
  // examination, and both pages receive the whole record, so each has to pick its own section by
  // code. Appointments are set by day and hour, such as four days ahead at 9:05, and keep their
  // time through moment(), while date() shows the day only.
  return [
    {
      forms: ["recept", "poukaz"],
      patient: "Borievková",
      sections: [
        note("s", "Bolesti pravého kolena v noci aj v pokoji, tlak doma do 150/90."),
        diagnosis("I10", "Primárna artériová hypertenzia"),
        {
          code: "r",
          value: prescribed("12780", "1-0-0-0, tableta(y) denne perorálne, po dobu 90 dní", 1, {
            instruction: text("ráno nalačno"),
          }),
        },
        {
          code: "r",
          value: prescribed("0006", "0-2-0-0, kvapka(y) denne perorálne", 2, {
            instruction: text("s jedlom|Exp. gtt. orig. No."),
          }),
        },
        {
          code: "r",
          value: prescribed("14962", "1-0-0-0, tableta(y) denne perorálne", 3, recommendedBy(before(20))),
        },
        diagnosis("M17.1", "Iná primárna gonartróza"),
        { code: "r-p", value: prescribed("30457", "0-1-0-0, tableta(y) denne perorálne", 1) },
        {
          code: "r",
          value: prescribed("0005", "1-0-0-1, tableta(y) denne perorálne, po dobu 10 dní", 1, {
            barcode: text("ER27B0402512310000417"),
          }),
        },
        {
          code: "r-ml",
          value: {
            title: text("Ung. antirheumaticum"),
            schedule: text("2x denne na koleno, dermálne"),
            instruction: text(
              "Methyli salicylatis 10,0<br>Mentholi 2,0<br>Vaselini albi ad 100,0<br>M. f. ung.",
            ),
          },
        },
        {
          code: "pp",
          value: {
            id: item("pomocka", "A10002"),
            qty: text("3"),
            need: choice("0", "dočasná"),
            reason: text("Nestabilita pravého kolena, prevencia opuchu"),
            barcode: text("PZ27B0402512310000425"),
            ...recommendedBy(before(20)),
          },
        },
      ],
    },
    {
      forms: ["vymenny-poukaz"],
      patient: "Cukor",
      sections: [
        note("s", "Od leta vidí horšie na čítanie aj v diaľke, pred pravým okom mu plávajú bodky."),
        note("o", "TK 135/80, P 72/min pravidelný. Zrenice izokorické, fotoreakcia prítomná. HbA1c 7,6 %."),
        note("th", "Inzulín glargín 22 j večer, metformín 500 mg 1-0-1."),
        diagnosis("E11.9", "Diabetes mellitus 2. typu bez komplikácií"),
        diagnosis("I10", "Primárna artériová hypertenzia"),
        {
          code: "vl",
          value: {
            text: text(
              "Prosím o vyšetrenie očného pozadia v mydriáze.<br>Posledné vyšetrenie pred dvoma rokmi.",
            ),
            odbor: item("zameranie", "015"),
            presne: cross(false),
            extended: cross(),
            patientInfo: text("Na vyšetrenie neprísť autom."),
          },
        },
      ],
    },
    {
      forms: ["pn", "pn-uchadzac", "preukaz-dpn"],
      patient: "Javorina",
      sections: [
        note("s", "Bolesť v krížoch vystreľuje do ľavej nohy, nevydrží sedieť."),
        diagnosis("M51.1", "Poškodenie medzistavcovej platničky s radikulopatiou"),
        {
          code: "pn",
          value: {
            id: text("A000102"),
            date: date(today),
            date_vystavene: date(today),
            for: text("Píla Zvolen, a. s., Drevárska 12, Zvolen"),
            adresa_pocas_PN: text("Cvičná 18, Banská Bystrica, 3. poschodie"),
            vychadzky_datum: date(addDays(today, 7)),
            vychadzky_od: text("10:00"),
            vychadzky_do: text("12:00"),
            vyziadane_datum: text(""),
            comment: text(""),
          },
        },
        {
          code: "t-preukaz-trvania-dpn",
          value: {
            id: text("A000102"),
            praceneschopny_do: date(addDays(today, 19)),
            zmena_diagnozy: choice(1, "áno"),
            choroba: cross(false),
            karantenne_opatrenie: cross(false),
            uraz: cross(),
            choroba_povolanie: cross(false),
            uraz_pracovny: cross(),
            uraz_ina_osoba: cross(false),
            zmena_od: date(addDays(today, 3)),
          },
        },
      ],
    },
    {
      forms: ["prikaz-na-prepravu"],
      patient: "Lieskovcová",
      sections: [
        note("s", "Po páde v kúpeľni sa nepostaví, bolesť ľavého bedra."),
        diagnosis("S72.0", "Zlomenina krčka stehnovej kosti"),
        {
          code: "t-prikaz-na-prepravu",
          value: {
            obmedzenia: choice(3, "ležiaca"),
            so_sprievodcom: cross(),
            odovodnenie: text("nepočuje"),
            doprava_z: text("Cvičná 15, B. Bystrica"),
            doprava_do: text("Nemocnica Cvičná"),
            pristavenie: text(`${slovakDay(today)} 10:30, hlavný vchod`),
            vozidlo: choice("DS", "so DS"),
            typ: text("jednorazový"),
            dovod: text("neschopná chôdze, podozrenie na zlomeninu"),
            datum: date(today),
            kod: text(""),
          },
        },
      ],
    },
    {
      forms: ["ct-vysetrenie", "z-mr-vysetrenie"],
      patient: "Šípková",
      sections: [
        note("s", "Dva týždne bolesť hlavy, ráno horšia, včera dvojité videnie."),
        diagnosis("R51", "Bolesť hlavy"),
        {
          code: "z-ct-vysetrenie",
          value: {
            termin: moment(at(addDays(today, 4), 9, 5)),
            dg: item("diagnoza", "R51"),
            oblast: text("Mozog natívne a s kontrastnou látkou"),
            epikriza: text(
              "Chronická fibrilácia predsiení, warfarín, INR 2,6. <b>Pred 4 mesiacmi pád na hlavu.</b>",
            ),
            otazka: text("Subdurálny hematóm? Ložisko?"),
            predchadzajuce_vysetrene: text("USG karotíd pred rokom: stenóza ACI vľavo do 30 %."),
            labak: text("KO v norme"),
            labak_urea: text("6,1 mmol/l"),
            labak_kreatin: text("84 µmol/l"),
            alergia: text("Bez alergie na lieky a jód."),
            rizika: text("Vek nad 70 rokov."),
          },
        },
        {
          code: "z-mr-vysetrenie",
          value: {
            termin: moment(at(addDays(today, 11), 13, 30)),
            dg: item("diagnoza", "R51"),
            oblast: text("Mozog a zadná jama"),
            epikriza: text("Chronická fibrilácia predsiení, warfarín. Cefalea a diplopia."),
            otazka: text("Kmeňová lézia pri negatívnom CT?"),
            predchadzajuce_vysetrene: text("Nie"),
            predchadzajuce_vysledky: text("CT mozgu objednané."),
            narkoza: text(""),
            alergia: text("Neguje"),
            kardiostimulator: choice(0, "nie"),
            implantaty: text("Endoprotéza pravého bedra, titán, 2019."),
          },
        },
      ],
    },
    {
      forms: ["rtg"],
      patient: "Gaštan",
      sections: [
        note("s", "Kašeľ šesť týždňov, ráno vykašliava, schudol 3 kg."),
        diagnosis("J44.9", "Chronická obštrukčná choroba pľúc"),
        {
          code: "z-rtg",
          value: {
            dg_text: text(""),
            predmet: text("Hrudník v dvoch projekciách"),
            ocakavanie: text("Infiltrát? Ložisko?"),
            epikriza: text("Fajčiar, 10 cigariet denne od mladosti. Vpravo bazálne oslabené dýchanie."),
          },
        },
      ],
    },
    {
      forms: ["z-ultrazvukove-vysetrenie", "ziadanka-sl"],
      patient: "Malinová",
      sections: [
        note("s", "Po mastnom jedle kŕče pod pravým rebrovým oblúkom."),
        diagnosis("K80.2", "Kameň žlčníka bez zápalu"),
        {
          code: "z-ultrazvukove-vysetrenie",
          value: {
            dg: item("diagnoza", "K80.2"),
            anamneza: text("Tri mesiace opakované koliky po mastnom jedle, bez teploty a ikteru."),
            vysledky: text("ALT 0,6, GMT 1,4, bilirubín 12, CRP 4."),
            pred: text("USG brucha 2021: bez nálezu."),
            predmet: text("Horná polovica brucha"),
            ocakavanie: text("Cholecystolitiáza? Šírka žlčových ciest?"),
          },
        },
      ],
    },
    ...certificateVisits(today),
    ...assessmentVisits(today),
  ];
}
