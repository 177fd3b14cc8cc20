/** A record that was written in two windows at once: whose sections, and whose fields in them, go on. */
import { htmlToExactText } from "../../../shared/html-text.ts";
import { answerFields } from "../../../shared/registered-prescriptions.ts";
import type { DekurzJSON, FieldValue, Hr, SectionEntry } from "../../../shared/types/record.ts";
import { mergeText } from "./merge-text.ts";

/**
 * The server keeps an insurer's answer as it came, an editor makes text of it and leaves out what is empty: nobody has
 * written there.
 */
function withPlainAnswers(name: string, field: unknown): unknown {
  if (!answerFields.includes(name) || typeof field !== "object") return field;
  const { value, props } = (field ?? {}) as Partial<FieldValue>;
  // A barcode that the doctor has chosen says more than its text.
  return Object.keys(props ?? {}).length > 0 ? field : htmlToExactText(value) || undefined;
}

export const isSame = (a: unknown, b: unknown): boolean =>
  JSON.stringify(a, withPlainAnswers) === JSON.stringify(b, withPlainAnswers);

type Fields = SectionEntry["value"];
type Place = { code: string; section: SectionEntry };

function placesOf(content: DekurzJSON): Map<string, Place> {
  const places = new Map<string, Place>();
  for (const [code, sections] of Object.entries(content)) {
    if (code === "_") continue;
    for (const section of sections as SectionEntry[]) {
      let key = `${code}/${section.id}`;
      // Old records may have two sections with the same id, or with none.
      while (places.has(key)) key += "+";
      places.set(key, { code, section });
    }
  }
  return places;
}

function contentWith(places: ReadonlyMap<string, Place>, { _ }: DekurzJSON): DekurzJSON {
  const content: DekurzJSON = { ...(_ ? { _ } : {}) } as DekurzJSON;
  for (const { code, section } of places.values()) {
    content[code] ??= [];
    content[code].push(section);
  }
  return content;
}

/**
 * The saved content, with what was sent without an answer and stands on the server: no other window wrote that, so it
 * must not be written a second time.
 */
export function withArrived(saved: DekurzJSON, sent: DekurzJSON, server: DekurzJSON): DekurzJSON {
  const [before, posted, stored] = [placesOf(saved), placesOf(sent), placesOf(server)];
  for (const key of new Set([...before.keys(), ...posted.keys()])) {
    const place = posted.get(key);
    if (!isSame(place?.section, stored.get(key)?.section)) continue;
    if (place) before.set(key, place);
    else before.delete(key);
  }
  return contentWith(before, saved);
}

/**
 * Every window numbers new sections on from the last one that it knows. What the server has keeps its number, by which
 * other windows know it; these sections from here need another one.
 */
export function takenIds(written: DekurzJSON, saved: DekurzJSON, server: DekurzJSON): Map<string, number> {
  const idsOf = (content: DekurzJSON): string[] =>
    [...placesOf(content).values()].map(({ section }) => String(section.id));
  const [own, known, stored] = [idsOf(written), new Set(idsOf(saved)), new Set(idsOf(server))];
  let lastId = Math.max(0, ...[...own, ...stored].map(Number).filter(Number.isFinite));
  const isTaken = (id: string): boolean => stored.has(id) && !known.has(id);
  return new Map(own.filter(isTaken).map((id) => [id, ++lastId]));
}

export function renumbered(content: DekurzJSON, ids: ReadonlyMap<string, number>): DekurzJSON {
  const idFor = <Id>(id: Id): Id | number => ids.get(String(id)) ?? id;
  const places = [...placesOf(content)].map(([key, { code, section }]): [string, Place] => {
    const { id, props } = section;
    // The heading of a group has taken its members along.
    const isInGroup = props?.parent !== undefined;
    const own = isInGroup ? { props: { ...props, parent: idFor(props.parent) } } : {};
    return [key, { code, section: { ...section, id: idFor(id), ...own } as SectionEntry }];
  });
  return contentWith(new Map(places), content);
}

/** What is written here, with those members replaced that the server changed. */
function mergeMembers<T extends object>(written: T, saved: T, server: T): T {
  const names = new Set([...Object.keys(written), ...Object.keys(server)]) as Set<keyof T>;
  const members = [...names].map((name) => {
    const source = isSame(saved[name], server[name]) ? written : server;
    return [name, source[name]] as const;
  });
  return Object.fromEntries(members.filter(([, value]) => value !== undefined)) as T;
}

/** What is chosen beside the text: when the visit was, whose it is, and who pays for it under which number. */
const beside = ["time", "type", "summary", "code", "billTo", "hasOwnCode", "hasOwnPayer", "owner", "ownerId"];
const besideText = (record: Hr): Hr =>
  Object.fromEntries(Object.entries(record).filter(([name]) => beside.includes(name)));

/** The same for what stands beside the text of a record. What was chosen here stays. */
export const mergeBesideText = (written: Hr, saved: Hr, server: Hr): Hr => ({
  ...mergeMembers(besideText(server), besideText(saved), besideText(written)),
  // Also when it is what the visit had before it followed the patient's card.
  ...(written.hasOwnCode && !saved.hasOwnCode && { code: written.code }),
  ...(written.hasOwnPayer && !saved.hasOwnPayer && { billTo: written.billTo }),
});

/**
 * What was chosen here for a record that came without it, and is saved. Taken back, it is what such a record shows, but
 * the server keeps what it isn't sent.
 */
export const namesGiven = (record: Hr, saved: Hr | undefined): string[] =>
  beside.filter((name) => saved?.[name] !== undefined && record[name] === undefined);

/** Whether nobody has written into the record, or chosen anything for it. */
export const isSameRecord = (one: Hr, other: Hr): boolean =>
  isSame(one.data ?? {}, other.data ?? {}) && beside.every((name) => isSame(one[name], other[name]));

/** Whether a field holds free text. Numbers, codes and dosages can't be put together. */
type IsText = (field: FieldValue | undefined, name: string, code: string) => boolean;
/** As the editor of a record leaves it. */
const endsWithBreak: IsText = (field) => typeof field?.value === "string" && field.value.endsWith("<br>");

function mergeFields(
  written: Fields,
  saved: Fields,
  server: Fields,
  isText: (name: string) => boolean,
): Fields {
  const merged = mergeMembers(written, saved, server);
  for (const [name, own] of Object.entries(written)) {
    const [old, other] = [saved[name], server[name]];
    if (!other || !isText(name) || isSame(own, old) || isSame(other, old)) continue;
    const value = mergeText(String(old?.value ?? "<br>"), String(own.value), String(other.value));
    merged[name] = { ...merged[name], value };
  }
  return merged;
}

/** A comment from elsewhere must not take away the words that are being written into the section. */
function mergeSection(
  written: SectionEntry,
  saved: SectionEntry,
  server: SectionEntry,
  isText: IsText,
): SectionEntry {
  const isTextHere = (name: string): boolean =>
    [written, server].every(({ props, value }) => isText(value[name], name, props.type));
  return {
    ...mergeMembers(written, saved, server),
    props: mergeMembers(written.props, saved.props, server.props),
    value: mergeFields(written.value, saved.value, server.value, isTextHere),
  };
}

/** The keys of the sections as they are shown. */
const rowOf = (places: ReadonlyMap<string, Place>): string[] =>
  [...places]
    .sort(([, a], [, b]) => (a.section.order ?? Infinity) - (b.section.order ?? Infinity))
    .map(([key]) => key);

/** The claims count to these what stands behind them: procedures to a diagnosis, given drugs to a procedure. */
const headings = ["vd", "vv"];

/** What both windows wrote behind the same section. All that belongs to it comes before new headings. */
function joinRuns(runs: readonly string[][], [heading, ...lower] = headings): string[] {
  if (!heading) return runs.flat();
  const parts = runs.map((run) => {
    const at = run.findIndex((key) => key.startsWith(`${heading}/`));
    return at < 0 ? [run, []] : [run.slice(0, at), run.slice(at)];
  }) as [string[], string[]][];
  const before = parts.map(([start]) => start);
  return [...joinRuns(before, lower), ...parts.flatMap(([, rest]) => rest)];
}

/** What stands in one row alone, by the shared key before it. */
function runsOf(row: readonly string[], isShared: (key: string) => boolean): Map<string, string[]> {
  const runs = new Map<string, string[]>();
  let last = "";
  for (const key of row) {
    if (isShared(key)) last = key;
    else runs.set(last, [...(runs.get(last) ?? []), key]);
  }
  return runs;
}

/** Each section behind the one that it was written behind. */
function joinRows(rows: readonly string[][], saved: readonly string[]): string[] {
  const isShared = (key: string): boolean => rows.every((row) => row.includes(key));
  const old = saved.filter(isShared);
  const isMoved = (row: readonly string[]): boolean =>
    !isSame(
      row.filter((key) => old.includes(key)),
      old,
    );
  const runs = rows.map((row) => runsOf(row, isShared));
  const behind = (key: string): string[] => joinRuns(runs.map((those) => those.get(key) ?? []));
  const shared = (rows.find(isMoved) ?? rows.flat()).filter(isShared);
  return [...behind(""), ...[...new Set(shared)].flatMap((key) => [key, ...behind(key)])];
}

/**
 * Each window counts places on its own. Where the merged sections have one place twice, or don't stand as they were
 * written, all are numbered anew. Otherwise they keep their numbers, which may have gaps.
 */
function inOneRow(
  merged: ReadonlyMap<string, Place>,
  saved: ReadonlyMap<string, Place>,
  windows: readonly ReadonlyMap<string, Place>[],
): ReadonlyMap<string, Place> {
  const isKept = (key: string): boolean => merged.has(key);
  const row = joinRows(
    windows.map((places) => rowOf(places).filter(isKept)),
    rowOf(saved),
  );
  const taken = new Set([...merged.values()].map(({ section }) => section.order));
  if (taken.size === merged.size && isSame(rowOf(merged), row)) return merged;
  return new Map(
    [...merged].map(([key, { code, section }]) => [
      key,
      { code, section: { ...section, order: row.indexOf(key) } },
    ]),
  );
}

const isSameButMoved = (section: SectionEntry, old: SectionEntry): boolean =>
  isSame({ ...section, order: old.order }, old);

/**
 * What is written here, with only that replaced in its sections which the server changed since it was saved. Called the
 * other way round, it lays what was written here over what the server has.
 */
export function mergeSections(
  written: DekurzJSON,
  saved: DekurzJSON,
  server: DekurzJSON,
  isText: IsText = endsWithBreak,
): DekurzJSON {
  const [here, before, after] = [placesOf(written), placesOf(saved), placesOf(server)];
  const merged = new Map(here);
  const changed = [...new Set([...before.keys(), ...after.keys()])].filter(
    (key) => !isSame(before.get(key)?.section, after.get(key)?.section),
  );
  for (const key of changed) {
    const [old, place, own] = [before.get(key), after.get(key), merged.get(key)];
    if (!place) {
      // Words are kept rather than the wish to be rid of their section.
      if (old && own && isSameButMoved(own.section, old.section)) merged.delete(key);
    } else if (old && own) {
      merged.set(key, { ...place, section: mergeSection(own.section, old.section, place.section, isText) });
    } else if (!old || !isSameButMoved(place.section, old.section)) merged.set(key, place);
  }
  return contentWith(inOneRow(merged, before, [here, after]), written);
}

/** The caret leaves a line break behind each text that it passes through. */
const textOf = (value: unknown): string | undefined => JSON.stringify(value)?.replaceAll('<br>"', '"');
export const isSameText = (a: unknown, b: unknown): boolean => textOf(a) === textOf(b);

/** What was changed in an editor. All else stays as it was stored, or missing. */
function withChangedMembers<T extends object>(stored: T, shown: T, written: T): T {
  const result = { ...stored };
  for (const name of Object.keys({ ...shown, ...written }) as (keyof T)[]) {
    if (isSameText(shown[name], written[name])) continue;
    if (name in written) result[name] = written[name];
    else delete result[name];
  }
  return result;
}

/**
 * Older programs stored choices without the item that was chosen. The editor knows it by what is shown, and fields of
 * the section depend on it: whoever corrects these wants it stored.
 */
function withItems(stored: Fields, written: Fields): Fields {
  const itemOf = (field: Fields[string] | undefined) => field?.props?.["propValue"] ?? undefined;
  const found = Object.entries(written).filter(([name, field]) => {
    const own = stored[name];
    return itemOf(field) !== undefined && itemOf(own) === undefined && isSameText(own?.value, field.value);
  });
  return { ...stored, ...Object.fromEntries(found) };
}

function withChangedFields(stored: SectionEntry, shown: SectionEntry, written: SectionEntry): SectionEntry {
  const { order, props, value } = written;
  if (isSameText([shown.props, shown.value], [props, value])) return { ...stored, order };
  return {
    ...stored,
    order,
    // The calendar knows an appointment by an id that an old section gets only when it is shown.
    props: { ...props, ...withChangedMembers(stored.props, shown.props, props) },
    value: withItems(withChangedMembers(stored.value, shown.value, value), value),
  };
}

/** The stored sections under the keys of what the editor made of them: it shows those of a kind in their order. */
function placesAsShown(stored: DekurzJSON, shown: ReadonlyMap<string, Place>): Map<string, Place> {
  const places = new Map<string, Place>();
  for (const [code, entries] of Object.entries(stored)) {
    if (code === "_") continue;
    const sections = entries as SectionEntry[];
    const keys = [...shown].flatMap(([key, place]) => (place.code === code ? key : []));
    const inOrder = [...sections].sort((a, b) => (a.order ?? Infinity) - (b.order ?? Infinity));
    for (const section of sections) {
      let key = keys[inOrder.indexOf(section)] ?? `${code}/${section.id}`;
      while (places.has(key)) key += "+";
      places.set(key, { code, section });
    }
  }
  return places;
}

function errorsIn(places: ReadonlyMap<string, Place>): { [sectionId: string]: string[] } {
  const errors: { [sectionId: string]: string[] } = {};
  for (const { id, value } of [...places.values()].map(({ section }) => section)) {
    const names = Object.keys(value ?? {}).filter((name) => value[name]?.props?.["error"]);
    if (names.length) errors[id] = names;
  }
  return errors;
}

/** Sections that were written into here since `saved`, and that the server has without these words. */
export function missingSections(written: DekurzJSON, saved: DekurzJSON, server: DekurzJSON): SectionEntry[] {
  const [before, after] = [placesOf(saved), placesOf(server)];
  return [...placesOf(written)]
    .filter(
      ([
        key,
        {
          section: { value },
        },
      ]) => [before, after].every((places) => !isSame(places.get(key)?.section.value, value)),
    )
    .map(([, { section }]) => section);
}

/**
 * The content that an editor was filled with, with what was changed there. `shown` is what the editor made of it:
 * sections that it can't show, and whatever nobody touched, stay as they were stored.
 */
export function withChanges(stored: DekurzJSON, shown: DekurzJSON, written: DekurzJSON): DekurzJSON {
  const [before, after] = [placesOf(shown), placesOf(written)];
  const result = placesAsShown(stored, before);
  const isInPlace = isSame([...before.keys()], [...after.keys()]);
  for (const key of before.keys()) if (!after.has(key)) result.delete(key);
  for (const [key, { code, section }] of after) {
    const [old, own] = [before.get(key)?.section, result.get(key)?.section];
    const changed = old && own ? withChangedFields(own, old, section) : section;
    result.set(key, { code, section: isInPlace && own ? { ...changed, order: own.order } : changed });
  }
  const errors = errorsIn(result);
  const isAsStored = isSame(errors, errorsIn(placesOf(stored)));
  return contentWith(result, isAsStored ? stored : ({ _: { ...stored._, errors } } as DekurzJSON));
}
