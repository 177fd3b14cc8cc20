/** The monthly closing: looked through, mended, closed. */
import {
  DAYS,
  FieldDate,
  FieldList,
  FieldN,
  FieldSwitchLogical,
  MonthList,
} from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { addMonths, formatDay } from "../../../shared/date-math.ts";
import { dateToMonthId } from "../../../shared/month.ts";
import type { ClaimsViewData } from "../../../shared/types/claims-view.ts";
import { Store } from "../features/store-adaptor.ts";
import { UiError } from "../libs/ui-error.ts";
import { selListLekari } from "../reducers/current-user.ts";
import { isClosed } from "../reducers/month.ts";
import { fetchMonths } from "../sagas/apis/hx-month.ts";
import { collectPrintDataForDavka } from "./collect-davka.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { askAnew, optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import { savedSettings } from "./saved-settings.ts";

const MONTHS_BACK = 5;

/**
 * Whoever has looked at a closed month had to choose not to calculate it. Remembered, that would show him the next month
 * as it was before he mended it.
 */
const form = (title: string): ConfiguratorForm => askAnew(monthForm(title), "reset");

const monthForm = (title: string): ConfiguratorForm =>
  optionsForm(title, [
    new Section("epoch", "Obdobie", "", [
      new MonthList("month", "Mesiac", "vyberte mesiac", [], {
        startDate: addMonths(new Date(), -MONTHS_BACK),
        sortAsc: false,
      }),
    ]),
    new Section("opts", "Nastavenia", "", [
      new FieldDate("datumOdoslania", "Dátum odoslania").onNextLine(),
      new FieldSwitchLogical("reset", "Prepočítať?").setDefault(1).onNextLine(),
      new FieldN("dniSplatnosti", "Počet dní splatnosti").measuredIn(DAYS).onNextLine(),
      new FieldList("lekarId", "Zjednotiť pod lekára", "", [
        ...selListLekari(Store.instance.getState()),
      ]).onNextLine(),
    ]),
  ]);

/** When the server doesn't tell, it refuses by itself to calculate a closed month. */
async function isMonthClosed(month: string): Promise<boolean> {
  const months = await fetchMonths().catch(() => []);
  return months.some((one) => one.id === month && isClosed(one));
}

async function monthForViewer(item: PrintSearchItem): Promise<ClaimsViewData | false> {
  const settings = await savedSettings(item);
  const month = settings.chosen("month", null, "epoch");
  if (!month)
    throw new UiError("Neznáme obdobie pre report. Tento údaj je povinný. Použite prosím nastavenia.");
  const sent = settings.date("datumOdoslania", "opts");
  if (!sent) throw new UiError("Nie je zadaný dátum odoslania. Pre uzavretie dávky je to povinný údaj.");
  if (dateToMonthId(sent) <= String(month))
    throw new UiError("Dátum odoslania nemôže byť starší ako obdobie uzávierky.");
  const dniSplatnosti = settings.shown("dniSplatnosti", "", "opts").trim();
  if (!dniSplatnosti)
    throw new UiError("Nie je zadaný počet dní splatnosti. Pre uzavretie dávky je to povinný údaj.");
  if (!/^\d+$/.test(dniSplatnosti) || !Number(dniSplatnosti))
    throw new UiError(`"${dniSplatnosti}" nie je počet dní splatnosti. Zadajte celé číslo, napríklad 14.`);
  const lekarId = settings.chosen("lekarId", null, "opts");
  // It can't be calculated any more, and whoever comes back to it wants its files.
  const reset = settings.chosen("reset", 1, "opts") === 1 && !(await isMonthClosed(String(month)));
  return collectPrintDataForDavka("auto", String(month), false, reset, {
    datumOdoslania: formatDay(sent),
    lekarId: lekarId ? String(lekarId) : null,
    dniSplatnosti,
  });
}

export const uzavierka: PrintDefinition = {
  title: "Uzatvorenie mesiaca",
  isDisabled: () => false,
  // Which month, and sent when: that is never the same as last time.
  forceSetup: "always",
  setup: { editorDef: form, storageKey: true },
  role: "viewer",
  payloadSlim: { src: "davka", maximize: true, mergeDataOnExecFn: monthForViewer },
};
