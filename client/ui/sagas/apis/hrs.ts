/** Finds visit records of the current patient and their sections, without asking the data server. */
import { addDuration, formatDateTime } from "../../../../lib/qzeditors/date-time.ts";
import {
  getOlvaSections,
  getOlvaSectionsForAccountingDocument,
  IndexedSections,
} from "../../../../lib/qzeditors/olva-setup/index.ts";
import { firstWords } from "../../../../shared/clever-utils.ts";
import { hrTypes, sectionCodeToShortcut } from "../../../../shared/cs.ts";
import { htmlToText } from "../../../../shared/html-text.ts";
import type { DekurzJSON, Hr, SectionEntry } from "../../../../shared/types/record.ts";
import { Store } from "../../features/store-adaptor.ts";
import { inSlices } from "../../libs/give-way.ts";
import {
  findTexts,
  foldText,
  newTextIndex,
  putText,
  removeText,
  type TextIndex,
} from "../../libs/text-index.ts";
import { durationFromString } from "../../libs/texts.ts";
import { selCurrentUser, selCurrentUserSectionShortcutMap } from "../../reducers/current-user.ts";
import {
  selCurrentPatientCorrectedSessions,
  selCurrentPatientId,
  selCurrentPatientSessionId,
  selCurrentPatientSessionsItems,
} from "../../reducers/patient.ts";
import {
  type SearchEngineQuery,
  type SearchItem,
  type SearchResult,
  selSearchContext,
} from "../../reducers/search.ts";

/**
 * A section's text repeats the type and summary of its record, so a word from the summary finds
 * the sections too.
 */
interface IndexedText {
  _id: string;
  type: string | undefined;
  summary: string | undefined;
  content: string;
}

/** What an indexed text belongs to: a record, or one section of it. */
interface Place {
  storeKey: string;
  section?: { code: string; id: string };
}

const defaultLimit = 40;
/**
 * What may be typed after `t=`. Any other word gives no kind, so it lets no text through.
 */
const kinds: { readonly [typed: string]: "record" | "section" } = {
  d: "record",
  dekurz: "record",
  s: "section",
  sekcia: "section",
};

/**
 * Accounting documents have section definitions of their own, so nameOf chooses the catalogue by
 * the record's type.
 */
const catalogue = new IndexedSections(getOlvaSections());
const accountingCatalogue = new IndexedSections(getOlvaSectionsForAccountingDocument());
const isAccounting = (record: Hr): boolean => record.type === hrTypes.accountingDocument;

/**
 * The "_" entry is no list of sections and has to be passed over; a record without data gives an
 * empty list.
 */
const sectionsOf = (data: DekurzJSON | undefined): [code: string, section: SectionEntry][] =>
  Object.entries(data ?? {}).flatMap(([code, sections]) =>
    code === "_"
      ? []
      : (sections as SectionEntry[]).map((section): [string, SectionEntry] => [code, section]),
  );

/**
 * Tags become spaces before the text is converted, so that words on both sides of a "<br>" stay
 * apart: "hrdla<br>a" gives "hrdla a", not "hrdlaa".
 */
const textOf = (section: SectionEntry): string => {
  const values = Object.values(section.value ?? {}).flatMap((field) => field?.value || []);
  return htmlToText(values.join(" ").replace(/<[^>]*>/g, " ")).replace(/\s+/g, " ");
};

/** "05.03.26" */
const dayOf = ({ time }: Hr): string => (time ? formatDateTime(new Date(time), "DD.MM.YY") : "");

const fieldText = (section: SectionEntry, field: string): string =>
  htmlToText(section.value[field]?.value ?? "");

/** "r: Paralen 500" */
function nameOf(section: SectionEntry, code: string, record: Hr): string {
  // The name is the section's shortcut and the text of the first field in its definition; a code
  // without a definition is shown by the shortcut alone.
  const shortcut = sectionCodeToShortcut(selCurrentUserSectionShortcutMap(Store.instance.getState()), code);
  const definition = (isAccounting(record) ? accountingCatalogue : catalogue).byCode(code);
  const firstField = definition?.fields[0];
  return firstField ? `${shortcut}: ${fieldText(section, firstField.name)}` : shortcut;
}

/**
 * Gives nothing when the section is no longer in the record, since the index may lag behind the
 * store. Ids are compared as text because a place keeps them so.
 */
function toItem({ storeKey, section: place }: Place, record: Hr): SearchItem | undefined {
  const section = place && record.data?.[place.code]?.find(({ id }) => String(id) === place.id);
  if (place && !section) return undefined;
  const item: SearchItem = {
    sourceId: "zz",
    classId: place ? "zz_section" : "zz_session",
    itemId: place ? `zz/${storeKey}/${place.id}` : `zz/${storeKey}`,
    displayCode1: dayOf(record),
    displaySubtitle: record.ownerId ?? "",
    // Nobody knows his colleague by the code.
    doctor: record.owner,
    // Records without a title are told apart by how they begin.
    displayDesc1:
      record.summary ||
      (place
        ? ""
        : firstWords(
            sectionsOf(record.data)
              .map(([, entry]) => textOf(entry))
              .join(" "),
            15,
          )),
    displayDesc2: "",
    displayProps: {},
    payloadSlim: {
      props: {
        storeKey,
        owner: record.ownerId,
        time: record.time,
        type: record.type,
        dekurz: record.data,
        section: section ?? null,
      },
    },
  };
  if (!place || !section) return item;
  item.displayName = nameOf(section, place.code, record);
  // A section's own text goes before the summary of its record. For the three types below, a
  // recommender replaces both; a date without a recommender is not shown, and a missing quantity
  // counts as 1.
  item.displayDesc1 = fieldText(section, "text") || item["displayDesc1"];
  if (["r", "r-p", "pp"].includes(section.props.type)) {
    const recommendation = [fieldText(section, "recommendedBy"), fieldText(section, "recommendedDate")];
    if (recommendation[0]) item.displayDesc1 = `Odp: ${recommendation.filter(Boolean).join(", ")}`;
    item.displayProps = { qty: `Balení: ${fieldText(section, "qty") || 1}` };
  }
  return item;
}

const listOf = (text: string | null | undefined): string[] =>
  (text ?? "")
    .split(",")
    .map((part) => part.trim())
    .filter(Boolean);

/** Searches whose results are taken over into the record that is being written. */
const forRecord = ["field-search", "section-history-search", "labvys-as-text"];

/** Which texts the hints leave over. */
function filterOf({ hints }: SearchEngineQuery): (place: Place, record: Hr) => boolean {
  // Typed shortcuts are turned into section codes once here, not for each text. The returned test
  // is then run on every text found.
  const shortcuts = selCurrentUserSectionShortcutMap(Store.instance.getState());
  const codes =
    hints["s"] && listOf(hints["s"].val).map((typed) => sectionCodeToShortcut(shortcuts, typed, true));
  const asked = hints["t"] && listOf(hints["t"].val).map((typed) => kinds[typed]);
  // Without `t` and `s` only whole records are found. With `s` alone both kinds are allowed here,
  // but records then drop out because they have no section code.
  const wanted = asked ?? (codes ? ["record", "section"] : ["record"]);
  // Compared with the beginning of the author's name or id, so "p2" fits "P2@Z1". Without the hint
  // every author fits.
  const author = foldText(hints["a"]?.val);
  const duration = hints["d"]?.val ? durationFromString(hints["d"].val) : false;
  // Each unit is negated and added to now, so two weeks become minus two weeks. Without a usable
  // duration there is no limit; with one, records that have no time are left out.
  const since = duration
    ? addDuration(
        new Date(),
        Object.fromEntries(Object.entries(duration).map(([unit, count]) => [unit, -(count ?? 0)])),
      )
    : undefined;
  return ({ section }, record) =>
    wanted.includes(section ? "section" : "record") &&
    (!codes || (section !== undefined && codes.includes(section.code))) &&
    [record.owner, record.ownerId].some((name) => foldText(name).startsWith(author)) &&
    (!since || (record.time !== undefined && new Date(record.time) >= since));
}

const emptyIndex = (): TextIndex => newTextIndex(["type", "summary", "content"]);

/**
 * Keeps searchable texts of one patient's records, but not the records: a hit leads through
 * `places` to a key, and the record is read from the store at the time of the search. The three
 * collections are filled and emptied together by put and remove, and index() replaces them all at
 * once. `patientId` must equal the store's current patient for the index to count.
 */
class RecordIndex {
  private texts: TextIndex = emptyIndex();
  private places = new Map<string, Place>();
  /** Ids of the texts that stand in the index for a record. */
  private idsOf = new Map<string, string[]>();
  /** Whose records they are; undefined before the first run. */
  private patientId: string | null | undefined;
  /**
   * The newest run, while it lasts; searches wait for it.
   */
  private building: Promise<void> | undefined;

  /** Whoever was left for a moment may have new records: the next search does not wait for the next run. */
  outdate(): void {
    // A run under way adds nothing more after this, because records() no longer recognises its
    // patient.
    this.patientId = undefined;
  }

  /** Replaces the index by one of the current patient's records. */
  index(): Promise<void> {
    // New collections are set before the first pause, so an older run sees that `texts` is no
    // longer its own and stops. The patient id must be set before build, which reads the records
    // through it.
    this.texts = emptyIndex();
    this.places = new Map();
    this.idsOf = new Map();
    this.patientId = selCurrentPatientId(Store.instance.getState());
    const building = this.build(this.texts).finally(() => {
      // An older run that ends late must not clear the promise of the newer one.
      if (this.building === building) this.building = undefined;
    });
    this.building = building;
    return building;
  }

  private async build(texts: TextIndex): Promise<void> {
    const giveWay = inSlices();
    for (const storeKey of Object.keys(this.records())) {
      await giveWay();
      // A newer run has taken over.
      if (this.texts !== texts) return;
      // Read again after the pause, as the store may have changed meanwhile; a record deleted
      // since then is skipped.
      const record = this.records()[storeKey];
      try {
        if (record) this.put(storeKey, record);
      } catch (error) {
        // One unreadable record is reported and the others are still indexed.
        console.error("record index", storeKey, error);
      }
    }
  }

  /**
   * Empty once another patient is open, so that one patient's index is never matched with
   * another's records.
   */
  private records(select = selCurrentPatientSessionsItems): { readonly [storeKey: string]: Hr } {
    const state = Store.instance.getState();
    return selCurrentPatientId(state) === this.patientId ? select(state) : {};
  }

  /**
   * Removing first makes it repeatable: sections that left the record lose their texts, and a
   * record met by both updateIndex and a running build is not entered twice.
   */
  private put(storeKey: string, record: Hr): void {
    this.remove(storeKey);
    const { type, summary } = record;
    const sections = sectionsOf(record.data).map(([code, section]) => {
      const id = String(section.id);
      return {
        _id: `s_${storeKey}_${code}_${id}`,
        place: { storeKey, section: { code, id } },
        content: textOf(section),
      };
    });
    // The whole record carries the words of all its sections, so it is found by any of them. It is
    // entered before them and so precedes them when everything is listed.
    const whole = {
      _id: `d_${storeKey}`,
      place: { storeKey },
      content: sections.map(({ content }) => content).join(" "),
    };
    const texts = [whole, ...sections];
    for (const { _id, place, content } of texts) {
      const text: IndexedText = { _id, type, summary, content };
      putText(this.texts, text);
      this.places.set(_id, place);
    }
    this.idsOf.set(
      storeKey,
      texts.map(({ _id }) => _id),
    );
  }

  private remove(storeKey: string): void {
    for (const id of this.idsOf.get(storeKey) ?? []) {
      removeText(this.texts, id);
      this.places.delete(id);
    }
    this.idsOf.delete(storeKey);
  }

  /** Before the first index there is nothing to keep current. */
  updateIndex(oldKey: string | null, oldRecord: Hr | null, newKey: string, newRecord: Hr): void {
    // After a change of patient the old index is of no use; the next search builds a new one from
    // the store.
    if (this.patientId === undefined || this.patientId !== selCurrentPatientId(Store.instance.getState()))
      return;
    // The key may have changed with the record, and put clears only the new one.
    if (oldKey && oldRecord) this.remove(oldKey);
    this.put(newKey, newRecord);
  }

  /** At once, unless the patient was opened just now and his records are not indexed yet. */
  search(query: SearchEngineQuery): SearchResult | Promise<SearchResult> {
    // index() sets `building` before it returns, so the next line already sees the run and waits
    // for it.
    if (this.patientId !== selCurrentPatientId(Store.instance.getState())) void this.index();
    return this.building ? this.findWhenBuilt(query) : this.find(query);
  }

  /** A newer run may have taken over from the one that was waited for. */
  private async findWhenBuilt(query: SearchEngineQuery): Promise<SearchResult> {
    // `building` is cleared before the awaited promise settles, so the loop goes round again only
    // if a newer run has begun.
    while (this.building) await this.building;
    return this.find(query);
  }

  private find(query: SearchEngineQuery): SearchResult {
    const state = Store.instance.getState();
    const isForRecord = forRecord.includes(selSearchContext(state) ?? "");
    const records = this.records(isForRecord ? selCurrentPatientCorrectedSessions : undefined);
    // A visit that took over itself would have its procedures twice.
    const own = isForRecord ? `d_${selCurrentPatientSessionId(state)}` : undefined;
    const { text, hints } = query;
    // Fewer than three characters need a hint beside them. With hints and no text, every place
    // goes through the filter.
    const isEnough = text.length >= 3 || Object.keys(hints).length > 0;
    const isWanted = filterOf(query);
    const ids = !isEnough ? [] : text ? findTexts(this.texts, text) : [...this.places.keys()];
    const found = ids
      .flatMap((id) => {
        const place = this.places.get(id);
        const record = id !== own && place && records[place.storeKey];
        return record && isWanted(place, record) ? { place, record } : [];
      })
      .sort((a, b) => new Date(b.record.time ?? 0).getTime() - new Date(a.record.time ?? 0).getTime());
    // A missing, zero or non-numeric preference gives the default of 40. With 41 hits, 40 are
    // listed and `all` is false.
    const preference = Number(selCurrentUser(Store.instance.getState())?.prefs["searchGlobalLimit"]);
    const limit = preference || defaultLimit;
    return {
      sources: [{ src: "zz", all: found.length <= limit }],
      items: found.slice(0, limit).flatMap(({ place, record }): SearchItem[] => {
        const item = toItem(place, record);
        return item ? [item] : [];
      }),
    };
  }
}

export default new RecordIndex();
