/*
 * Checks how two versions of a record, both grown from one saved state, are brought together.
 * Short cases give `mergeSections` and `withChanges` small records and compare the resulting row
 * of texts. The last test plays two windows against one shared `server` value with seeded random
 * steps: a window writes on its own, then renumbers its sections, merges them and only then
 * replaces `server`. What ought to survive is recorded along the way and compared once both
 * windows have caught up.
 */
import { expect, it } from "vitest";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { isSame, mergeSections, renumbered, takenIds, withChanges } from "./merge-content.ts";

/** "1a 2b": section 1 with the text "a", then section 2 with "b". */
const record = (texts: string) =>
  ({
    _: {},
    t: texts
      .split(" ")
      .filter(Boolean)
      .map((text, order) => ({
        id: Number(text[0]),
        order,
        props: { type: "t" },
        value: { t: { value: text.slice(1) } },
      })),
  }) as unknown as DekurzJSON;
/**
 * Sorted by `order`, because a merge leaves the sections in the list in no particular order: only
 * the numbers tell the row.
 */
const textsOf = ({ t = [] }: DekurzJSON) =>
  [...t]
    .sort((a, b) => a.order - b.order)
    .map(({ id, value }) => `${id}${value["t"]?.value}`)
    .join(" ");

// The columns are written, saved, server. In the second case section 2 went from order 1 to 2
// here, but its text is unchanged, so the removal elsewhere still counts. In the third, "bx"
// differs from the saved "b", and the section stays.
it.each([
  ["takes over what was removed elsewhere", "1a 2b", "1a 2b", "1a", "1a"],
  ["also when its place has changed here", "3c 1a 2b", "1a 2b", "1a", "3c 1a"],
  ["but keeps what was written into it meanwhile", "1a 2bx", "1a 2b", "1a", "1a 2bx"],
  ["leaves out what was removed here", "1a", "1a 2b", "1ax 2b", "1ax"],
])("%s", (_name, written, saved, server, expected) => {
  expect(textsOf(mergeSections(record(written), record(saved), record(server)))).toBe(expected);
});

it.each([
  ["goes with the answer that both know", {}, 0],
  ["stays with a barcode that came meanwhile", { barcode: { value: "250000000002" } }, 1],
])("a prescription that was deleted here %s", (_name, news, kept) => {
  const prescription = (value: object) =>
    ({ _: {}, r: [{ id: 1, order: 0, props: { type: "r" }, value }] }) as unknown as DekurzJSON;
  const drug = { value: "PARAMAL" };
  // As an editor gives it back, and as the server keeps it.
  const saved = {
    id: drug,
    note_zp: { value: "doplatok &lt; 5 €", props: {} },
    status: { value: "1", props: {} },
  };
  // Must count as equal to `saved`: the entity is decoded, the number 1 matches the text "1", and
  // a null barcode is the same as none.
  const answer = { note_zp: { value: "doplatok < 5 €" }, status: { value: 1 }, barcode: { value: null } };
  const server = prescription({ id: drug, ...answer, ...news });
  const gone = { _: {} } as DekurzJSON;
  // The deletion stands on either side in turn. With equal answers the section stays away both
  // ways; a new barcode makes it differ from the saved one, so the first call brings it back and
  // the second doesn't remove it.
  const merged = [
    mergeSections(gone, prescription(saved), server),
    mergeSections(server, prescription(saved), gone),
  ];
  expect(merged.map(({ r = [] }) => r.length)).toEqual([kept, kept]);
});

it("changes only those stored sections that were changed in their editor", () => {
  const stored = { ...record("1a 2b 3c"), old: [{ id: 9, order: 3, props: { type: "old" }, value: {} }] };
  const asShown = (texts: string) => record(texts.replace(/\w+/g, "$&!"));
  const result = withChanges(stored as DekurzJSON, asShown("1a 2b 3c"), asShown("3c 1ax"));
  // Section 3 only moved, so it keeps its stored "c" without the editor's "!". Section 1 was
  // changed and takes over the editor's text, "!" included.
  expect(textsOf(result)).toBe("3c 1ax!");
  expect(result["old"]).toEqual(stored.old);
});

/** A window as the saving workflow keeps it: what is written there, and what it has last heard of the server. */
interface Writer {
  content: DekurzJSON;
  saved: DekurzJSON;
  isTyped: boolean;
}
const byPlace = (content: DekurzJSON): SectionEntry[] =>
  Object.values(content)
    .flatMap((list) => (Array.isArray(list) ? (list as SectionEntry[]) : []))
    .sort((a, b) => a.order - b.order);
const nameOf = ({ value }: SectionEntry): string => String(value["t"]?.value);
const rowOf = (content: DekurzJSON): string => byPlace(content).map(nameOf).join(" ");
function contentOf(sections: readonly SectionEntry[]): DekurzJSON {
  const content = {} as DekurzJSON;
  for (const section of sections) {
    content[section.props.type] ??= [];
    content[section.props.type]?.push(section);
  }
  return content;
}

/** Each procedure with the diagnosis that it stands under: "vv3 vd1". */
function claimsOf(content: DekurzJSON): string[] {
  let diagnosis = "";
  return byPlace(content).flatMap((section) => {
    if (section.props.type === "vd") diagnosis = nameOf(section);
    return section.props.type === "vv" ? `${nameOf(section)} ${diagnosis}` : [];
  });
}

/** The same numbers for the same seed. */
function chance(seed: number): (below: number) => number {
  // The seed must not be a multiple of the modulus, or the state would stay 0. The products stay
  // far below 2^53 and are therefore exact.
  let state = seed;
  return (below) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

it("brings two windows to one row, with each procedure under the diagnosis where it was written", () => {
  for (let seed = 1; seed <= 1000; seed++) {
    const next = chance(seed * 7919);
    let names = 0;
    const section = (type: string, id: number, order: number): SectionEntry =>
      ({
        id,
        order,
        props: { type },
        value: { t: { value: `${type}${names++}` } },
      }) as unknown as SectionEntry;
    // Old records have gaps, and doubles among texts.
    const places = [0, 1 + next(2), 2 + next(3), 5 + next(2)];
    const first = ["vd", "t", "t", "vv"].map((type, at) => section(type, at + 1, places[at] as number));
    let server = contentOf(first);
    // Both windows may start with the same object, since every step puts new content in its place
    // and changes none.
    const windows: Writer[] = [0, 1].map(() => ({ content: server, saved: server, isTyped: false }));
    const written = new Set(claimsOf(server));
    const kept = new Set(byPlace(server).map(nameOf));

    const write = (window: Writer): void => {
      const row = byPlace(window.content);
      const type = ["vd", "vv", "t", "pl"][next(4)] as string;
      // Counted from this window's own row, so both windows can give the same number to different
      // sections.
      const id = Math.max(...row.map((one) => Number(one.id))) + 1;
      const added = section(type, id, 0);
      kept.add(nameOf(added));
      // A new diagnosis goes to the end, where it takes no procedure from an earlier one. Anything
      // else goes behind the first section at the earliest.
      row.splice(type === "vd" ? row.length : 1 + next(row.length), 0, added);
      const removed = row.findIndex(({ props }) => props.type === "t");
      if (next(4) === 0 && removed >= 0) for (const gone of row.splice(removed, 1)) kept.delete(nameOf(gone));
      window.content = contentOf(row.map((one, order) => ({ ...one, order })));
      window.isTyped = true;
      for (const claim of claimsOf(window.content)) written.add(claim);
    };
    const meet = (window: Writer, isSaving: boolean): void => {
      if (isSame(window.saved, server)) return;
      // Must come before the merge, which would take two sections with the same type and number
      // for one. If both windows add number 5 to 1–4, the later one to meet the server gets 6.
      const own = renumbered(window.content, takenIds(window.content, window.saved, server));
      if (isSaving) window.content = mergeSections(server, window.saved, own);
      else window.content = window.isTyped ? mergeSections(own, window.saved, server) : server;
      window.saved = server;
    };
    const save = (window: Writer): void => {
      if (!window.isTyped) return;
      // Without this, the next line would overwrite what the other window has saved meanwhile.
      meet(window, true);
      server = window.content;
      window.saved = server;
      window.isTyped = false;
    };

    for (let step = 0; step < 12; step++) {
      const window = windows[next(2)] as Writer;
      [write, write, save, (one: Writer) => meet(one, false)][next(4)]?.(window);
    }
    for (const window of [...windows, ...windows]) save(window);
    for (const window of windows) meet(window, false);
    const [one, other] = windows.map(({ content }) => rowOf(content));
    // The seed stands on both sides so that a failure names the run to repeat.
    expect([seed, other]).toEqual([seed, one]);
    expect([seed, ...claimsOf(server).filter((claim) => !written.has(claim))]).toEqual([seed]);
    // Compared as sorted lists, so a section that was lost, doubled or brought back after its
    // removal shows up.
    expect([seed, ...byPlace(server).map(nameOf).sort()]).toEqual([seed, ...[...kept].sort()]);
  }
});
