/*
 * Builds the order for transporting a patient for medical reasons: the patient's mobility and
 * escort, the route and pick-up, the vehicle, and the grounds for the journey.
 */
import { Field, FieldDate, FieldList, FieldSwitchX } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen, today } from "../rules.ts";

/**
 * The reason for an escort is shown only while so_sprievodcom is 1. Mobility has no default
 * because its hint allows leaving it empty. The diagnosis code has none either: its hint promises
 * the value of the preceding VD section when empty, so a preset here would stand in the way of
 * that. The keywords let the section be found by words missing from its title, such as sanitka.
 */
export const tPrikazNaPrepravu = () =>
  new Section("t-prikaz-na-prepravu", "Príkaz na dopravu osoby zo zdr. dôvodov", "", [
    new FieldList("obmedzenia", "osoba je", "Pole môžete ponechať aj prázdne", [
      { id: 1, label: "chodiaca" },
      { id: 2, label: "sediaca" },
      { id: 3, label: "ležiaca" },
    ]),
    new FieldSwitchX("so_sprievodcom", "so sprievodcom", "Zašktnite pokaľ je osoba so sprievodcom"),
    new Field("odovodnenie", "odôvodnenie", "Odôvodnenie dopravy sprievodcu").showIf(
      chosen("so_sprievodcom", 1),
    ),
    new Field("doprava_z", "doprava z", "Miesto, kde pacient nastúpi").ofPatient().onNextLine(),
    new Field("doprava_do", "do", "Miesto, kde pacient vystúpi").ofPatient(),
    new Field("pristavenie", "čas a miesto", "Deň, hodina a miesto pristavenia vozidla").ofPatient(),
    new FieldList("vozidlo", "Druh vozidla:", "Druh vozidla použitý na prepravu pacienta", [
      { id: "RLP", label: "RLP" },
      { id: "RZP", label: "RZP" },
      { id: "MIJ", label: "MIJ" },
      { id: "DS", label: "so DS" },
      { id: "LSPP", label: "LSPP" },
    ]).onNextLine(),
    new Field("typ", "typ prevozu", "Typ prevozu (v zmysle zmluvy)"),
    new Field("dovod", "z dôvodu", "Z dôvodu (uviesť slovné odvôvodnenie)").onNextLine(),
    new FieldDate("datum", "Dátum").setDefault(today()),
    new Field(
      "kod",
      "Diagnóza",
      "Kód diagnózy podľa MKCH10. Pokiaľ zostane prázdne, použije sa hodnota predchádzajúcej VD sekcie.",
    ),
  ]).searchKeywords("doprava preprava sanitka auto voz vozidlo");
