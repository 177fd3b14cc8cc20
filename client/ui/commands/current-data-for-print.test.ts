/*
 * Opens a stored patient in the history and checks that the print data name an employer who is
 * found in the records and not on the card.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { hr, section, vd } from "../../../test/builders.ts";
import { Workflows } from "../../../test/workflows.ts";
import { sagaSwitchCurrentPatient } from "../reducers/patient.ts";
import { currentDataForPrint, currentPrintKeys } from "./current-data-for-print.ts";

const ui = new Workflows();
beforeAll(() => ui.start());
afterAll(() => ui.stop());

it("names the patient's employer, whom only his records know", async () => {
  // The printed name is decoded and ends at the semicolon: `Mlyn &amp; syn; mlynár` gives `Mlyn &
  // syn`.
  const known = hr(section("b-rd", { zamestnanie: "Mlyn &amp; syn; mlynár" }));
  ui.store("p1", [
    { ...known, time: "2020-01-01T08:00:00.000Z" },
    { ...hr(vd("I10")), id: "hr2" },
  ]);
  ui.dispatch(sagaSwitchCurrentPatient({ patientId: "p1", changeMode: "history" }));
  await ui.ready();
  expect(currentDataForPrint(currentPrintKeys()).p).toMatchObject({ lastName: "P1", employer: "Mlyn & syn" });
});
