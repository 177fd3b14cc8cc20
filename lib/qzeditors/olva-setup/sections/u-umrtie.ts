/*
 * Builds the long form for a death, first the data for the death certificate and then those for
 * the report on the examination of the body. Six questions act as switches for the groups that
 * follow them: a child under one year, police, livor, rigor, putrefaction and injuries. Each group
 * repeats the same condition on its own fields, since there is no enclosing group object to carry
 * it. After the fields the section gets "b-rd" appended and is marked as findings.
 */
import {
  Field,
  FieldBool,
  FieldDate,
  FieldDateTime,
  FieldLabel,
  FieldList,
  FieldN,
  FieldSearch,
  FieldSwitchX,
  GRAMS,
  OPEN_ON_HOTKEY,
  unitsOfTime,
} from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen } from "../rules.ts";

/**
 * A field added to one of the groups needs its own showIf, or it stays visible when the answer is
 * no. The length of a child's life is measured in hours, yet its hint asks for 99 for older
 * children, so 99 there is a marker and not a duration. The four cause-of-death searches open on
 * the hotkey, while the town searches keep the default opening. Body regions occur under both
 * putrefaction and injuries, so their names carry the question's name as a prefix:
 * "hnilobne_zmeny_krk" and "znamky_zranenia_krk" are separate answers.
 */
export const uUmrtie = () =>
  new Section("u-umrtie", "Udalosť úmrtia", "", [
    new FieldLabel("sprava", "Informácie potrebné pre Úmrtný list").heading(),
    new FieldBool("hlasenie_SU", "Hlásenie pre ŠÚ SR"),
    new FieldBool("nebezpecna_choroba", "Úmrtie na nebezpečnú chorobu"),
    new FieldDateTime("umrtie_datetime", "Dátum úmrtia (zadajte aj čas)").onNextLine(),
    new Field("umrtie_adresa", "Štát,okres a obec úmrtia (nájdenia mŕtvoly)"),
    new Field(
      "umrtie_miesto",
      "Miesto úmrtia",
      "(doma, v nemocnici, zariadenie pre dlhodobo chorých, na ulici, pri preprave, iné)",
    ),
    new FieldBool("spopolnenie", "Pohreb spopolnením sa povoľuje").onNextLine(),
    new FieldSearch("spopolnenie_kde", "V (mesto)", "", ["psc"], "@mesto "),
    new FieldDate("spopolnenie_date", "Dňa"),
    new FieldBool("prevoz", "Prevoz na pochovanie sa povoľuje").onNextLine(),
    new FieldSearch("prevoz_kde", "V (mesto)", "", ["psc"], "@mesto "),
    new FieldDate("prevoz_date", "Dňa"),
    new FieldBool("dieta_1rok", "Ide o dieťa mladšie ako jeden rok? ").onNextLine(),
    new FieldN("dieta_dlzka_zivota", "Pri umrti do 24h zadajte dĺžku života", 'U starších detí vpíšte "99"')
      .measuredIn(unitsOfTime({ hours: 1 }))
      .showIf(chosen("dieta_1rok", 1)),
    new FieldList("dieta_kde", "Kde nastalo umrtie", "", [
      { id: "1", label: "v ústave" },
      { id: "2", label: "doma" },
      { id: "3", label: "inde" },
    ]).showIf(chosen("dieta_1rok", 1)),
    new FieldN("dieta_hmotnost", "Pôrodna hmotnosť (v gramoch)")
      .measuredIn(GRAMS)
      .showIf(chosen("dieta_1rok", 1)),
    new FieldList("dieta_otec", "Bol otec dieťaťa manželom matky", "", [
      { id: "1", label: "áno" },
      { id: "2", label: "nie" },
    ]).showIf(chosen("dieta_1rok", 1)),
    new FieldLabel("priciny", "Úmrtný list - Príčina smrti podľa klinického nálezu").heading(),
    new FieldSearch(
      "pricina_I_a",
      "I. a) choroba(stav),ktorá(-ý) priamo privodila(-li)smrť",
      "",
      ["diagnoza"],
      "@diagnoza ",
    ).setAutoOpen(OPEN_ON_HOTKEY),
    new FieldSearch("pricina_I_b", "I. b) predchádzajúce príčiny", "", ["diagnoza"], "@diagnoza ")
      .onNextLine()
      .setAutoOpen(OPEN_ON_HOTKEY),
    new FieldSearch("pricina_I_c", "I. c) prvotná príčina", "", ["diagnoza"], "@diagnoza ")
      .onNextLine()
      .setAutoOpen(OPEN_ON_HOTKEY),
    new FieldSearch("pricina_II", "II. iné závažné chorobné stavy a zmeny", "", ["diagnoza"], "@diagnoza ")
      .onNextLine()
      .setAutoOpen(OPEN_ON_HOTKEY),
    new FieldList("pricina_III", "III. Išlo o ", "", [
      { id: "1", label: "pracovný úraz" },
      { id: "2", label: "náhodný úraz" },
      { id: "3", label: "vraždu" },
      { id: "4", label: "samovraždu" },
    ]).onNextLine(),
    new Field("pricina_III_popis", "Mechanizmus smrti"),
    new Field("pricina_III_kod", "Kód"),
    new FieldSearch("prehliadka_kde", "Miesto prehliadky", "", ["psc"], "@mesto ").onNextLine(),
    new FieldDateTime("prehliadka_datetime", "Deň,mesiac,rok a hodina prehliadky"),
    new Field("lekar_navrh", "Návrh prehliadajúceho lekára"),
    new FieldLabel("sprava", "Informácie potrebné pre správu o\u00a0prehliadke mŕtveho tela").heading(),
    new Field("anamneza_a_okolnosti", "Anamnéza a\u00a0okolnosti smrti"),
    new FieldList("policia", "Polícia", "", [
      { id: "1", label: "prítomná" },
      { id: "2", label: "neprítomna" },
    ]).onNextLine(),
    new Field("policia_utvar", "Útvar").showIf(chosen("policia", 1)),
    new Field("policia_meno", "Meno").showIf(chosen("policia", 1)),
    new Field("policia_kontakt", "Kontakt").showIf(chosen("policia", 1)),
    new Field(
      "miesto_nalezu",
      "Popis miesta nálezu mŕtvoly",
      "(byt – typ vykurovania, ulica, poloha tela, stopy krvi)",
    ).onNextLine(),
    new Field(
      "miesto_predmety",
      "Predmety nájdené pri mŕtvole",
      "(lieky, fľaše s\u00a0neznámym obsahom, zbrane, škrtidlo)",
    ),
    new FieldBool("odoslane_pitva", "Odoslané na pitvu"),
    new Field("odovzdane_predmety", "Odovzdané (komu)"),
    new Field("satstvo_popis", "Popis šatstva, obsah vreciek (poškodenie, odtlačky)").onNextLine(),
    new Field("cennosti", "Cennosti"),
    new Field("odovzdane_cennosti", "Odovzdané (komu)"),
    new FieldList("posmrtne_skvrny", "Posmrtné škvrny", "", [
      { id: "1", label: "prítomné" },
      { id: "2", label: "neprítomné" },
    ]).onNextLine(),
    new Field("posmrtne_skvrny_farba", "Farba").showIf(chosen("posmrtne_skvrny", 1)),
    new Field("posmrtne_skvrny_lokalizacia", "Lokalizácia").showIf(chosen("posmrtne_skvrny", 1)),
    new FieldList("posmrtne_skvrny_vzhlad", "Vzhľad", "", [
      { id: "1", label: "ostrovčekovité" },
      { id: "2", label: "začínajú splývať" },
      { id: "3", label: "difúzne splývajú" },
    ]).showIf(chosen("posmrtne_skvrny", 1)),
    new FieldList("posmrtne_skvrny_vytlacitelnost", "Vytlačiteľnosť", "", [
      { id: "1", label: "ľahko" },
      { id: "2", label: "ťažšie" },
      { id: "3", label: "veľmi ťažko" },
      { id: "4", label: "nevytlačiteľné" },
    ]).showIf(chosen("posmrtne_skvrny", 1)),
    new FieldList("posmrtna_stuhnutost", "Posmrtná stuhnutosť", "", [
      { id: "1", label: "prítomná" },
      { id: "2", label: "neprítomná" },
    ]).onNextLine(),
    new FieldList("posmrtna_stuhnutost_zuvacie", "Žuvacie svalstvo", "", [
      { id: "1", label: "slabo vyvinutá" },
      { id: "2", label: "plne vyvinutá" },
      { id: "3", label: "vymiznutá" },
    ]).showIf(chosen("posmrtna_stuhnutost", 1)),
    new FieldList("posmrtna_stuhnutost_horne", "Horné končatiny", "", [
      { id: "1", label: "slabo vyvinutá" },
      { id: "2", label: "plne vyvinutá" },
      { id: "3", label: "vymiznutá" },
    ]).showIf(chosen("posmrtna_stuhnutost", 1)),
    new FieldList("posmrtna_stuhnutost_dolne", "Dolné končatiny", "", [
      { id: "1", label: "slabo vyvinutá" },
      { id: "2", label: "plne vyvinutá" },
      { id: "3", label: "vymiznutá" },
    ]).showIf(chosen("posmrtna_stuhnutost", 1)),
    new FieldList("hnilobne_zmeny", "Hnilobné zmeny", "", [
      { id: "1", label: "prítomné" },
      { id: "2", label: "neprítomné" },
    ]).onNextLine(),
    new FieldSwitchX("hnilobne_zmeny_hlava", "hlava").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_krk", "krk").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_hrudnik", "hrudník").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_brucho", "brucho").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_chrbat", "chrbát").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_HK", "HK").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_DK", "DK").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_zelene_sfarbenie_koze", "zelené sfarbenie kože").showIf(
      chosen("hnilobne_zmeny", 1),
    ),
    new FieldSwitchX("hnilobne_zmeny_vyznacena_cievna_kresba", "vyznačená cievna kresba").showIf(
      chosen("hnilobne_zmeny", 1),
    ),
    new FieldSwitchX("hnilobne_zmeny_pluzgiere", "pľuzgiere").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_odlucovanie_pokozky", "odlučovanie pokožky").showIf(
      chosen("hnilobne_zmeny", 1),
    ),
    new FieldSwitchX(
      "hnilobne_zmeny_vytok_hnilobnej_tekutiny",
      "výtok hnilobnej tekutiny z\u00a0úst a\u00a0nosa",
    ).showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_uvonovanie_vlasov", "uvoľňovanie vlasov, ochlpenia, nechtov").showIf(
      chosen("hnilobne_zmeny", 1),
    ),
    new FieldSwitchX("hnilobne_zmeny_pritomnost_vajicok", "prítomnosť vajíčok, lariev hmyzu").showIf(
      chosen("hnilobne_zmeny", 1),
    ),
    new FieldSwitchX("hnilobne_zmeny_mumifikacia", "mumifikácia").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldSwitchX("hnilobne_zmeny_zmydlovatenie", "zmydlovatenie").showIf(chosen("hnilobne_zmeny", 1)),
    new FieldList("znamky_zranenia", "Známky zranenia", "", [
      { id: "1", label: "prítomné" },
      { id: "2", label: "neprítomné" },
    ]).onNextLine(),
    new FieldSwitchX("znamky_zranenia_hlava", "hlava").showIf(chosen("znamky_zranenia", 1)),
    new FieldSwitchX("znamky_zranenia_krk", "krk").showIf(chosen("znamky_zranenia", 1)),
    new FieldSwitchX("znamky_zranenia_hrudnik", "hrudník").showIf(chosen("znamky_zranenia", 1)),
    new FieldSwitchX("znamky_zranenia_brucho", "brucho").showIf(chosen("znamky_zranenia", 1)),
    new FieldSwitchX("znamky_zranenia_chrbat", "chrbát").showIf(chosen("znamky_zranenia", 1)),
    new FieldSwitchX("znamky_zranenia_HK", "HK").showIf(chosen("znamky_zranenia", 1)),
    new FieldSwitchX("znamky_zranenia_DK", "DK").showIf(chosen("znamky_zranenia", 1)),
    new Field("znamky_zranenia_popis", "Stručný popis").showIf(chosen("znamky_zranenia", 1)),
    new Field("pricina_smrti", "Príčina smrti").onNextLine(),
  ])
    .appendSection("b-rd")
    .findings();
