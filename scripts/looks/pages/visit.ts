import {
  type DemoSection,
  diagnosis,
  drug,
  measurements,
  note,
  procedure,
  sickLeave,
} from "../../../demo/records.ts";

/** A visit as a doctor writes it. */
export const visit = (): DemoSection[] => [
  note("s", "Od včera kašeľ a teplota do 38,4 °C, dýcha sa mu ťažko, v noci nespal. Doma užíval len čaj."),
  note(
    "o",
    "Hrdlo zarudnuté, dýchanie vpravo dole oslabené s ojedinelými chrôpkami, akcia srdca pravidelná.",
  ),
  measurements({ sys: "135", diast: "85", pulse: "92", weight: "82,5", height: "178" }),
  diagnosis("J18.9", "Nešpecifikovaná pneumónia"),
  drug("0001", "Perindopril 5 mg tbl 90", "1-0-0"),
  drug("0003", "Azitromycín 500 mg tbl 3", "1-0-0, tableta(y) denne perorálne, po dobu 3 dní"),
  sickLeave("PN27A0042", new Date(), "Píla Javorina, s. r. o."),
  procedure("62", "Cielené vyšetrenie"),
];
