import { isDeepStrictEqual } from "node:util";
import { isMap } from "../../../../lib/is-map.ts";
import { parsePriceParams, tidyPriceParams } from "../../../../lib/practice/pzs-data.ts";
import type { ConfigEntry, PracticeSettings, PriceListEntry } from "../../../../lib/practice/types.ts";
import { makeHxError } from "../../../../lib/utils.ts";
import { given, type SettingsSection } from "./content.ts";

type Map = { [name: string]: unknown };
type Entry = Partial<ConfigEntry>;

/** New values of an entry's keys, of the keys of its `config`, and of the price lists there. */
interface Changes {
  entry?: Map;
  config?: PracticeSettings;
  priceLists?: { [payer: string]: PriceListEntry };
}
type Reader = (section: SettingsSection, entry: Entry, key: string) => Changes;

const specializations = ["020", "008", "009", "A", "B", "C", "D", "E", "F", "G"];

const mapOf = (value: unknown): Map => (isMap(value) ? value : {});

const texts = (section: SettingsSection, names: string[]): Map =>
  given(Object.fromEntries(names.map((name) => [name, section.text(name)])));

/** The field knows the parts; a text alone is "street, city, zip". */
function address(section: SettingsSection, name: string, prefix = ""): Map {
  const text = section.text(name);
  if (text === undefined) return {};
  const known = ["propStreet", "propCity", "propZip"].map((part) => section.property(name, part));
  const isSplit = known.some((part) => part !== undefined && part !== null);
  const [street, city, zip] = isSplit ? known : text.split(",").map((part) => part.trim());
  const asText = (part: unknown) => String(part ?? "");
  return {
    [`${prefix}street`]: asText(street),
    [`${prefix}city`]: asText(city),
    [`${prefix}zip`]: asText(zip),
  };
}

const practiceTexts = [
  "name",
  "name_short",
  "ico",
  "dic",
  "icdph",
  "vz",
  "authority",
  "reg_name",
  "odborny_zastupca_name",
  "odborny_zastupca_kod",
];

/** People write it in groups; batches, invoices and the folders of closed months name it as one number. */
function practiceValues(section: SettingsSection): Map {
  const values = texts(section, practiceTexts);
  return { ...values, ...(typeof values["ico"] === "string" && { ico: values["ico"].replace(/\s/g, "") }) };
}

/** Refuses one that no insurer would take, and that no folder can be named by. One that is stored already may stay. */
export function checkIco(sections: SettingsSection[], config: { [key: string]: Entry }): void {
  for (const section of sections) {
    const { ico } = practiceValues(section);
    if (!ico || /^\d{8}$/.test(String(ico)) || String(ico) === String(config[section.code]?.ico)) continue;
    throw makeHxError(`IČO "${section.text("ico")}" nemá osem číslic.`);
  }
}

const practiceReaders: { [kind: string]: Reader } = {
  "": (section) => ({
    entry: {
      ...practiceValues(section),
      ...address(section, "address"),
      ...address(section, "reg_address", "reg_"),
    },
  }),
  ecasenka: (section, { config }) => ({
    config: {
      ecasenka: {
        ...mapOf(config?.["ecasenka"]),
        ...given({ key: section.text("key"), secret: section.secret("secret") }),
      },
    },
  }),
};

/** The login to an outside service. Portals are filled in by windows, so their password must reach them. */
const login =
  (service: string, passwordKey: "password" | "passkey"): Reader =>
  (section, { config }) => ({
    config: {
      [service]: {
        ...mapOf(config?.[service]),
        ...given({
          enable: section.chosen("enable"),
          username: section.text("username"),
          [passwordKey]: section.secret("password"),
        }),
      },
    },
  });

const priceList: Reader = (section, { config }, payer) => {
  const old = config?.cenniky?.[payer];
  const sync = section.isOn("sync");
  const typed = section.text("params");
  const params = typed === undefined ? undefined : tidyPriceParams(typed).text;
  const isSameMap =
    params !== undefined &&
    typeof old?.params === "object" &&
    isDeepStrictEqual(parsePriceParams(params), old.params);
  const changed: PriceListEntry = {
    ...old,
    ...given({
      src: section.text("src"),
      nosync: sync === undefined ? undefined : !sync,
      params: isSameMap ? undefined : params,
      bezfaktury: section.isOn("bezfaktury"),
    }),
  };
  return { priceLists: { [payer]: changed } };
};

/** Refuses a form whose prices nobody could read. */
export function checkPriceLists(sections: SettingsSection[]): void {
  for (const section of sections) {
    const [unreadable] = tidyPriceParams(section.text("params") ?? "").unreadable;
    if (unreadable === undefined) continue;
    const payer = section.code.split("ceny_").at(-1);
    const list = payer === "soc" ? "Sociálnu poisťovňu" : `ZP ${payer}`;
    throw makeHxError(
      `Cenník pre ${list} má premennú "${unreadable}", ktorá sa nedá prečítať. Zapíšte ju ako názov=číslo, viaceré oddeľte bodkočiarkou: cenaBodu=0,05;koef=1,2`,
    );
  }
}

const laboratory: Reader = (section, { config }, key) => {
  const labs = mapOf(config?.["lab-sync"]);
  if (key === "title") return {};
  const changed = {
    ...mapOf(labs[key]),
    ...given({
      enable: section.chosen("enable"),
      user: section.text("user"),
      pass: section.secret("pass"),
      useDate: section.chosen("useDate"),
    }),
  };
  return { config: { "lab-sync": { ...labs, [key]: changed } } };
};

const identityReaders: { [kind: string]: Reader } = {
  "": (section) => {
    const chosen = String(section.chosen("specialization") ?? "");
    return {
      entry: {
        ...texts(section, ["name"]),
        ...(specializations.includes(chosen) && { specialization: chosen }),
        ...(section.has("stamp") && { stamp: section.property("stamp", "propF0_path") ?? "" }),
      },
    };
  },
  vszp: login("vszp", "password"),
  blo: login("blo", "password"),
  union: login("union", "password"),
  udzs: login("udzs", "password"),
  alphalab: login("alphalab", "passkey"),
  synlab: login("synlab", "passkey"),
  ceny_: priceList,
  "lab-sync_": laboratory,
  prescrObmedzenia: (section) => {
    const codes = section.text("prescrObmedzenia")?.toUpperCase().split(",");
    if (!codes) return {};
    return { config: { prescrObmedzenia: codes.map((code) => code.trim()).filter(Boolean) } };
  },
};

const printerProfile: Reader = (section, { config }) => {
  const [printId, profileId] = [section.text("printId"), section.text("profileId")];
  if (!printId || !profileId) return {};
  const all = mapOf(config?.["printProfiles"]);
  const { [profileId]: old, ...others } = mapOf(all[printId]);
  const isRemoved = Boolean(section.number("_delete") || section.chosen("_delete"));
  const changed = {
    printerId: section.text("printerId") ?? "",
    x: section.number("x") ?? 0,
    y: section.number("y") ?? 0,
  };
  const profiles = isRemoved ? others : { ...others, [profileId]: changed };
  return { config: { printProfiles: { ...all, [printId]: profiles } } };
};

/** The reader of a section: codes are the group's own with the kind behind it, some kinds with a key of their own. */
function findReader(code: string, group: string): { read: Reader; key: string } | undefined {
  const isIdentity = group.includes("@");
  if (isIdentity && code === "printer-profile") return { read: printerProfile, key: "" };
  if (!code.startsWith(group)) return undefined;
  const [kind = "", prefix, key = ""] = /^(ceny_|lab-sync_)(.+)$/.exec(code.slice(group.length)) ?? [
    code.slice(group.length),
  ];
  const readers = isIdentity ? identityReaders : practiceReaders;
  const name = prefix ?? kind;
  const read = Object.hasOwn(readers, name) ? readers[name] : undefined;
  return read && { read, key };
}

const isBlank = (value: unknown): boolean =>
  !value || (Array.isArray(value) ? value.length === 0 : typeof value === "object" && isEmptyMap(value));
const isEmptyMap = (value: object): boolean => Object.values(value).every(isBlank);

/** What the user sees as the same: an empty field and none, the number 90 and its text. */
function isSame(a: unknown, b: unknown): boolean {
  if (isBlank(a) || isBlank(b)) return isBlank(a) && isBlank(b);
  if (typeof a !== "object" || typeof b !== "object") return String(a) === String(b);
  const [left, right] = [a as Map, b as Map];
  return [...Object.keys(left), ...Object.keys(right)].every((key) => isSame(left[key], right[key]));
}

/** Keeps what differs from the inherited list: in all the rest it goes on following that. */
function withPriceList(
  own: PracticeSettings = {},
  payer: string,
  list: PriceListEntry,
  inherited: PriceListEntry = {},
): PracticeSettings {
  const { [payer]: _old, ...others } = own.cennikyVlastne ?? {};
  const changed = Object.entries(list).filter(
    ([name, value]) => !isSame(value, inherited[name as keyof PriceListEntry]),
  );
  const cennikyVlastne = changed.length > 0 ? { ...others, [payer]: Object.fromEntries(changed) } : others;
  return { ...own, cennikyVlastne };
}

/**
 * Lays a form's sections over an entry's own file. Only what differs from the entry in force gets there: the form
 * brings inherited values too, and written down they would no longer follow the practice. `inherited` are the price
 * lists without the entry's own changes.
 */
export function changeEntry(
  group: string,
  sections: SettingsSection[],
  inForce: Entry,
  file: Entry,
  inherited: PracticeSettings["cenniky"] = {},
): Entry | undefined {
  let entry = inForce;
  let own = file;
  for (const section of sections) {
    const found = findReader(section.code, group);
    if (!found) continue;
    const { entry: values = {}, config = {}, priceLists = {} } = found.read(section, entry, found.key);
    for (const [name, value] of Object.entries(values)) {
      if (isSame(entry[name], value)) continue;
      entry = { ...entry, [name]: value };
      own = { ...own, [name]: value };
    }
    for (const [name, value] of Object.entries(config)) {
      // A printer's profile may well hold nothing but zeros.
      const compare = name === "printProfiles" ? isDeepStrictEqual : isSame;
      if (compare(entry.config?.[name], value)) continue;
      entry = { ...entry, config: { ...entry.config, [name]: value } };
      own = { ...own, config: { ...own.config, [name]: value } };
    }
    for (const [payer, list] of Object.entries(priceLists)) {
      const cenniky = entry.config?.cenniky;
      if (isSame(cenniky?.[payer], list)) continue;
      entry = { ...entry, config: { ...entry.config, cenniky: { ...cenniky, [payer]: list } } };
      own = { ...own, config: withPriceList(own.config, payer, list, inherited[payer]) };
    }
  }
  return own === file ? undefined : own;
}
