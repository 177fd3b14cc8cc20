/*
 * Builds the certificate of fitness to drive along with the answers needed for the driver's
 * declaration. The first part records the assessed groups, restrictions, validity and certificate
 * number. The second part, after a heading, holds the driver's own statements, where answers about
 * health, alcohol and addictive substances reveal their follow-up fields.
 */
import { escapeHtml } from "../../../../shared/html-text.ts";
import { installation } from "../../../../shared/installation.ts";
import { DRIVER_GROUPS } from "../../../../shared/official-wording.ts";
import {
  Field,
  FieldDate,
  FieldLabel,
  FieldList,
  FieldSequence,
  FieldSwitch,
  FieldSwitchLogical,
} from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen, today } from "../rules.ts";

/**
 * Hint shared by the four fields that ask for licence groups, so they all list the same ones.
 */
const GROUPS = "zoznam skupín: AM, A1, A2, A, B1, B, BE, C1, C1E, C, CE, D1, D1E, D, DE a T";

/**
 * Assembles the help for restricted licences as markup lines: seven fixed ones, plus an eighth
 * with a link to the full list when the installation has an address for it.
 */
function restrictionCodes(): string {
  // Escaped once for both uses, inside the href attribute and as the visible text of the link.
  const address = escapeHtml(installation.driverCodesUrl);
  const link = `<a href="${address}" target="_blank">${address}</a>`;
  return [
    "A. VODIČ (zdravotné dôvody)",
    "01. Korekcia a/alebo ochrana zraku",
    "01.01. Okuliare",
    "01.02. Kontaktná šošovka (šošovky)",
    "01.05. Ochrana očí",
    "01.06. Okuliare alebo kontaktné šošovky",
    "01.07. Špecifická optická pomôcka",
    ...(address ? [`Úplny zoznam kódov sa da nájsť na ${link} v Prilohe č. 9`] : []),
  ].join("<br />");
}

/**
 * The validity date starts five years after today, through today({ years: 5 }). Option ids matter
 * more than their order: zdravotny_stav lists 0, 2, 1, and choroby appears for 2 and 1 but not for
 * 0. Alcohol and addictive substances work alike, so both present use (2) and past use (1) bring
 * up the question of regularity, and for substances also the field naming them. The certificate
 * number has the same default pattern as the firearm opinion but a sequence name of its own.
 */
export const tSposobilostVodica = () =>
  new Section("t-sposobilost-vodica", "Doklad o spôsobilosti vodica", "", [
    new Field("posudzovany", "Posudzovaný pre tieto skupiny", GROUPS),
    new Field("sposobily", "Spôsobilý pre", "vypíšte relevantné skupiny"),
    new Field("nesposobily", "Nespôsobilý pre", "vypíšte relevantné skupiny"),
    new Field(
      "obmedzene_sposobily",
      "Obmedzené vodičské oprávnenie pre",
      "(napr. 5.01 pre C, 5.01, 6.01 pre C, CE) pre zoznam kodov stlačte Ctrl+i",
    ).info(restrictionCodes()),
    new FieldDate("datum", "Dátum vyhotovenia dokladu").setDefault(today()),
    new FieldDate("platny", "Platnosť do").ahead().setDefault(today({ years: 5 })),
    new FieldSequence("EC", "Evidenčne číslo", undefined, {
      name: "sposobilost-vodica",
      defaultPattern: "{RRRR}{MM}-{NNN}",
    }),
    new FieldLabel("info", "Informacie potrebné pre Čestné vyhlásenia").heading(),
    new Field("ziadana_skupina", "Žiadam o udelenie vodičského oprávnenia skupiny", GROUPS),
    new Field("drzitel_opravnenia_skupiny", "Som držiteľom vodičského oprávnenia skupiny", GROUPS),
    new Field("vodic_skupiny", "Som vodič skupiny", GROUPS).info(DRIVER_GROUPS.join("<br />")),
    new FieldLabel("vyhlasenie", "Vyhlasujem že").heading(),
    new FieldList("zdravotny_stav", "sa", "", [
      { id: 0, label: "cítim zdravý/zdravá a nie som si vedomy poruchy alebo choroby" },
      { id: 2, label: "necítim zdravý/zdravá, mám nasledujúce zdravotné problémy" },
      { id: 1, label: "cítim zdravý/zdravá, ale mám tento stav, poruchu alebo chorobu" },
    ]),
    new Field("choroby", "uveďte").ofPatient().showIf(chosen("zdravotny_stav", 2, 1)),
    new Field("lieky", "užívam pravidelne tieto lieky").ofPatient(),
    new FieldSwitch("alkohol_pouzivanie", "alkohol", "", [
      { id: 2, label: "užívam" },
      { id: 1, label: "užíval som" },
      { id: 0, label: "neužívam/neužíval" },
    ]),
    new FieldSwitchLogical("akohol_pravidelne", "pravidelne").showIf(chosen("alkohol_pouzivanie", 2, 1)),
    new FieldSwitch("navykove_latky_pouzivanie", "návykové látky", "", [
      { id: 2, label: "užívam" },
      { id: 1, label: "užíval som" },
      { id: 0, label: "neužívam/neužíval" },
    ]),
    new FieldSwitchLogical("navykove_latky_pravidelne", "pravidelne").showIf(
      chosen("navykove_latky_pouzivanie", 2, 1),
    ),
    new Field("navykove_latky", "tieto látky").ofPatient().showIf(chosen("navykove_latky_pouzivanie", 2, 1)),
  ]);
