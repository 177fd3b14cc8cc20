/** The blood-pressure meter: its last measurement goes into the record for which the doctor has asked. */
import { basename } from "node:path";
import { localIso } from "../../shared/time-helper.ts";
import type { OpenRecord } from "../../shared/types/desktop.ts";
import { dialogs } from "../shell/dialogs.ts";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";
import type { DesktopWindow } from "../shell/window.ts";
import { toText } from "../shell/wire.ts";
import { lastMeasurement, type Measurement } from "./omron.ts";
import { findReader, runReader, usualPlaces } from "./reader.ts";

const title = "Meranie tlaku";
const minute = 60_000;
/**
 * Patience is in milliseconds, here 30 seconds. The first place is also the one named to the
 * doctor when the program is found nowhere.
 */
const usual = { places: usualPlaces as readonly string[], patience: minute / 2 };

/** "17.04.2018 21:04". */
const written = (time: Date): string =>
  localIso(time).replace(/^(\d+)-(\d+)-(\d+)T(\d+:\d+).*$/, "$3.$2.$1 $4");

/** False when the record is no longer open, or the page has gone. */
async function insert(
  window: DesktopWindow,
  { sys, diast, pulse }: Measurement,
  record: OpenRecord,
): Promise<boolean> {
  const values = toText({ sys, diast, pulse });
  try {
    return await window.run(`qzAddSectionToDekurz("zfp", ${values}, ${toText(record)})`);
  } catch (error) {
    // A failing window counts as a closed record, so measure() still shows the values to the
    // doctor and they aren't lost.
    log.error("blood pressure: %s", error);
    return false;
  }
}

async function measure(
  { places, patience }: typeof usual,
  record: OpenRecord,
  window: DesktopWindow,
): Promise<void> {
  // A refusal ends here without a message, before the program is looked for or started.
  if (!(await dialogs.ask("Odmerajte tlak pacienta.", title, "Pokračovať ?", "Zrušiť"))) return;
  const program = findReader(places);
  if (!program) return dialogs.message(`Neboln nájdený externý program: ${places[0]}`, title);
  let found: Measurement | undefined;
  try {
    found = lastMeasurement(await runReader(program, patience));
  } catch (error) {
    log.error("%s: %s", basename(program), error);
    return dialogs.message("Načítanie dát z tlakomeru OMRON bolo neúspešné.", title);
  }
  // The program ran well but printed no measurement; nothing is inserted and nothing is said.
  if (!found) return;
  const time = written(found.time);
  if (!(await insert(window, found, record))) {
    const { sys, diast, pulse } = found;
    const values = `SYS ${sys}, DIA ${diast}, pulz ${pulse} (${time})`;
    return dialogs.message(
      `Záznam pacienta ${record.patient} už nie je otvorený. Namerané hodnoty sa nikam nevložili: ${values}`,
      title,
      "warning",
    );
  }
  // Minutes are rounded down: 15 minutes and 59 seconds gives 15 and passes, 16 minutes gives the
  // warning. The section is already in the record by now, which is why the text asks for a check
  // of it.
  if (Math.floor((Date.now() - found.time.getTime()) / minute) > 15)
    await dialogs.message(
      `Namerané hodnoty boli namerané príliš dávno '${time}'. Skontrolujte vzniknutú sekciu.`,
      title,
      "warning",
    );
}

export default function devices(options = usual): void {
  let isBusy = false;
  messages.on("devices-get-data", async ({ record }, from) => {
    // There is one meter, and its program can't run twice.
    if (isBusy) return dialogs.message("Predchádzajúce meranie ešte prebieha.", title, "info");
    // Set before the first await, so a second request can't slip in between the test and this
    // line.
    isBusy = true;
    try {
      await measure(options, record, from);
    } finally {
      // Runs after failures too; otherwise one fault would have each later request refused as
      // still running.
      isBusy = false;
    }
  });
}
