/** The print list: whatever can be printed or run from the search line, in the order in which it is offered. */
import type { SearchEngineQuery, SearchResult } from "../reducers/search.ts";
import { ambulantnaKniha } from "./ambulantna-kniha.ts";
import { calendarDayTodo } from "./calendar-day-todo.ts";
import type { PrintDefinition } from "./definition.ts";
import { dokladFa } from "./doklad-fa.ts";
import { doveraEvidujNavrh, doveraNavrhy, doveraPobocka, doveraPomaha } from "./dovera.ts";
import { hladajVysetrenia, opisVysetrenia, xmlVysetrenia } from "./evysetrenie.ts";
import { forms } from "./forms.ts";
import { gridView } from "./grid-view.ts";
import { laboratories } from "./laboratories.ts";
import { liekovaKarta, predpisaneLieky } from "./lieky.ts";
import { maintenance } from "./maintenance.ts";
import { nalez, opis } from "./nalez-opis.ts";
import { prehladStarostlivosti } from "./prehlad-starostlivosti.ts";
import { prehladyAmbulancie } from "./prehlady-ambulancie.ts";
import { rekap } from "./rekap.ts";
import { searchPrints } from "./run/search.ts";
import { exportPrintProfiles } from "./run/settings.ts";
import { sequenceUpdate } from "./sequence-update.ts";
import { testHr } from "./test-hr.ts";
import { uzavierka } from "./uzavierka.ts";
import { zaznamVysetrenia } from "./zaznam-vysetrenia.ts";
import { zoznamPacientov } from "./zoznam-pacientov.ts";

export { executeWithSetup, preparePrint } from "./run/settings.ts";

/**
 * The forms come in three groups so that other prints can stand between them. The spreads take
 * over the definitions themselves, not copies, so the title getters in laboratories stay getters
 * and are evaluated at each reading. A definition that is imported but not listed here is neither
 * searched nor exported.
 */
export const listOfPrints: readonly PrintDefinition[] = [
  ...forms.prescriptionsAndRequests,
  nalez,
  zaznamVysetrenia,
  ...forms.consentsAndCertificates,
  opis,
  ...forms.ordersAndReports,
  prehladStarostlivosti,
  ambulantnaKniha,
  prehladyAmbulancie,
  zoznamPacientov,
  uzavierka,
  maintenance,
  sequenceUpdate,
  calendarDayTodo,
  gridView,
  testHr,
  rekap,
  doveraPobocka,
  doveraPomaha,
  doveraEvidujNavrh,
  doveraNavrhy,
  liekovaKarta,
  predpisaneLieky,
  ...laboratories,
  hladajVysetrenia,
  opisVysetrenia,
  xmlVysetrenia,
  dokladFa,
];

/**
 * Binds the search and the export to the one list above, so both work on the same definitions and
 * a caller never passes the list.
 */
export default {
  // Hands over the whole list with each query; the matching is left to searchPrints.
  search: (query: SearchEngineQuery): SearchResult => searchPrints(listOfPrints, query),
  // Inside the arrow the name means the imported function, not this property, so the call does not
  // run into itself.
  exportPrintProfiles: () => exportPrintProfiles(listOfPrints),
};
