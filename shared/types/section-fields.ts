/** Made by `scripts/section-fields.ts` from the section catalogue: the fields of each section, by its code. */
export interface SectionFields {
  /**
   * FieldOf looks a section code up in this map: "t" gives the literal "t", so a misspelled field
   * name doesn't compile. These are types alone, gone at run time, so they can't check a record
   * read from storage.
   */
  t: "t";
  s: "s";
  o: "o";
  th: "th";
  /**
   * The field is "text" while t, s, o and th repeat their code, so a field name can't be derived
   * from the code of its section.
   */
  to: "text";
  cp: "cp";
  z: "z";
  odp: "odp";
  k: "by" | "after";
  /**
   * Each value arrives as StoredField.value, which is text, and has to be converted before
   * arithmetic. Nothing here ties bmi to weight and height: it is stored on its own.
   */
  zfp: "sys" | "diast" | "pulse" | "sf" | "df" | "weight" | "height" | "bmi" | "oh" | "op" | "o2" | "temp";
  /**
   * Four groups of five, with the endings dlzka, exdate and poznamka in each. The rest is
   * irregular: the first group has cigariet where the others end in davka, and alkohol shortens
   * its prefix to alk. "alkohol" + "davka" would therefore name no field; it is alkdavka.
   */
  ab:
    | "fajciar"
    | "cigariet"
    | "fajciardlzka"
    | "fajciarexdate"
    | "fajciarpoznamka"
    | "alkohol"
    | "alkdavka"
    | "alkdlzka"
    | "alkexdate"
    | "alkpoznamka"
    | "kava"
    | "kavadavka"
    | "kavadlzka"
    | "kavaexdate"
    | "kavapoznamka"
    | "drogy"
    | "drogydavka"
    | "drogydlzka"
    | "drogyexdate"
    | "drogypoznamka";
  "h-score": "score" | "x" | "risk" | "poznamka";
  /**
   * The field id is found at entry.value.id and is a StoredField; entry.id identifies the section
   * entry itself. The same holds for the field id of the sections below.
   */
  vd: "id" | "text";
  td: "id" | "text" | "from" | "to" | "dispenzarizacia" | "lekar" | "ok" | "frekvencia" | "dlzka";
  /**
   * Shares only id, text and from with td. FieldOf distributes over a union of codes, so for "td"
   * | "xtd" it gives the names of both, and "to" is then accepted though xtd has no such field.
   */
  xtd: "id" | "text" | "from" | "vyradenie";
  vv: "id" | "count";
  plv: "id";
  xr: "barcode";
  "r-zl": "id";
  "pp-zp": "id";
  /**
   * r-p has the same nineteen names, so a field name of one fits the other. r-ml differs: it has
   * title but no id and no qty. Common to all three are schedule, reasonPayoff, instruction,
   * barcode, note_zp and status.
   */
  r:
    | "id"
    | "schedule"
    | "qty"
    | "payoff"
    | "atc"
    | "instruction"
    | "recommendedBy"
    | "recommendedDate"
    | "untilDate"
    | "noReplacement"
    | "repeatCount"
    | "repeatAfter"
    | "repeatLast"
    | "reasonPayoff"
    | "force"
    | "forceReason"
    | "barcode"
    | "note_zp"
    | "status";
  "r-p":
    | "id"
    | "schedule"
    | "qty"
    | "payoff"
    | "atc"
    | "instruction"
    | "recommendedBy"
    | "recommendedDate"
    | "untilDate"
    | "noReplacement"
    | "repeatCount"
    | "repeatAfter"
    | "repeatLast"
    | "reasonPayoff"
    | "force"
    | "forceReason"
    | "barcode"
    | "note_zp"
    | "status";
  "r-ml":
    | "title"
    | "schedule"
    | "reasonPayoff"
    | "instruction"
    | "priprava"
    | "aplikacia"
    | "barcode"
    | "note_zp"
    | "status";
  pp:
    | "id"
    | "qty"
    | "need"
    | "reason"
    | "recommendedBy"
    | "recommendedDate"
    | "untilDate"
    | "noReplacement"
    | "reasonPayoff"
    | "barcode"
    | "note_zp"
    | "status";
  obj: "type" | "cal" | "time" | "duration" | "text" | "display" | "style";
  /**
   * Unlike SectionProps.priority, which is a number, this priority is text: "10" sorts before "9"
   * unless converted. done is text too, so "0" or "false" counts as true in a condition.
   */
  p: "text" | "at" | "priority" | "done";
  kp: "date" | "comment" | "prev_lekar";
  xkp: "date" | "dovod" | "comment";
  /**
   * "for" is a reserved word: value.for works, but destructuring has to give it another name.
   * Letter case counts as well, as in adresa_pocas_PN.
   */
  pn:
    | "id"
    | "date"
    | "date_vystavene"
    | "for"
    | "adresa_pocas_PN"
    | "vychadzky_datum"
    | "vychadzky_od"
    | "vychadzky_do"
    | "vyziadane_datum"
    | "comment";
  xpn: "id" | "date";
  pl: "id" | "qty" | "payoff" | "typ";
  ol: "id" | "sn" | "qty" | "text";
  /**
   * datum and poznamka here, but date and comment in lv. The names are keys of stored records, so
   * aligning the spelling would leave existing values under the old key.
   */
  oc: "id" | "datum" | "poznamka";
  /**
   * The text of the field "value" is entry.value.value.value: the map of fields, the field, then
   * its HTML.
   */
  lv: "id" | "value" | "rank" | "date" | "comment";
  /**
   * For l and r alike: the numbers 1 to 4 alone, then 1 to 10 with v1 or v2, 24 names for each
   * letter. So l4 is a field and l5 is not, while l5v1 is. A search by prefix finds too much: "l1"
   * also begins l1v1 and l10v1.
   */
  audiogram:
    | "l1"
    | "l2"
    | "l3"
    | "l4"
    | "l1v1"
    | "l1v2"
    | "l2v1"
    | "l2v2"
    | "l3v1"
    | "l3v2"
    | "l4v1"
    | "l4v2"
    | "l5v1"
    | "l5v2"
    | "l6v1"
    | "l6v2"
    | "l7v1"
    | "l7v2"
    | "l8v1"
    | "l8v2"
    | "l9v1"
    | "l9v2"
    | "l10v1"
    | "l10v2"
    | "r1"
    | "r2"
    | "r3"
    | "r4"
    | "r1v1"
    | "r1v2"
    | "r2v1"
    | "r2v2"
    | "r3v1"
    | "r3v2"
    | "r4v1"
    | "r4v2"
    | "r5v1"
    | "r5v2"
    | "r6v1"
    | "r6v2"
    | "r7v1"
    | "r7v2"
    | "r8v1"
    | "r8v2"
    | "r9v1"
    | "r9v2"
    | "r10v1"
    | "r10v2";
  "b-ine": "title";
  "b-lv": "date" | "lab" | "ref" | "file";
  "z-lab": "code" | "comment" | "recommendedBy";
  zl: "id";
  od: "reason" | "datum" | "id";
  /**
   * The eight sections from here to da have a field text, so code may treat them alike; only ra
   * adds another, kvo.
   */
  pa: "text";
  ra: "text" | "kvo";
  oa: "text";
  la: "text";
  aa: "text";
  sa: "text";
  ga: "text";
  da: "text";
  pv: "typ" | "date" | "me" | "popis";
  echog: "LVED" | "LP" | "IVS" | "EF" | "DDF" | "zaver";
  ko: "typ" | "meno" | "tel" | "email" | "extended" | "adresa" | "poznamka";
  "b-pd": "ucel" | "cislo_dokladu" | "datum";
  "b-rd":
    | "rodne_priezvisko"
    | "stav"
    | "rc_partnera"
    | "vzdelanie"
    | "zamestnanie"
    | "miesto_narodenia"
    | "narodnost"
    | "obcianstvo"
    | "okres"
    | "mesto_rozsirene";
  "u-umrtie":
    | "sprava"
    | "hlasenie_SU"
    | "nebezpecna_choroba"
    | "umrtie_datetime"
    | "umrtie_adresa"
    | "umrtie_miesto"
    | "spopolnenie"
    | "spopolnenie_kde"
    | "spopolnenie_date"
    | "prevoz"
    | "prevoz_kde"
    | "prevoz_date"
    | "dieta_1rok"
    | "dieta_dlzka_zivota"
    | "dieta_kde"
    | "dieta_hmotnost"
    | "dieta_otec"
    | "priciny"
    | "pricina_I_a"
    | "pricina_I_b"
    | "pricina_I_c"
    | "pricina_II"
    | "pricina_III"
    | "pricina_III_popis"
    | "pricina_III_kod"
    | "prehliadka_kde"
    | "prehliadka_datetime"
    | "lekar_navrh"
    | "anamneza_a_okolnosti"
    | "policia"
    | "policia_utvar"
    | "policia_meno"
    | "policia_kontakt"
    | "miesto_nalezu"
    | "miesto_predmety"
    | "odoslane_pitva"
    | "odovzdane_predmety"
    | "satstvo_popis"
    | "cennosti"
    | "odovzdane_cennosti"
    | "posmrtne_skvrny"
    | "posmrtne_skvrny_farba"
    | "posmrtne_skvrny_lokalizacia"
    | "posmrtne_skvrny_vzhlad"
    | "posmrtne_skvrny_vytlacitelnost"
    | "posmrtna_stuhnutost"
    | "posmrtna_stuhnutost_zuvacie"
    | "posmrtna_stuhnutost_horne"
    | "posmrtna_stuhnutost_dolne"
    | "hnilobne_zmeny"
    | "hnilobne_zmeny_hlava"
    | "hnilobne_zmeny_krk"
    | "hnilobne_zmeny_hrudnik"
    | "hnilobne_zmeny_brucho"
    | "hnilobne_zmeny_chrbat"
    | "hnilobne_zmeny_HK"
    | "hnilobne_zmeny_DK"
    | "hnilobne_zmeny_zelene_sfarbenie_koze"
    | "hnilobne_zmeny_vyznacena_cievna_kresba"
    | "hnilobne_zmeny_pluzgiere"
    | "hnilobne_zmeny_odlucovanie_pokozky"
    | "hnilobne_zmeny_vytok_hnilobnej_tekutiny"
    | "hnilobne_zmeny_uvonovanie_vlasov"
    | "hnilobne_zmeny_pritomnost_vajicok"
    | "hnilobne_zmeny_mumifikacia"
    | "hnilobne_zmeny_zmydlovatenie"
    | "znamky_zranenia"
    | "znamky_zranenia_hlava"
    | "znamky_zranenia_krk"
    | "znamky_zranenia_hrudnik"
    | "znamky_zranenia_brucho"
    | "znamky_zranenia_chrbat"
    | "znamky_zranenia_HK"
    | "znamky_zranenia_DK"
    | "znamky_zranenia_popis"
    | "pricina_smrti";
  "z-biopticky-material": "predtym" | "fixacia" | "predmet" | "ine";
  "z-ct-vysetrenie":
    | "termin"
    | "dg"
    | "oblast"
    | "epikriza"
    | "otazka"
    | "predchadzajuce_vysetrene"
    | "labak"
    | "labak_urea"
    | "labak_kreatin"
    | "alergia"
    | "rizika";
  "z-mr-vysetrenie":
    | "termin"
    | "dg"
    | "oblast"
    | "epikriza"
    | "otazka"
    | "predchadzajuce_vysetrene"
    | "predchadzajuce_vysledky"
    | "narkoza"
    | "alergia"
    | "kardiostimulator"
    | "implantaty"
    | "rizika";
  "z-bakteriologicke-vysetrenie": "material" | "atb" | "comment";
  "z-histologicky-material":
    | "odoslane"
    | "predmet"
    | "fixacia"
    | "trvanie"
    | "pred_ozarovanie"
    | "pred_vysetrenie"
    | "dg"
    | "dg_text";
  "z-ultrazvukove-vysetrenie": "dg" | "anamneza" | "vysledky" | "pred" | "predmet" | "ocakavanie";
  /**
   * A code with a hyphen, such as the next one, is a quoted key: a record is read with
   * data["z-rtg"], as data.z-rtg would be a subtraction.
   */
  vl: "text" | "odbor" | "druh" | "presne" | "extended" | "patientInfo" | "urgency" | "platnost";
  "z-rtg": "dg_text" | "predmet" | "ocakavanie" | "epikriza";
  abi: "vravo" | "vlavo" | "cfPWV";
  /**
   * Four groups of three: a name, then its first letter with _sys and _dia, so denny goes with
   * d_sys and d_dia. The endings differ from zfp, which has sys and diast.
   */
  holter:
    | "celkovy"
    | "c_sys"
    | "c_dia"
    | "denny"
    | "d_sys"
    | "d_dia"
    | "nocny"
    | "n_sys"
    | "n_dia"
    | "rozdiel"
    | "r_sys"
    | "r_dia";
  /**
   * "t" is a field here and a section code above: a field name identifies nothing without the code
   * of its section.
   */
  ekg:
    | "rytmus"
    | "fr"
    | "ax"
    | "pq"
    | "qrs"
    | "qt"
    | "qtcb"
    | "rs"
    | "st"
    | "t"
    | "hlk"
    | "poznamka"
    | "zaver";
  "usg-karotid": "imt" | "plak" | "poznamka" | "zaver";
  "t-informovany-suhlas": "incVD" | "incPV" | "incR" | "dovod" | "postup" | "doplnok";
  /**
   * Like "for" in pn, "do" can be read as value.do but not destructured under its own name.
   */
  pot: "od" | "do" | "datum" | "poznamka";
  "t-sposobilost-vodica":
    | "posudzovany"
    | "sposobily"
    | "nesposobily"
    | "obmedzene_sposobily"
    | "datum"
    | "platny"
    | "EC"
    | "info"
    | "ziadana_skupina"
    | "drzitel_opravnenia_skupiny"
    | "vodic_skupiny"
    | "vyhlasenie"
    | "zdravotny_stav"
    | "choroby"
    | "lieky"
    | "alkohol_pouzivanie"
    | "akohol_pravidelne"
    | "navykove_latky_pouzivanie"
    | "navykove_latky_pravidelne"
    | "navykove_latky";
  "t-prikaz-na-prepravu":
    | "obmedzenia"
    | "so_sprievodcom"
    | "odovodnenie"
    | "doprava_z"
    | "doprava_do"
    | "pristavenie"
    | "vozidlo"
    | "typ"
    | "dovod"
    | "datum"
    | "kod";
  "t-drzanie-zbrane": "EC" | "pobyt" | "sposobily" | "ochorenia" | "lieky" | "datum";
  "t-kupelna-starostlivost":
    | "skupina_1"
    | "skupina_2"
    | "hlavna_diagnoza"
    | "vedla_diagnozy"
    | "starostlivost"
    | "naliehavost_label"
    | "naliehavost_1"
    | "naliehavost_2"
    | "sprievodca"
    | "sprava"
    | "stav_label"
    | "chodiacy"
    | "mobilny"
    | "na_voziku"
    | "anamneza"
    | "dopln_vysetrenie"
    | "datum"
    | "FW_1"
    | "FW_2"
    | "moc"
    | "KO"
    | "ine"
    | "EKG"
    | "nalez"
    | "zdovodnenie";
  "t-sp-prehliadky":
    | "typ"
    | "datum"
    | "vztah"
    | "druh_cinnosti"
    | "praceneschopny_od"
    | "praceneschopny_do"
    | "praceneschopny_pre"
    | "podpora_do"
    | "nalez"
    | "anamneza"
    | "vysledky_nalezov"
    | "vysledky_vesetreni"
    | "diagnoza"
    | "ostatne_diagnozy"
    | "pocet_priloh";
  "t-zdravotny-preukaz":
    | "vysetrenie"
    | "rtg"
    | "op"
    | "druh_prace"
    | "doba_urcita"
    | "platny_od"
    | "platny_do";
  "t-nadpis": "nadpis" | "podnadpis";
  "t-poranenie-zvieratom":
    | "datetime_poranenia"
    | "sposob"
    | "pohryzenie"
    | "poskriabanie"
    | "poslintanie"
    | "infekcny_material"
    | "lokalizacia"
    | "vlasata"
    | "tvar"
    | "krk"
    | "trup"
    | "brucho"
    | "predlaktie"
    | "rameno"
    | "predkolenie"
    | "stehno"
    | "druh"
    | "druh_farba"
    | "druh_rasa"
    | "druh_velkost"
    | "druh_identifikacne_znaky"
    | "zviera_status"
    | "uhynulo"
    | "utratene"
    | "zije"
    | "nezistene"
    | "majitel_meno"
    | "majitel_adresa"
    | "rvps"
    | "ruvz";
  "t-posudzovaci-nalez":
    | "anamneza_osobna"
    | "anamneza_subjektivna"
    | "habitus"
    | "orientacia"
    | "poloha"
    | "postoj"
    | "chodza"
    | "poruchy"
    | "nalez_a"
    | "nalez_b"
    | "zaver";
  "t-stratifikacia-cmp":
    | "vek"
    | "pohlavie"
    | "hypertenzia"
    | "diabet"
    | "prekonana_cmp"
    | "srdcove_zlyhavanie"
    | "ateroskleroza"
    | "pocet";
  "t-hypertenzia":
    | "ra"
    | "oa"
    | "ea"
    | "ekg"
    | "rizikove_faktory"
    | "komplikacie"
    | "vyhodnotenie_lab"
    | "zaver"
    | "doterajsia_liecba"
    | "odporucenie"
    | "stravovanie"
    | "pohyb"
    | "behaviouralne"
    | "ine";
  "t-preukaz-trvania-dpn":
    | "id"
    | "praceneschopny_do"
    | "zmena_diagnozy"
    | "choroba"
    | "karantenne_opatrenie"
    | "uraz"
    | "choroba_povolanie"
    | "uraz_pracovny"
    | "uraz_ina_osoba"
    | "zmena_od";
  "t-poskytnutie-vykonu": "vykon";
  "z-navrh": "typ" | "id" | "c";
  "t-vykon-cinnosti":
    | "EC"
    | "zamestnavatel"
    | "obchodne_meno"
    | "sidlo"
    | "meno_priezvisko"
    | "miesto_podnikania"
    | "profesia"
    | "faktory_prace"
    | "kategoria"
    | "zaver"
    | "sposobily_docasne_obmedzenie_info"
    | "sposobily_trvale_obmedzenie_info"
    | "nesposobily_docasne_info";
  link: "label" | "ref";
  doklad: "typ" | "cs" | "vs" | "ks" | "ss" | "ref" | "dodanie" | "dni" | "splatnost";
  subjekt: "nazov" | "ico" | "dic" | "icdph" | "ulica" | "psc" | "mesto";
  /**
   * The values are text, so "2" + "3" gives "23" until they are converted. spolu is a stored field
   * of its own: changing another field of the entry doesn't update it by itself.
   */
  riadok: "text" | "ks" | "mj" | "cenaj" | "dph" | "spolu";
  premenna: "name" | "type" | "value" | "valueLong";
  /**
   * A code outside this map isn't reported: for "vlozti" FieldOf falls back to string and accepts
   * any field name. The same happens when the code is typed as plain string, so pass literal codes
   * to keep the check.
   */
  vlozit: "title" | "source" | "vars";
}
