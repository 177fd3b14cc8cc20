/*
 * Checks the settings form by what its fields show rather than how they are built. shown() turns
 * sections into plain maps of text, which the tests compare with what was stored. One test covers
 * identities and practices with their rights and passwords, the other the defaults of user
 * preferences. No browser is needed.
 */
import { expect, it, vi } from "vitest";
import { sectionsToJSON } from "../../../../lib/qzeditors/data/index.ts";
import type { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { identitySections } from "./identity.ts";
import { practiceSections } from "./practice.ts";
import { userPrefs } from "./user-prefs.ts";

/** What the user reads in each field, by section and name. */
function shown(sections: Section[]): { [section: string]: { [field: string]: string } } {
  // The "_" entry is no section, and changedFields() skips it too.
  const content = Object.entries(sectionsToJSON(sections)).filter(([code]) => code !== "_");
  return Object.fromEntries(
    content.map(([code, entries]) => [
      code,
      Object.fromEntries(Object.entries(entries[0]!.value).map(([name, { value }]) => [name, value])),
    ]),
  );
}

it("show stored values in the writing in which they are typed, and no secrets", () => {
  // Price list 24 has its params as a map and 25 as text, to cover both shapes that paramsText()
  // takes.
  const config = {
    cenniky: {
      24: { src: "a&b", params: { cenaBodu: 0.042, koef: 1.2 }, nosync: true },
      25: { params: "k=1,5" },
    },
    "lab-sync": { medirex: { enable: 1, user: "lab", useDate: "dateReceived" } },
    prescrObmedzenia: ["INT", "NEU"],
  };
  const identity = { roles: ["admin"], info: { specialization: "001", config } };
  const sections = identitySections("I", identity);
  const form = shown(sections);
  // Values come out as HTML, so "a&b" is read back as "a&amp;b".
  expect(form["Iceny_24"]).toMatchObject({ src: "a&amp;b", params: "cenaBodu=0,042;koef=1,2", sync: "nie" });
  expect(form["Iceny_25"]).toMatchObject({ params: "k=1,5", sync: "áno", bezfaktury: "nie" });
  expect(form["Ilab-sync_medirex"]).toMatchObject({ user: "lab", pass: "", useDate: "dodania výsledku" });
  expect(form["IprescrObmedzenia"]).toEqual({ prescrObmedzenia: "INT,NEU" });
  // "001" is not among the listed specializations, so this shows that an unlisted value survives.
  expect(form["I"]).toMatchObject({ specialization: "001" });
  expect(sections.flatMap(({ fields }) => fields).some(({ _readonly }) => _readonly)).toBe(false);

  const ofNurse = identitySections("I", { roles: ["sestra"], info: {} });
  // The first section is the heading, made after the fields are locked, so it is left out.
  expect(ofNurse.slice(1).every(({ fields }) => fields.every(({ _readonly }) => _readonly))).toBe(true);
  expect(Object.keys(shown(ofNurse)).filter((code) => code.includes("lab-sync"))).toEqual([]);

  // Without an eČasenka config only the heading and the main section remain.
  expect(Object.keys(shown(practiceSections("P", {})))).toEqual(["g-P", "P"]);
  const withReceipts = shown(practiceSections("P", { config: { ecasenka: { key: "k1" } } }));
  expect(withReceipts["Pecasenka"]).toEqual({ key: "k1", secret: "" });
});

// The rows are: nothing set, all switched off, and null or empty values. Zero is kept for
// historyPreopenLatest, where it means that no record is unfolded, but for searchGlobalLimit it
// counts as not set and gives 40.
it.each([
  [{}, { historyPreopenLatest: "", hr_close_confirm: "áno", searchGlobalLimit: "40", statusKeys: "áno" }],
  [
    { historyPreopenLatest: 0, hr_close_confirm: 0, searchGlobalLimit: 0, statusKeys: "0" },
    { historyPreopenLatest: "0", hr_close_confirm: "nie", searchGlobalLimit: "40", statusKeys: "nie" },
  ],
  [
    { historyPreopenLatest: null, patientMode: "split", dataSync: "" },
    { historyPreopenLatest: "", patientMode: "História &amp; vyšetrenie", dataSync: "automatická" },
  ],
])("tell preferences that were never set from those that are off: %j", (prefs, fields) => {
  // userPrefs() reads local storage; null stands for a workstation where nothing was saved.
  vi.stubGlobal("localStorage", { getItem: () => null });
  expect(shown([userPrefs(prefs)])["a_prefs"]).toMatchObject(fields);
  vi.unstubAllGlobals();
});
