/** Records of examinations in the national e-health system. */
import {
  Field,
  FieldDate,
  FieldLabel,
  FieldN,
  FieldSearch,
  FieldSwitchX,
} from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { hrStates } from "../../../shared/cs.ts";
import { olvaToNcziId } from "../../../shared/luhn-calc.ts";
import { asText, isOn } from "../../../shared/scalar.ts";
import type { ExaminationFilter } from "../../../shared/types/plugin.ts";
import { environment } from "../libs/environment.ts";
import { UiError } from "../libs/ui-error.ts";
import { askByOptions, askPlugins } from "./ask-plugins.ts";
import { needsRecord, noRecord } from "./availability.ts";
import type { PrintDefinition } from "./definition.ts";
import { choiceField, chosenDay } from "./list-options.ts";
import { optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import type { SavedSettings } from "./saved-settings.ts";

/**
 * Shared by the two entries that need the user's install ID.
 */
const notInstalled = "eZdravie install ID nie je známy";

/**
 * The keys serve twice: as names of the form's switches and as the values that readFilter puts
 * into TypVysetrenia. A kind added here appears in both.
 */
const kinds = {
  ZAZNAM_O_ODBORNOM_VYSETRENI: "záznam o odbornom vyšetrení",
  ZAZNAM_O_ZOBRAZOVACOM_VYSETRENI: "záznam o zobrazovacom vyšetrení",
  ZAZNAM_PREPUSTACIA_SPRAVA: "záznam o prepúšťacej správe",
};
/**
 * What a switch can hold: 1 is shown as a cross, 0 as nothing.
 */
const crossed = [
  { id: 1, label: "x" },
  { id: 0, label: "" },
];

const SHORTEST_NOTE = 6;
/**
 * An empty id passes, as the criterion may be left out. "12345" gets the text, "123456" gives
 * false. The form and readFilter both use this, so their limits can't drift apart.
 */
const tooShort = (id: string): string | false =>
  id && id.length < SHORTEST_NOTE
    ? `Pre vyhľadávanie výmenného lístka zadajte minimálne ${SHORTEST_NOTE} znakov`
    : false;

const search = (name: string, title: string, source: string, help = ""): Field =>
  new FieldSearch(name, title, help, [source], `@${source} `).onNextLine();

/**
 * readFilter finds the values by these field names and by the section's name "filter", so a rename
 * has to be made in both places.
 */
const form = (title: string): ConfiguratorForm => ({
  ...optionsForm(title, [
    new Section("filter", "Vyhľadávacie kritéria", "", [
      new FieldDate("DatumVysetreniaOd", "dátum vykonania vyšetrenia od").onNextLine(),
      new FieldDate("DatumVysetreniaDo", "do"),
      new FieldDate("DatumOd", "dátum zápisu od").onNextLine(),
      new FieldDate("DatumDo", "do"),
      search(
        "ZdravotnickaOdbornost",
        "zdravotnícka odbornosť",
        "odbornost",
        "špecializácia odosielajúceho alebo ošetrujúceho lekára",
      ),
      search("OdborneZameranie", "odborné zameranie", "zameranie"),
      search("OdbornyUtvarPZS", "odborný útvar", "pzs"),
      search("PoskytovatelZS", "PZS", "pzs"),
      new FieldLabel("lident", "Identifikátory:").heading(),
      new Field("IDVymennehoListku", "výmenný lístok"),
      new Field("IDZaznamuVysetrenia", "identifikátor záznamu"),
      new FieldLabel("lvysledky", "Zobrazenie výsledkov:").heading(),
      new FieldLabel("TypVysetrenia", "typ vyšetrenia:"),
      ...Object.entries(kinds).map(([name, label]) =>
        new FieldSwitchX(name, label, "", crossed).setDefault(1),
      ),
      new FieldLabel("lpage", "zobraziť stránku:").onNextLine(),
      new FieldN("page").setDefault(1),
      new FieldN("pageSize", "o veľkosti").setDefault(15).readonly(),
      new FieldLabel("lsort", "triedenie:").onNextLine(),
      choiceField("sortField", "podľa", [
        {
          id: "DatumVytvorenia",
          label: "dátumu a času odoslania",
          hint: "t.j. dátum a čas, kedy bol pacient odoslaný na vyšetrenie",
        },
        {
          id: "DatumVysetrenia",
          label: "dátumu a času vyšetrenia",
          hint: "pre ekársku správu je to dátum prepustenia",
        },
        {
          id: "TypVysetrenia",
          label: "typu vyšetrenia",
          hint: "Poradie: odborne vysetrenie, zobrazovacie vysetrenie, lekárska prepúšťacia správa",
        },
      ]),
      choiceField(
        "sortType",
        "",
        [
          { id: "ASC", label: "vzostupne" },
          { id: "DESC", label: "zostupne" },
        ],
        "DESC",
        "smerom",
      ),
    ]).validate((data, section) => {
      // The value is trimmed as in readFilter, so that spaces don't count towards the six
      // characters. A good value passes false as the error.
      section
        .byName("IDVymennehoListku")
        .setError(tooShort(String(data["IDVymennehoListku"]?.value ?? "").trim()));
    }),
  ]),
  dontSave: true,
});

/**
 * Turns the form's values into the plugin's filter. Days, ids and specialities that weren't chosen
 * become null, while free texts stay texts, and a note id that is too short throws.
 */
function readFilter(settings: SavedSettings): ExaminationFilter {
  const text = (name: string) => settings.shown(name, "", "filter").trim();
  /** The first or the last moment of a chosen day. */
  const moment = (name: string, ...time: [number, number, number, number]) => {
    const day = settings.date(name, "filter");
    // The hours are set in local time and then written as UTC: in a zone one hour ahead, the start
    // of the 5th becomes 23:00 UTC on the 4th. The inner Date is a copy, so the settings' own
    // value isn't changed; the outer one is needed because setHours returns a number.
    return day ? new Date(new Date(day).setHours(...time)).toISOString() : null;
  };
  /** Without its version. */
  const nationalId = (name: string) => settings.id(name, "filter", "ezid").split("@")[0] || null;
  const IDVymennehoListku = text("IDVymennehoListku");
  // The form's check is repeated on the value that is really used, and a short id stops here with
  // a text for the user, before any filter is made.
  const error = tooShort(IDVymennehoListku);
  if (error) throw new UiError(error);
  // The examination dates are sent as moments, from 0:00 of the first day to 23:59:59.999 of the
  // last, so that the last day counts in full. The department falls back from its national id to
  // its plain one, which works because nationalId turns an empty result into null. The switches
  // are read with 1 as their fallback, the same as their default in the form.
  return {
    DatumVysetreniaOd: moment("DatumVysetreniaOd", 0, 0, 0, 0),
    DatumVysetreniaDo: moment("DatumVysetreniaDo", 23, 59, 59, 999),
    DatumOd: chosenDay(settings, "DatumOd", "filter"),
    DatumDo: chosenDay(settings, "DatumDo", "filter"),
    ZdravotnickaOdbornost: nationalId("ZdravotnickaOdbornost"),
    OdborneZameranie: nationalId("OdborneZameranie"),
    OdbornyUtvarPZS: nationalId("OdbornyUtvarPZS") ?? (settings.id("OdbornyUtvarPZS", "filter") || null),
    PoskytovatelZS: settings.id("PoskytovatelZS", "filter", "ico") || null,
    IDVymennehoListku,
    IDZaznamuVysetrenia: text("IDZaznamuVysetrenia"),
    TypVysetrenia: Object.keys(kinds).filter((name) => isOn(settings.chosen(name, 1, "filter"))),
    page: text("page"),
    pageSize: text("pageSize"),
    sortField: asText(settings.chosen("sortField", null, "filter")),
    sortType: asText(settings.chosen("sortType", null, "filter")),
  };
}

export const hladajVysetrenia: PrintDefinition = {
  title: "eVyšetrenie - vyhľadanie záznamov vyšetrenia",
  isDisabled: needsRecord,
  forceSetup: true,
  setup: { editorDef: form, storageKey: true },
  executeReport: askByOptions("UI_CALL_EVYSETRENIE", ({ _data }, settings) => ({
    patient: _data?.p,
    filter: readFilter(settings),
  })),
};

export const opisVysetrenia: PrintDefinition = {
  title: "eVyšetrenie - opis môjho záznamu",
  // The checks go from the record to its state to the user, so the text names the first obstacle.
  // All are texts, so the entry stays listed with its reason.
  isDisabled: ({ u, s }) => {
    if (!s) return noRecord;
    if (s.state !== hrStates.closed) return "vybraný dekurz nie je uzavretý";
    return u?.ispzsInstallId ? false : notInstalled;
  },
  executeReport: ({ _data: { u, p, s } = {} }) => {
    // ts goes first, and time is used when ts is null or undefined. A ts of 0 is kept by this step
    // and then stopped by the next line.
    const time = s?.ts ?? s?.time;
    // isDisabled doesn't look at the time, so a closed record that has none ends here without a
    // request.
    if (!u?.ispzsInstallId || !time) return;
    // The record's id isn't looked up: it is worked out from the install ID and the record's time,
    // so both must be the ones under which the record was written.
    const IDZaznamuVysetrenia = olvaToNcziId(u.ispzsInstallId, time);
    askPlugins("UI_CALL_EVYSETRENIE", { patient: p, filter: { IDZaznamuVysetrenia } });
  },
};

export const xmlVysetrenia: PrintDefinition = {
  title: "eVyšetrenie - view XML",
  // The debug check comes first, so outside debug mode its text is given even when a record is
  // missing, too.
  isDisabled: ({ u, s }) => {
    if (!environment.debug) return "available only in debug mode";
    if (!s) return noRecord;
    return u?.ispzsInstallId ? false : notInstalled;
  },
  // The whole record is handed over here, where the entry above sends an id that it has worked
  // out.
  executeReport: ({ _data }) => askPlugins("UI_VYSETRENIE_XML", { session: _data?.s }),
};
