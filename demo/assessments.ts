/** Visits whose papers an office, an insurer or a registry decides by. They belong to `forms.ts`. */
import { addDays } from "./calendar.ts";
import type { FormVisit } from "./forms.ts";
import { choice, date, diagnosis, measurements, note, permanent, text } from "./records.ts";

/**
 * Each entry is one visit whose sections carry what its listed forms need, so the second one holds
 * two assessment sections for three forms. buildCast matches a form visit to a person by comparing
 * patient with lastName exactly, and a name that fits nobody is dropped without an error. Values
 * have to agree with that person and with each other by hand: the stroke score in pocet is typed
 * in, not added up, and 1 + 1 + 1 + 0 + 2 + 1 + 0 gives its 6. A changed choice therefore needs a
 * changed total, and the BMI likewise follows from weight and height.
 */
export function assessmentVisits(today: Date): FormVisit[] {
  // Counts back from today, while dates still to come call addDays directly. Since nothing is a
  // fixed date, the papers keep their distances whatever day the cast is built: the incapacity
  // began 120 days ago and runs 30 more, and the support ends after 245, which makes 365 days from
  // the start. In the dispensary visit, the value of permanent() is spread first, so dlzka and
  // text written after it win over keys of the same name.
  const before = (days: number) => addDays(today, -days);
  return [
    {
      forms: ["hypertenzia", "stratifikacia-cmp"],
      patient: "Klenová",
      sections: [
        diagnosis("I10", "Primárna artériová hypertenzia"),
        {
          code: "t-hypertenzia",
          value: {
            ra: text("Otec infarkt myokardu v 61 rokoch, matka hypertenzia a diabetes 2. typu."),
            oa: text("Zlyhávanie srdca sledované u internistu, cholecystektómia 2004."),
            ea: text("Bezvýznamná"),
            ekg: text("Sínusový rytmus 72/min, ľavá os, bez akútnych zmien."),
            rizikove_faktory: text("Vek, rodinná anamnéza, nadhmotnosť, LDL 3,9 mmol/l."),
            komplikacie: text("Hypertrofia ľavej komory."),
            vyhodnotenie_lab: text("Kreatinín 84 µmol/l, K 4,3 mmol/l, moč bez bielkoviny."),
            zaver: text("Hypertenzia 2. stupňa, <b>vysoké riziko</b>."),
            doterajsia_liecba: text("Perindopril 5 mg 1-0-0, furosemid 40 mg 1-0-0."),
            odporucenie: text("Pridať amlodipín 5 mg 0-0-1, kontrola o 4 týždne."),
            stravovanie: text("Soľ do 5 g denne, viac zeleniny a rýb."),
            pohyb: text("Chôdza 30 minút denne, päťkrát v týždni."),
            behaviouralne: text("Domáce meranie tlaku ráno a večer, zapisovať."),
            ine: text("Odovzdaná knižka nameraných hodnôt."),
          },
        },
        {
          code: "t-stratifikacia-cmp",
          value: {
            vek: choice(1, ">= 65r"),
            pohlavie: choice(1, "Žena"),
            hypertenzia: choice(1, "áno"),
            diabet: choice(0, "nie"),
            prekonana_cmp: choice(2, "áno"),
            srdcove_zlyhavanie: choice(1, "áno"),
            ateroskleroza: choice(0, "nie"),
            pocet: text("6"),
          },
        },
        measurements({ sys: "152", diast: "94", pulse: "72", weight: "78", height: "164", bmi: "29" }),
      ],
    },
    {
      forms: ["posudzovaci-nalez", "posudzovaci-nalez-kratsi", "sp-prehliadky"],
      patient: "Javorina",
      sections: [
        note("s", "Bolesti v krížoch trvajú, ľavá noha slabne, po 200 metroch si musí sadnúť."),
        measurements({ sys: "135", diast: "85", pulse: "76", weight: "92", height: "181", bmi: "28,1" }),
        {
          code: "t-posudzovaci-nalez",
          value: {
            anamneza_osobna: text(
              "Radikulopatia L5 vľavo pri prietrži platničky od roku 2021, dvakrát hospitalizovaný na neurológii, naposledy operácia platničky L4/5.<br>Liečba: pregabalín 150 mg 1-0-1, rehabilitácia.",
            ),
            anamneza_subjektivna: text(
              "Trvalá bolesť v krížoch, tŕpnutie ľavého predkolenia. Nevydrží sedieť ani stáť dlhšie ako 20 minút.",
            ),
            habitus: text("normostenický"),
            orientacia: text("miestom, časom aj osobou"),
            poloha: text("aktívna, úľavová na pravom boku"),
            postoj: text("antalgický, trup uklonený doprava"),
            chodza: text("s francúzskou barlou, ľavá špička prepadáva"),
            poruchy: text("bez inkontinencie"),
            nalez_a: text("Hypertenzia 1. stupňa podľa WHO, kompenzovaná."),
            nalez_b: text(
              "Predklon 40 cm od podlahy, Lasègue vľavo pozitívny od 30°. Dorziflexia ľavej nohy 3/5, vpravo 5/5. EMG: chronická lézia koreňa L5 vľavo.",
            ),
            zaver: text(
              "M51.1 Poškodenie medzistavcovej platničky s radikulopatiou, ťažké obmedzenie chôdze.",
            ),
          },
        },
        {
          code: "t-sp-prehliadky",
          value: {
            typ: choice("kontrolna", "kontrolná"),
            datum: date(before(9)),
            vztah: choice("zamestnany", "zamestnanec"),
            druh_cinnosti: text("obsluha píly, práca v stoji a dvíhanie bremien"),
            praceneschopny_od: date(before(120)),
            praceneschopny_do: date(addDays(today, 30)),
            praceneschopny_pre: choice("choroba", "chorobu"),
            podpora_do: date(addDays(today, 245)),
            anamneza: text(
              "Pracuje na píle 14 rokov. Otec po operácii chrbtice. Od roku 2021 bolesti v krížoch, po operácii platničky L4/5 prechodné zlepšenie.<br>Liečba: pregabalín 150 mg 1-0-1, rehabilitácia.",
            ),
            vysledky_nalezov: text(
              "Antalgický postoj, Lasègue vľavo pozitívny od 30°, oslabená dorziflexia.",
            ),
            vysledky_vesetreni: text("EMG: chronická lézia koreňa L5 vľavo.<br>MR: recidíva prietrže L4/5."),
            diagnoza: text("M51.1 Poškodenie medzistavcovej platničky s radikulopatiou"),
            ostatne_diagnozy: text("I10 Primárna artériová hypertenzia"),
            pocet_priloh: text("3"),
          },
        },
      ],
    },
    {
      forms: ["dispenzarizacia"],
      patient: "Gaštan",
      sections: [
        {
          code: "td",
          value: {
            ...permanent("J44.9", "Chronická obštrukčná choroba pľúc", before(90), 6).value,
            dlzka: text("24"),
            text: text("Dve exacerbácie za posledný rok."),
          },
        },
        permanent("I10", "Primárna artériová hypertenzia", before(2000), 3),
      ],
    },
    {
      forms: ["poskytnutie-vykonu"],
      patient: "Malinová",
      sections: [
        {
          code: "t-poskytnutie-vykonu",
          value: { vykon: text("Ultrazvukové vyšetrenie brucha mimo poradia, v deň návštevy") },
        },
      ],
    },
  ];
}
