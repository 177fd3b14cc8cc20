/**
 * A hand with a mouse in a visit that is written already: clicks anywhere in and beside the text, double clicks, drags,
 * keys that move, select and change places, then one key that writes or deletes. What is typed has to stand where the
 * caret was seen, a key may delete what was seen selected, and nothing else changes.
 */
import type { Page } from "playwright-core";
import type { DekurzJSON, SectionEntry } from "../shared/types/record.ts";
import { Keyboard } from "./keyboard.ts";
import { openPractice, type PracticeWindow } from "./practice.ts";
import { randomFrom } from "./random-hands.ts";

/**
 * A field is given either as bare text, which may hold markup, or as text together with the props
 * of a chosen value.
 */
type Values = { [field: string]: string | { value: string; props: object } };

const chosen = (value: string, props: object) => ({ value, props });
/** As practices have them: values of one line, choices, free text, empty fields between them, and defaults out of sight. */
const pool: [code: string, values: Values][] = [
  ["t", { t: "Bolesti hlavy od rána.<br>" }],
  ["t", { t: "Kašle tri dni.<br>Bez teploty, <b>pije málo</b>.<br>" }],
  ["s", { s: "Prichádza na kontrolu." }],
  ["o", { o: "Hrdlo pokojné, dýchanie čisté." }],
  ["zfp", { sys: "140", diast: "90", pulse: "72", weight: "81", height: "178", bmi: "25,57" }],
  ["zfp", { sys: "120", diast: "80" }],
  ["vd", { id: chosen("[I10] Primárna hypertenzia", { id: "I10", idClassid: "diagnoza" }) }],
  ["vv", { id: chosen("[62] Cielené vyšetrenie", { id: "62", idClassid: "vykon" }), count: "1" }],
  [
    "r",
    {
      id: chosen("[94156] PARALEN 500", { id: "94156", idClassid: "liek", propDpl: 1.25, propCena: 2.4 }),
      schedule: "1-0-1",
      qty: "2",
    },
  ],
  [
    "td",
    {
      id: chosen("[J45.0] Alergická astma", { id: "J45.0", idClassid: "diagnoza" }),
      from: chosen("28.11.2025", { propValue: "2025-11-27T23:00:00.000Z" }),
      dispenzarizacia: chosen("áno", { propValue: 1 }),
    },
  ],
  ["pn", { date: chosen("04.01.2027", { propValue: "2027-01-03T23:00:00.000Z" }) }],
  ["ekg", { rytmus: "SR", fr: "72", zaver: "V norme" }],
  ["odp", { odp: "Pokoj, tekutiny, kontrola o týždeň." }],
];

/**
 * Brings the picked parts into the stored form, where sections are grouped by code. Parts "t",
 * "s", "t" give two entries under "t", with ids 1 and 3 and orders 0 and 2, and one under "s" with
 * id 2 and order 1.
 */
function visitOf(parts: typeof pool): DekurzJSON {
  const data: DekurzJSON = {};
  for (const [order, [type, values]] of parts.entries()) {
    // A bare string gets empty props, so that each field has the same shape.
    const value = Object.entries(values).map(([name, one]) => [
      name,
      typeof one === "string" ? { value: one, props: {} } : one,
    ]);
    const section = { id: order + 1, order, props: { type }, value: Object.fromEntries(value) };
    // Sections of the same code share one array, and `order` alone still tells where each stood
    // among the parts.
    data[type] = [...(data[type] ?? []), section as SectionEntry];
  }
  return data;
}

/**
 * One field as it looked at one moment. The judges find it again in a later look by `key`, and
 * take it as changed when its text or its codes differ.
 */
interface SeenField {
  /** Section and field. */
  key: string;
  section: string;
  text: string;
  /** What the value is beside its text. */
  codes: string;
  /**
   * The first class that begins with "Field". It serves the messages; no verdict depends on it.
   */
  kind: string;
  isFree: boolean;
  /**
   * False for a field that is locked or readonly, or whose kind refuses to be overridden. A key
   * typed there may go without effect, but then a message has to show.
   */
  takesText: boolean;
  /** A value that a calculation may change with its neighbours. */
  isOwn: boolean;
}

/**
 * A snapshot of the page at one moment, as plain data. The judges compare two or more of them and
 * never ask the page again, so whatever a verdict needs has to be gathered here.
 */
interface Seen {
  fields: SeenField[];
  sections: string[];
  /** Letters that are seen selected. */
  selected: { key: string; from: number; to: number }[];
  /** The selection is one of whole sections: these. */
  whole: string[];
  /**
   * Missing when neither end of the selection stands in a field. `at` counts characters from the
   * start of the field.
   */
  caret: { key: string; at: number } | undefined;
  /** What has the focus: the record, another place that takes text, or nothing. */
  focus: "record" | "other" | "none";
  /**
   * Text of the editor's message, empty when there is none. It tells a refused key from one that
   * vanished without a sign.
   */
  bubble: string;
  /**
   * The record as the editor itself would give it away, to prove that a typed sign is in the data
   * as well as on the screen.
   */
  stored: string;
}

/** What somebody sees who looks at the screen, read without the editor's help. */
const look = (page: Page): Promise<Seen> =>
  page.evaluate(() => {
    const { editor } = window.ui["getVmRef"]("session").wrapper;
    const root: HTMLElement = editor.elEdit;
    const sections = [...root.querySelectorAll<HTMLElement>("section")];
    const idOf = (section: Element | null) => section?.getAttribute("data-x-id") ?? "";
    const elements = [...root.querySelectorAll<HTMLElement>("section div[data-name]")];
    const keyOf = (field: Element) => `${idOf(field.closest("section"))}.${field.getAttribute("data-name")}`;
    // Zero-width characters take no room on the screen. Without this, a field that holds nothing
    // else would count as one with text.
    const plain = (text: string | null) => (text ?? "").replace(/[\u200b\u2060]/g, "");
    const selection = getSelection();
    const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
    // Counts characters from the start of the field to a point in it, through nested elements. In
    // "Bez <b>pije</b>" a point after "pi" gives 6, though its offset in its own text node is 2.
    const lengthTo = (field: Element, node: Node, offset: number) => {
      const before = document.createRange();
      before.selectNodeContents(field);
      before.setEnd(node, offset);
      return before.toString().length;
    };
    // Cuts the selection into one piece for each field that it touches. A collapsed range gives no
    // pieces, so the judges fall back on the caret.
    const selected = elements.flatMap((field) => {
      if (!range || range.collapsed || !range.intersectsNode(field)) return [];
      const part = document.createRange();
      part.selectNodeContents(field);
      // When the field's very beginning lies in the range, the piece starts there. Otherwise the
      // range begins somewhere inside the field, and the piece starts where the range does.
      if (range.comparePoint(field, 0) === 0) part.setStart(field, 0);
      else if (field.contains(range.startContainer)) part.setStart(range.startContainer, range.startOffset);
      if (field.contains(range.endContainer)) part.setEnd(range.endContainer, range.endOffset);
      // A field that is out of sight has no boxes with an area. Its text may lie in the range, but
      // nobody sees it selected, so it does not count.
      const isSeen = [...part.getClientRects()].some(({ width, height }) => width > 0.5 && height > 0.5);
      const from = lengthTo(field, part.startContainer, part.startOffset);
      const to = from + part.toString().length;
      return isSeen && plain(part.toString()) ? [{ key: keyOf(field), from, to }] : [];
    });
    const around = (node: Node | null) =>
      (node instanceof Element ? node : node?.parentElement)?.closest<HTMLElement>("div[data-name]");
    // Sections as wholes are selected from their icons on.
    const start = range?.collapsed === false ? range.startContainer : undefined;
    const isWhole = (start instanceof Element ? start : start?.parentElement)?.closest("aside");
    // Where nothing is seen selected, the end that stands in a field is the caret's place.
    const ends = selection ? [selection.anchorNode, selection.focusNode] : [];
    // The anchor is asked first, then the focus. An end in the white between fields is passed
    // over, and the offset below has to be taken from the same end.
    const node = ends.find((one) => root.contains(one) && around(one));
    const offset = node === selection?.anchorNode ? selection?.anchorOffset : selection?.focusOffset;
    const atCaret = node && around(node);
    const { activeElement } = document;
    const isTyped = activeElement?.matches("input, textarea, select, [contenteditable=true]");
    return {
      fields: elements.map((field) => {
        // The editor is asked just for the rules of the field. If it knows no kind for it, the
        // field counts as one that takes text and has a value of its own.
        const kind = editor.kinds.fieldOf(field);
        const isLocked = field.matches(".readonly, .locked");
        return {
          key: keyOf(field),
          section: idOf(field.closest("section")),
          text: plain(field.textContent),
          codes: field
            .getAttributeNames()
            .filter((name) => /^data-(?:id|prop)/.test(name))
            .map((name) => `${name}=${field.getAttribute(name)}`)
            .join(),
          kind: field.className.split(" ").find((name) => name.startsWith("Field")) ?? "",
          isFree: field.classList.contains("FieldHtml"),
          takesText: !isLocked && kind?._allowUserOverride !== false,
          isOwn: !isLocked && !kind?._calcFn,
        };
      }),
      sections: sections.map((section) => `${idOf(section)}:${section.dataset["type"]}`),
      selected,
      whole: isWhole ? editor.getSelectedSections().map(idOf) : [],
      caret: atCaret ? { key: keyOf(atCaret), at: lengthTo(atCaret, node!, offset!) } : undefined,
      focus: activeElement === root ? "record" : isTyped ? "other" : "none",
      bubble: document.getElementById("editor-message")?.textContent ?? "",
      stored: JSON.stringify(editor.toJSON()),
    } as Seen;
  });

/** What the hand has told of the place: a field that it pointed at, none so far, or one that the program gave back. */
interface Choice {
  /**
   * Set by a click in a field without a drag. A typed sign must then land in this very field.
   * Later keys that make a new choice drop it.
   */
  field?: string;
  /** Nothing where either would do, as when the selected value was selected once more. */
  isChosen: boolean | undefined;
  /**
   * True after a click on a section's name, and after Escape has led back from another place.
   * Digits may then go into a value that nobody chose, and a key may delete there, while letters
   * may not replace it.
   */
  isBack?: boolean;
}

const fieldsBy = (seen: Seen) => new Map(seen.fields.map((field) => [field.key, field]));
/**
 * From "3.sys" it takes "3".
 */
const sectionOf = (key: string) => key.split(".")[0]!;

interface Change {
  changed: { before: SeenField; after: SeenField }[];
  added: string[];
  removed: string[];
}

/**
 * Compares fields by key and sections by id and code. A field that is missing later is not listed
 * as changed, since its section shows up under `removed`; fields of a new section are found
 * through `added`.
 */
function changeBetween(before: Seen, after: Seen): Change {
  const now = fieldsBy(after);
  const changed = before.fields.flatMap((one) => {
    const other = now.get(one.key);
    const isSame = !other || (other.text === one.text && other.codes === one.codes);
    return isSame ? [] : [{ before: one, after: other }];
  });
  return {
    changed,
    added: after.sections.filter((section) => !before.sections.includes(section)),
    removed: before.sections.filter((section) => !after.sections.includes(section)),
  };
}

const isNothing = ({ changed, added, removed }: Change) =>
  !changed.length && !added.length && !removed.length;

/**
 * Caret and selection as one string, so that two looks can be compared by value.
 */
const placeOf = ({ caret, selected }: Seen) => JSON.stringify([caret, selected]);

const told = ({ changed, added, removed }: Change) =>
  [
    ...changed.map(
      ({ before, after }) => `${before.key} (${before.kind}) "${before.text}" → "${after.text}"`,
    ),
    ...added.map((section) => `new ${section}`),
    ...removed.map((section) => `without ${section}`),
  ].join(", ") || "nothing changed";

/**
 * Decides whether a typed sign did what the screen promised, and returns a message if not. The
 * order matters: first where the focus was, then a sign without effect, then lost sections, then a
 * new line, and last the one field that may have changed. Each later step relies on the earlier
 * ones having returned.
 */
function judgeTyped(sign: string, before: Seen, after: Seen, choice: Choice): string | undefined {
  const change = changeBetween(before, after);
  const { changed, added, removed } = change;
  const isSame = isNothing(change);
  // With the focus in a search line or a question, the sign belongs there, and the record has to
  // stay as it was.
  if (before.focus === "other") return isSame ? undefined : `typed elsewhere, but ${told(change)}`;
  if (before.focus === "none") return `lost, as nothing has the focus: ${told(change)}`;
  const keys = new Set(before.selected.map(({ key }) => key));
  // Letters selected in one field make that field the place; with none selected it is the caret's
  // field. A selection over several fields, or letters within a selection of whole sections, has
  // no single place.
  const place =
    keys.size === 1 && !before.whole.length ? [...keys][0] : keys.size ? undefined : before.caret?.key;
  const field = place === undefined ? undefined : fieldsBy(before).get(place);
  if (isSame) {
    // Also true when there is no single place, so a selection over several fields may refuse the
    // sign. Either way the refusal needs a visible message.
    const isRefused = !field?.takesText;
    if (!isRefused) return `lost in ${place}`;
    return after.bubble
      ? undefined
      : `vanished without a sign in ${place ?? "a selection over several fields"}`;
  }
  // Typing may replace text, but it may not take a whole section away.
  if (removed.length) return told(change);
  if (!after.stored.includes(sign)) return `not stored: ${told(change)}`;
  // A sign may open a new line if nobody chose a place. The line has to be the only new section,
  // stand last, and hold the sign and nothing more, with no other field changed.
  const [line] = added;
  if (line) {
    const isAlone = added.length === 1 && !changed.length && line === after.sections.at(-1);
    const text = after.fields.filter(({ section }) => section === line.split(":")[0]).map(({ text }) => text);
    // The texts are joined with commas, so a second field in the new section fails the comparison
    // even when it is empty.
    if (!isAlone || text.join() !== sign) return told(change);
    return choice.isChosen ? `a new line, though ${place} was chosen` : undefined;
  }
  const [only] = changed;
  if (changed.length !== 1 || !only) return told(change);
  // An empty field in the last section is as good as a new line when nobody chose a place, even if
  // the caret was seen elsewhere.
  const isNewLine = !only.before.text && only.before.section === before.sections.at(-1)!.split(":")[0];
  if (!choice.isChosen && isNewLine && only.after.text === sign) return undefined;
  if (only.before.key !== place) return `not where the caret was seen, in ${place}: ${told(change)}`;
  if (choice.field && only.before.key !== choice.field)
    return `not in the clicked ${choice.field}: ${told(change)}`;
  // A stored value is not to be overwritten by someone who did not choose it. Free text and empty
  // fields are exempt. The test is for `false` exactly: `undefined` means that either outcome
  // would do.
  if (
    choice.isChosen === false &&
    !only.before.isFree &&
    only.before.text &&
    !(choice.isBack && /\d/.test(sign))
  )
    return `nobody chose ${place}: ${told(change)}`;
  const { text } = only.before;
  // Without a selection both ends are the caret, and the sign is inserted. With one, it takes the
  // place of the letters: "140" with 1 to 3 selected and "73" typed is expected to become "173".
  const [from, to] = before.selected[0]
    ? [before.selected[0].from, before.selected[0].to]
    : [before.caret!.at, before.caret!.at];
  const expected = text.slice(0, from) + sign + text.slice(to);
  // Blanks are left out of the comparison, so a space that moves or goes at the edge of the sign
  // is no fault.
  const isBlankMoved = only.after.text.replace(/\s/g, "") === expected.replace(/\s/g, "");
  return isBlankMoved ? undefined : `expected "${expected}": ${told(change)}`;
}

/**
 * The counterpart of `judgeTyped` for Backspace and Delete. It sets an upper limit: a key may
 * delete less than was selected, or nothing at all as long as something had the focus, but not
 * more.
 */
function judgeDeleted(before: Seen, after: Seen, choice: Choice): string | undefined {
  const change = changeBetween(before, after);
  const { changed, removed } = change;
  if (!changed.length && !removed.length) {
    return before.focus === "none" ? "lost, as nothing has the focus" : undefined;
  }
  if (before.focus === "other") return `elsewhere, but ${told(change)}`;
  const keys = [...new Set(before.selected.map(({ key }) => key))];
  const isOver = before.whole.length > 0 || keys.length > 1;
  if (isOver) {
    const ids = before.sections.map((section) => section.split(":")[0]!);
    const seen = [...keys.map(sectionOf), ...before.whole].map((id) => ids.indexOf(id));
    // Everything from the first selected section to the last may change, including those between
    // that show no selected letters. With selected sections at places 1 and 3, those at 1, 2 and 3
    // are allowed.
    const inside = ids.slice(Math.min(...seen), Math.max(...seen) + 1);
    const stray = removed.filter((section) => !inside.includes(section.split(":")[0]!));
    const others = changed.filter((one) => !inside.includes(one.before.section));
    return stray.length || others.length ? `more than was selected: ${told(change)}` : undefined;
  }
  // From here on the selection lies in one field at most, and that is no reason for a section to
  // go.
  if (removed.length) return `a section goes: ${told(change)}`;
  const place = keys[0] ?? before.caret?.key;
  // Other fields may change along with the place only if they are in the same section and have no
  // value of their own, as one that is calculated.
  const others = changed.filter((one) => one.before.key !== place);
  // What is worked out from a value goes with it.
  if (others.some((one) => one.before.isOwn || one.before.section !== sectionOf(place ?? "")))
    return told(change);
  const only = changed.find((one) => one.before.key === place);
  if (!only) return told(change);
  // After a return from a name or from a search, deleting is accepted even if nobody chose the
  // value.
  if (choice.isChosen === false && !choice.isBack && !only.before.isFree)
    return `nobody chose ${place}: ${told(change)}`;
  // A value that takes no typed text can only go as a whole; a part of it left behind is a fault.
  if (!only.before.takesText) return only.after.text ? told(change) : undefined;
  // As many letters as were selected, or one where there was just a caret. With 2 to 5 selected, a
  // loss of three passes and a loss of four does not.
  const most = before.selected[0] ? before.selected[0].to - before.selected[0].from : 1;
  const gone = only.before.text.length - only.after.text.length;
  return gone > most ? `${gone} letters instead of ${most}: ${told(change)}` : undefined;
}

/** One step back leads to what stood there before, or to the empty line that has come with the first sign. */
function judgeUndone(before: Seen, after: Seen, undone: Seen, redone: Seen): string | undefined {
  const back = changeBetween(before, undone);
  // Fields of sections that are still there after the step back but were not there before the
  // writing.
  const lines = undone.fields.filter(({ section }) =>
    back.added.some((one) => one.startsWith(`${section}:`)),
  );
  // An empty line may stay only if the writing itself had added a section. `every` is also true
  // for a section without fields.
  const isEmptyLine = lines.every(({ text }) => !text) && changeBetween(before, after).added.length > 0;
  if (!isNothing(back) && !(isNothing({ ...back, added: [] }) && isEmptyLine)) return `undone: ${told(back)}`;
  const from = before.whole.length ? undefined : (before.selected[0]?.key ?? before.caret?.key);
  const to = undone.caret?.key;
  // The caret may move within its section. It is compared only when it stands in a field that
  // existed before, so the empty line that may remain raises no complaint.
  const isElsewhere = from && to && fieldsBy(before).has(to) && sectionOf(from) !== sectionOf(to);
  if (isElsewhere) return `undone: the caret goes from ${from} to ${to}`;
  // The step forward has to restore exactly what the writing had led to, not something near it.
  const again = changeBetween(after, redone);
  return isNothing(again) ? undefined : `redone: ${told(again)}`;
}

/** A stored value changes by its own keys alone; a double click changes what it switches through. */
function judgeSteps(before: Seen, after: Seen, switched: Set<string>): string | undefined {
  // Runs over all steps before the writing at once, from the opened visit to the last look. New
  // sections are not counted, and neither are calculated values or those that were switched by a
  // double click.
  const change = changeBetween(before, after);
  const changed = change.changed.filter(({ before: { key, isOwn } }) => isOwn && !switched.has(key));
  // A section may vanish while it is empty. It counts as lost when one of its own values had text.
  const removed = change.removed.filter((section) =>
    before.fields.some(({ section: id, text, isOwn }) => id === section.split(":")[0] && text && isOwn),
  );
  const faults = { changed, removed, added: [] };
  return changed.length || removed.length ? `before any writing: ${told(faults)}` : undefined;
}

/**
 * The result of one row. An empty `faults` means that it passed; `row` is what a reader needs to
 * repeat it by hand.
 */
export interface CaretOutcome {
  seed: number;
  /** The visit, and what the hand did. */
  row: string;
  faults: string[];
}

/**
 * All rows share one window and one mouse, so a call of `run` has to end before the next one
 * begins.
 */
export interface Carets {
  run(seed: number): Promise<CaretOutcome>;
  close(): Promise<void>;
}

/** What is typed into a document's number is none of those that follow each other. */
const isOfNumbers = /api\/sequences\?/;

/**
 * The keys for moving, selecting and changing places, each equally likely. `run` tells the last
 * group apart by the name of the key, so a new key that moves sections needs a look at its pattern
 * too.
 */
const moves = [
  ...["ArrowLeft", "ArrowRight", "ArrowUp", "ArrowDown", "Home", "End", "Tab", "Shift+Tab"],
  ...["Shift+ArrowLeft", "Shift+ArrowRight", "Shift+ArrowUp", "Shift+ArrowDown", "Shift+Home", "Shift+End"],
  ...["Control+ArrowLeft", "Control+ArrowRight", "Control+Shift+ArrowLeft", "Control+Shift+ArrowRight"],
  ...["Control+ArrowUp", "Control+ArrowDown", "Alt+o", "Control+a"],
];

/** What lies under a press. Lines move, as sections unfold when they are entered. */
interface Pressed {
  /**
   * The key of a field, the text of a caption, "white" for the rest of the record, or "outside". A
   * press outside leaves the choice as it was.
   */
  name: string;
  field?: string;
  /** Whether a click there chooses a place: a field or its caption. */
  isChosen: boolean;
  /** A section's name leads to its first value; who clicks it may only mean the section. */
  isName: boolean;
  isSwitch: boolean;
}

declare global {
  interface Window {
    /**
     * Written by the listener of `notePresses` at each first press, and read by `run` once the
     * mouse is up again.
     */
    pressed: Pressed;
  }
}

/**
 * Puts a listener into the page, where it stays until the page is loaded anew. It notes the target
 * at the moment of the press, before the editor can answer.
 */
const notePresses = (page: Page): Promise<void> =>
  page.evaluate(() => {
    const note = ({ target, detail }: MouseEvent): void => {
      // The second and third press of a series may hit something else, as the first has already
      // moved the lines. What the hand aimed at is what lay under the first.
      if (detail > 1) return;
      const hit = target as Element;
      const field = hit.closest<HTMLElement>("div[data-name]");
      const caption = hit.closest("label");
      // The same form as the keys in `look`, section id and field name, so that a choice can be
      // compared with a seen field.
      const key =
        field && `${hit.closest<HTMLElement>("section[data-type]")?.dataset["xId"]}.${field.dataset["name"]}`;
      const isName = caption?.matches(".section-label") === true;
      window.pressed = {
        name: key ?? (hit.closest(".record-text") ? (caption?.textContent ?? "white") : "outside"),
        ...(key && { field: key }),
        isChosen: Boolean(field || caption) && !isName,
        isName,
        isSwitch: /FieldSwitch|FieldBool/.test(field?.className ?? ""),
      };
    };
    // It listens in the capture phase on the window, so that it comes before the handlers of the
    // elements below and cannot be stopped by them.
    addEventListener("mousedown", note, true);
  });

/** Somewhere that can be seen: in a field, on a caption, in the white beside a line or below all, on the patient's name. */
const aim = (page: Page, numbers: number[]): Promise<[x: number, y: number] | undefined> =>
  page.evaluate(([kind = 0, which = 0, across = 0, down = 0]) => {
    // All points are measured against the visible part of the record, since the mouse can hit only
    // what is on the screen.
    const view = document.querySelector<HTMLElement>(".session .record-text")!.getBoundingClientRect();
    const root = document.querySelector<HTMLElement>(".session .dekurz")!;
    const pick = (selector: string) => {
      // Leaves out what is hidden or tiny, and what is cut off at the upper or lower edge of the
      // view.
      const all = [...root.querySelectorAll<HTMLElement>(selector)].filter((element) => {
        const { width, height, top, bottom } = element.getBoundingClientRect();
        return width > 4 && height > 4 && top > view.top && bottom < view.bottom;
      });
      // `which` runs from 0 to just below 1 and so picks each candidate alike. With no candidate
      // the result is undefined, and `run` skips the step.
      return all[Math.floor(which * all.length)]?.getBoundingClientRect();
    };
    // A point inside the box, a little away from its edges. In a box 100 wide that begins at 50,
    // `across` 0.5 gives 51 + 49 = 100.
    const within = (box: DOMRect | undefined) =>
      box && [box.left + 1 + across * (box.width - 2), box.top + 2 + down * (box.height - 4)];
    // In the right part of a section, from 60 percent of the way to the view's edge, and at the
    // height of its first line.
    const beside = () => {
      const line = pick("section");
      const left = line && line.left + (0.6 + across * 0.4) * (view.right - 30 - line.left);
      return line && [left!, line.top + 4 + down * 12];
    };
    // Between the end of the last section and the lower edge. If less than 12 pixels are left
    // there, no point is given.
    const below = () => {
      const bottom = Math.max(view.top, root.lastElementChild?.getBoundingClientRect().bottom ?? 0);
      const y = bottom + 6 + down * (view.bottom - bottom - 10);
      return bottom < view.bottom - 12 ? [view.left + 10 + across * (view.width - 40), y] : undefined;
    };
    const anywhere = () => [
      view.left + 3 + across * (view.width - 25),
      view.top + 3 + down * (view.height - 8),
    ];
    // Each number is the upper end of a share, so the order has to rise. `kind` 0.55 passes the
    // first entry and hits a caption; half of all draws go to fields and a twentieth to the
    // patient's name.
    const places: [upTo: number, point: () => number[] | undefined][] = [
      [0.5, () => within(pick("section div[data-name]"))],
      [0.6, () => within(pick("section label"))],
      [0.75, beside],
      [0.87, below],
      [0.95, anywhere],
      [1, () => within(document.querySelector(".patient-header h2")?.getBoundingClientRect())],
    ];
    const [x, y] = places.find(([upTo]) => kind < upTo)?.[1]() ?? [];
    const hit = x === undefined || y === undefined ? null : document.elementFromPoint(x, y);
    // Icons, buttons and links would start actions of their own and are not aimed at. Points have
    // to lie in the record, except for the last share, whose target is outside it.
    const isThere = hit && !hit.closest("aside, button, a") && (kind >= 0.95 || hit.closest(".record-text"));
    return isThere ? [x!, y!] : undefined;
  }, numbers);

export async function openCarets(): Promise<Carets> {
  const practice = await openPractice();
  // What `tsx` compiles asks for it.
  const doctor: PracticeWindow = await practice.openWindow("doktor", (page) =>
    page.addInitScript("globalThis.__name = (value) => value"),
  );
  const { page } = doctor;
  const { mouse } = page;
  // Lets plain time pass, without asking the page for anything.
  const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
  await doctor.open(practice.patients[0]!.id);
  await notePresses(page);

  /** As a visit that was written half and is opened again. */
  const open = async (visit: DekurzJSON): Promise<void> => {
    // Loads a visit in place of the one before. The new data is written first, then the editor is
    // set from the text that results, and only then is its content pushed to the model.
    await page.evaluate((data) => {
      const view = window.ui["getVmRef"]("session");
      const { wrapper, armed } = view;
      (document.activeElement as HTMLElement | null)?.blur();
      view.write(data, armed.sessionId, true);
      const html = wrapper.getValue(armed.sessionId);
      // Each symbol is unequal to all others, so every visit gets a record key of its own even
      // though the session id stays the same.
      wrapper.setValue(html, armed.sessionId, { recordKey: Symbol("a visit"), skipFocus: true });
      wrapper.focus();
      // Otherwise what the visit before has stored would be written over it.
      view.known = "";
      view.pushEditorToModel();
    }, visit);
    await wait(10);
  };

  /** Questions and the search line that a click has opened are left as they came. */
  const isBackFromSearch = async (): Promise<boolean> => {
    // Escape is pressed only when another place takes the text. The answer tells `run` that the
    // hand did more than it had drawn, and that nobody has chosen a place now.
    if ((await look(page)).focus !== "other") return false;
    await page.keyboard.press("Escape");
    await wait(30);
    return true;
  };

  return {
    async run(seed) {
      // All that the hand does is drawn from this one source, in a fixed order. Another draw in
      // between would change what every later draw of the same seed means.
      const random = randomFrom(seed);
      const upTo = (end: number) => Math.floor(random() * end);
      // One to five sections, of which the same one may come more than once.
      const parts = Array.from({ length: 1 + upTo(5) }, () => pool[upTo(pool.length)]!);
      // Of several "zfp" the first is kept; other codes may repeat.
      const once = parts.filter(
        ([code], at) => code !== "zfp" || parts.findIndex(([one]) => one === code) === at,
      );
      // A click or a key of the row before may have led away from the visit.
      if (page.url().includes("patient/session") === false) await doctor.open(practice.patients[0]!.id);
      await page.keyboard.press("Escape");
      await open(visitOf(once));
      // The state against which `judgeSteps` later measures everything that happened before the
      // writing.
      const opened = await look(page);
      const steps: string[] = [once.map(([code]) => code).join(" ")];
      const faults: string[] = [];
      const switched = new Set<string>();
      let choice: Choice = { isChosen: false };
      // The last look at which the record had the focus. It is needed when the focus is gone by
      // the time of writing.
      let written: Seen | undefined = opened.focus === "record" ? opened : undefined;

      // None to three steps. The number is drawn once, at the start of the loop.
      for (let count = upTo(4); count > 0; count--) {
        const way = random();
        if (way < 0.6) {
          const point = await aim(page, [random(), random(), random(), random()]);
          // Nothing suitable is on the screen: the step is used up and does not appear in the row.
          if (!point) continue;
          // One press in half of the draws, two in a third, three in a sixth.
          const presses = [1, 1, 1, 2, 2, 3][upTo(6)]!;
          // A drag in a quarter of the cases. If no end point is found, the presses are made as
          // plain clicks.
          const end = random() < 0.25 ? await aim(page, [random(), random(), random(), random()]) : undefined;
          await mouse.move(...point);
          if (end) {
            await mouse.down();
            // The way is made in two moves, so that the page sees the mouse travel while the
            // button is down.
            await mouse.move(...end, { steps: 2 });
            await mouse.up();
          } else {
            for (let clickCount = 1; clickCount <= presses; clickCount++) {
              // The rising count makes the browser take the presses as one double or triple click,
              // not as separate clicks.
              await mouse.down({ clickCount });
              await mouse.up({ clickCount });
            }
          }
          const { name, field, isChosen, isName, isSwitch } = await page.evaluate(() => window.pressed);
          steps.push(end ? `${name} dragged to ${end.map(Math.round).join()}` : `${presses}× ${name}`);
          // A single click or a drag is not expected to switch anything, so only repeated clicks
          // excuse a changed value.
          if (isSwitch && !end && presses > 1) switched.add(field!);
          // A drag that begins beside all fields leaves open whether a place was chosen, hence
          // `undefined` and not `false`. It also names no field, since it may end in another one.
          if (name !== "outside")
            choice = end
              ? { isChosen: isChosen || undefined, isBack: isName }
              : { isChosen, isBack: isName, ...(field && { field }) };
        } else {
          const key = moves[upTo(moves.length)]!;
          const before = await look(page);
          // From a name that was selected, Tab leads on to the patient's buttons.
          if (before.focus !== "record" && key.endsWith("Tab")) continue;
          await new Keyboard(page).press(key);
          const after = await look(page);
          steps.push(key);
          // These keys change places in the record, and the caret has to travel along in its
          // field. They leave the choice untouched.
          if (/^Control\+Arrow(Up|Down)/.test(key)) {
            const isKept = before.whole.length || before.selected.length > 1 || before.focus !== "record";
            // Letters may be selected in one text alone, though the hand began at the end of another.
            const from = before.selected[0]?.key ?? before.caret?.key;
            if (!isKept && from !== after.caret?.key)
              faults.push(`${key}: the caret goes from ${from} to ${after.caret?.key}`);
          } else if (before.focus === "record") {
            // Where nothing is selected yet, a selection still begins where the caret was.
            const isBegun =
              /Shift\+(Arrow|Home|End)/.test(key) && !after.selected.length && !before.whole.length;
            if (isBegun && before.caret?.key !== after.caret?.key)
              faults.push(`${key}: the caret goes from ${before.caret?.key} to ${after.caret?.key}`);
            // A key that moves the caret or the selection counts as a choice of the new place. One
            // that moves nothing leaves the matter open, unless a place was chosen before and the
            // key has no Shift.
            const isMoved = placeOf(before) !== placeOf(after);
            // At the end of the record, an arrow chooses the value on which it stands.
            choice = {
              isChosen: isMoved || (key.includes("Shift") ? undefined : choice.isChosen || undefined),
            };
          }
        }
        // Nobody sees where the caret is before the page has drawn it.
        await new Keyboard(page).pause([5, 10, 20, 450][upTo(4)]!);
        const now = await look(page);
        // Noted before Escape is pressed, as the place in the record that was last seen.
        if (now.focus === "record") written = now;
        if (await isBackFromSearch()) {
          steps.push("Escape");
          choice = { isChosen: false, isBack: true };
        }
      }
      const now = await look(page);
      // A name that was selected elsewhere, to be copied: whoever writes on means the text.
      const { selected, whole, caret, focus } = now.focus === "none" ? (written ?? now) : now;
      const before: Seen = { ...now, selected, whole, caret, focus };
      const early = judgeSteps(opened, before, switched);
      if (early) faults.push(early);
      // Three in seven are letters, two in seven digits, and one each Backspace and Delete. Digits
      // matter because a value may accept them where it refuses letters.
      const key = ["q", "q", "q", "7", "7", "Backspace", "Delete"][upTo(7)]!;
      const isTyped = key.length === 1;
      // A sentence, not a letter: the second sign follows the first.
      const text = isTyped ? (key === "q" ? "qx" : "73") : key;
      if (isTyped) await page.keyboard.type(text);
      else await page.keyboard.press(key);
      await wait(15);
      const after = await look(page);
      const fault = isTyped ? judgeTyped(text, before, after, choice) : judgeDeleted(before, after, choice);
      if (fault) faults.push(fault);
      steps.push(text);
      // Undo is tried only if the writing changed something; otherwise it would take back an
      // earlier step, and the comparison would mean nothing.
      if (!isNothing(changeBetween(before, after))) {
        const hands = new Keyboard(page);
        await hands.press("Control+z").pause(15);
        const undone = await look(page);
        await hands.press("Control+Shift+z").pause(15);
        const unsteady = judgeUndone(before, after, undone, await look(page));
        if (unsteady) faults.push(unsteady);
      }
      // Faults that the window has gathered are taken out of its list, so that they are reported
      // with this row and not again with the next.
      return {
        seed,
        row: steps.join(" | "),
        faults: [...faults, ...doctor.faults.splice(0).filter((fault) => !isOfNumbers.test(fault))],
      };
    },
    close: () => practice.close(),
  };
}
