/*
 * Puts together the sections of a visit record from the modules that define one kind or a few
 * each, and makes the result the default catalogue for reading and rendering records. The list is
 * not built on import but at the first request, and later callers get the same array with the same
 * section objects. Shortcuts are applied on the way out, at each call. A new kind is added by
 * placing it in the list, where its position is also its place in the editor's offer; its code
 * must differ from the others, as records group their entries by it.
 */
import { setDefaultCatalogue } from "../data/index.ts";
import { type Section, SectionText } from "../sections/index.ts";
import { cachedList } from "./cached-list.ts";
import { ab } from "./sections/ab.ts";
import { abi } from "./sections/abi.ts";
import { anamnezy } from "./sections/anamnezy.ts";
import { SectionAudiogram } from "./sections/audiogram.ts";
import { bIne } from "./sections/b-ine.ts";
import { bLv } from "./sections/b-lv.ts";
import { bPd } from "./sections/b-pd.ts";
import { bRd } from "./sections/b-rd.ts";
import { clinicalTexts } from "./sections/clinical-text.ts";
import { echog } from "./sections/echog.ts";
import { ekg } from "./sections/ekg.ts";
import { hScore } from "./sections/h-score.ts";
import { holter } from "./sections/holter.ts";
import { SectionCtRequest, SectionMrRequest } from "./sections/imaging-requests.ts";
import { k } from "./sections/k.ts";
import { ko } from "./sections/ko.ts";
import { SectionKapitovany } from "./sections/kp.ts";
import { link } from "./sections/link.ts";
import { SectionLabratoryResult } from "./sections/lv.ts";
import { SectionObjednanie } from "./sections/obj.ts";
import { SectionOckovanie } from "./sections/oc.ts";
import { od } from "./sections/od.ts";
import { SectionOckovaciaLatka } from "./sections/ol.ts";
import { SectionPoznamka } from "./sections/p.ts";
import { SectionAplikovanyLiek } from "./sections/pl.ts";
import { plv } from "./sections/plv.ts";
import { SectionPraceNeschopnost } from "./sections/pn.ts";
import { pot } from "./sections/pot.ts";
import { SectionPredpisanaPomocka } from "./sections/pp.ts";
import { pv } from "./sections/pv.ts";
import { SectionRecept, SectionReceptVlastnaUhrada } from "./sections/r.ts";
import { SectionReceptMagistraliter } from "./sections/r-ml.ts";
import { tDrzanieZbrane } from "./sections/t-drzanie-zbrane.ts";
import { tHypertenzia } from "./sections/t-hypertenzia.ts";
import { tInformovanySuhlas } from "./sections/t-informovany-suhlas.ts";
import { tKupelnaStarostlivost } from "./sections/t-kupelna-starostlivost.ts";
import { tNadpis } from "./sections/t-nadpis.ts";
import { tPoranenieZvieratom } from "./sections/t-poranenie-zvieratom.ts";
import { tPoskytnutieVykonu } from "./sections/t-poskytnutie-vykonu.ts";
import { tPosudzovaciNalez } from "./sections/t-posudzovaci-nalez.ts";
import { SectionPreukazTrvaniaDpn } from "./sections/t-preukaz-trvania-dpn.ts";
import { tPrikazNaPrepravu } from "./sections/t-prikaz-na-prepravu.ts";
import { tSpPrehliadky } from "./sections/t-sp-prehliadky.ts";
import { tSposobilostVodica } from "./sections/t-sposobilost-vodica.ts";
import { tStratifikaciaCmp } from "./sections/t-stratifikacia-cmp.ts";
import { tVykonCinnosti } from "./sections/t-vykon-cinnosti.ts";
import { tZdravotnyPreukaz } from "./sections/t-zdravotny-preukaz.ts";
import { td } from "./sections/td.ts";
import { uUmrtie } from "./sections/u-umrtie.ts";
import { usgKarotid } from "./sections/usg-karotid.ts";
import { vd } from "./sections/vd.ts";
import { vl } from "./sections/vl.ts";
import { SectionVV } from "./sections/vv.ts";
import { SectionKapitovanyCanceled } from "./sections/xkp.ts";
import { SectionPraceNeschopnostEnd } from "./sections/xpn.ts";
import { SectionReceptX } from "./sections/xr.ts";
import { xtd } from "./sections/xtd.ts";
import { zBakteriologickeVysetrenie } from "./sections/z-bakteriologicke-vysetrenie.ts";
import { zBioptickyMaterial } from "./sections/z-biopticky-material.ts";
import { zHistologickyMaterial } from "./sections/z-histologicky-material.ts";
import { zLab } from "./sections/z-lab.ts";
import { zNavrh } from "./sections/z-navrh.ts";
import { zRtg } from "./sections/z-rtg.ts";
import { zUltrazvukoveVysetrenie } from "./sections/z-ultrazvukove-vysetrenie.ts";
import { SectionZakazanaPomocka, SectionZakazanyLiek } from "./sections/zakazane.ts";
import { zfp } from "./sections/zfp.ts";
import { zl } from "./sections/zl.ts";
import { _applyShortcutMap, type ShortcutMap } from "./shortcuts.ts";

/** Every kind of section that a visit record may hold, in the order in which the editor offers them. */
const sectionList = cachedList(() => [
  new SectionText(),
  ...clinicalTexts(),
  k(),
  zfp(),
  ab(),
  hScore(),
  vd(),
  td(),
  xtd(),
  new SectionVV(),
  plv(),
  new SectionReceptX(),
  new SectionZakazanyLiek(),
  new SectionZakazanaPomocka(),
  new SectionRecept(),
  new SectionReceptVlastnaUhrada(),
  new SectionReceptMagistraliter(),
  new SectionPredpisanaPomocka(),
  new SectionObjednanie(),
  new SectionPoznamka(),
  new SectionKapitovany(),
  new SectionKapitovanyCanceled(),
  new SectionPraceNeschopnost(),
  new SectionPraceNeschopnostEnd(),
  new SectionAplikovanyLiek(),
  new SectionOckovaciaLatka(),
  new SectionOckovanie(),
  new SectionLabratoryResult(),
  new SectionAudiogram().collapsible(),
  bIne(),
  bLv(),
  zLab(),
  zl(),
  od(),
  ...anamnezy(),
  pv(),
  echog(),
  ko(),
  bPd(),
  bRd(),
  uUmrtie(),
  zBioptickyMaterial(),
  new SectionCtRequest(),
  new SectionMrRequest(),
  zBakteriologickeVysetrenie(),
  zHistologickyMaterial(),
  zUltrazvukoveVysetrenie(),
  vl(),
  zRtg(),
  abi(),
  holter(),
  ekg(),
  usgKarotid(),
  tInformovanySuhlas(),
  pot(),
  tSposobilostVodica(),
  tPrikazNaPrepravu(),
  tDrzanieZbrane(),
  tKupelnaStarostlivost(),
  tSpPrehliadky(),
  tZdravotnyPreukaz(),
  tNadpis(),
  tPoranenieZvieratom(),
  tPosudzovaciNalez(),
  tStratifikaciaCmp(),
  tHypertenzia(),
  new SectionPreukazTrvaniaDpn(),
  tPoskytnutieVykonu(),
  zNavrh(),
  tVykonCinnosti(),
  link(),
]);

/**
 * By default the caller gets the shared list, which is enough for reading or rendering. A caller
 * that binds the sections to an editor or changes them, for instance with showIf, has to pass true
 * for ignoreCache and receives newly built ones. The first argument may be left out or null, and
 * the sections then keep the shortcuts they have.
 */
export function getOlvaSections(shortcutMap?: ShortcutMap | null, ignoreCache = false): Section[] {
  // The map is applied after the list is chosen, so without ignoreCache the shortcuts are set on
  // the shared sections and are still there for whoever asks next. A shortcut that another section
  // holds at that moment is refused, and its section keeps the former one.
  return _applyShortcutMap(sectionList(ignoreCache), shortcutMap);
}

// Runs on import, so a module that renders records without naming a list needs this one loaded
// first. The function is handed over and not its result, which leaves the building of the list to
// the first call. Accounting documents are not part of this default: their "riadok" entries are
// rendered only when their own list is passed along.
setDefaultCatalogue(getOlvaSections);
