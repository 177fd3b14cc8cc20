/**
 * What is typed goes where the hand meant it. While work that a key has started is under way, the keys after it wait in
 * one line: commands and letters, in their order. When it has ended, they are given back one by one, each as if it were
 * pressed just then; one that starts new work stops the line again.
 *
 * Whoever does such work calls `holdKeys` in the turn of the key itself: behind an `await`, the next key has slipped
 * through. A workflow gets the same by `holding` of `sagas/saga-helpers.ts`.
 */
import { nextTick, shallowRef, watch } from "vue";
import { isModifierKey } from "../../../shared/keys.ts";
import { accentOf, compose, endComposition, isComposing, isLone, join } from "./composed-sign.ts";
import { openDialogs } from "./dialogs.ts";
import { isFocusFree } from "./focus.ts";
import {
  type HeldKey,
  isComposed,
  isPasting,
  isSilent,
  isText,
  isWriting,
  pressKey,
  repeats,
} from "./press-key.ts";
import { learnPace, restAfterTyping } from "./typing-pace.ts";
import { actionDropdownActive } from "./ui-state.ts";

/** Where the waiting keys go when the work has ended. */
export interface Goal {
  /** What was asked for is still shown. */
  isOpen(): boolean;
  /** Has the focus before the next key is given; nothing while it is still to come. */
  place(): HTMLElement | null | undefined;
  /** Nobody can have meant it yet: letters and Enter before the next command are dropped. */
  isUnseen?: boolean;
}

/** From here on the wheel is shown, and Escape doesn't wait any more. */
const longestSilence = 2000;
/** Who has waited for a window to close has had this part of a rest. An earlier key was under way before. */
const restWhileWaiting = 3 / 7;
/** When no key comes for so long behind such a window, a number belongs to the patient who is open. */
const longestCall = 5000;
/** Nothing takes longer to draw itself. A place that doesn't come by then must not lock the keyboard. */
const longestDrawing = 8000;
/** So long a sign waits for a text, where nothing of the page has the focus. */
const longestSearch = 2000;
/** Who sees something open needs so long for his next key. An earlier one was under way before. */
const shortestGlance = 400;
/** Behind that glance, who has stopped typing has also read what a question says. */
const shortestReading = 600;

const hasPage = typeof window !== "undefined" && typeof document !== "undefined";
/** As the browser stamps the keys: a busy page hears of them much later. */
const now = (): number => new Event("now").timeStamp;
const rest = (milliseconds = 0): Promise<void> => new Promise((resolve) => setTimeout(resolve, milliseconds));

// The line

let keys: HeldKey[] = [];
/** The key that writes the next sign, which comes with an event of its own. */
let pressed: { code: string; shiftKey: boolean; accent: string } | undefined;
let isSignDue = false;
/** The clipboard's content comes in the same way. */
let pasting: HeldKey["key"] | undefined;
/** It waits for its letter. */
let accent = "";
const works = new Set<object>();
/** The work inside which the others run: it names the goal. */
let outermost: object | undefined;
let goal: Goal | undefined;
/** The work has ended, and its place is still to come. */
let isArriving = false;
let isGiving = false;
/** The last one that was given back. */
let given: HeldKey | undefined;
/** Knows the keys that are meant for what is there. */
type Lost = (event: KeyboardEvent) => boolean;
/**
 * Whose sentence is being typed. Behind a rest or a click it is nobody's yet, and the next key decides: it is the line's
 * when a key has to wait, a question's when that is answered. A lost one is typed for what has gone, or has not come: its
 * keys are dropped until one that is known to be none of it.
 */
let sentence: "line" | "question" | Lost | undefined;
const isLost = (): boolean => typeof sentence === "function";
/** The line was dropped then, with all keys that were pressed before. */
let droppedAt = Number.NEGATIVE_INFINITY;
/** When the last key was pressed, and when the page heard of it. */
let lastPressed = Number.NEGATIVE_INFINITY;
/** Behind a rest, only Shift or an accent has been pressed: its letter is still the first one. */
let isBeginning = false;
let isLastEnter = false;
/** The last key was a sign for which there was no text: somebody was named whom nobody has looked for. */
let isUntaken = false;
let lastHeard = Number.NEGATIVE_INFINITY;
/** Where the last key went down. */
let pressedIn: EventTarget | null = null;

/** When the hand pressed the key that is heard now. It may have waited since. */
export const pressedAt = ({ isTrusted, timeStamp }: Event): number =>
  isTrusted ? timeStamp : (given?.pressedAt ?? timeStamp);

/** No key waits, nor would the next one. */
export const isLineFree = (): boolean => works.size === 0 && !isGiving;

/** Work has lasted so long that the user wants to know. */
export const isSlow = shallowRef(false);
let slowTimer: ReturnType<typeof setTimeout> | undefined;
let whenGivenUp: (() => void)[] = [];

/** Escape, when work lasts too long. Whoever only reads something races against it, as if the answer had failed. */
export const givenUp = (): Promise<void> => new Promise((resolve) => whenGivenUp.push(resolve));

function watchTime(): void {
  clearTimeout(slowTimer);
  isSlow.value = false;
  if (isLineFree()) whenGivenUp = [];
  // Who reads a question or a number needs no wheel.
  else if (!question && !endNumber) {
    slowTimer = setTimeout(() => {
      isSlow.value = true;
    }, longestSilence);
  }
}

const never = (): boolean => false;

/** With the rest of the sentence, if the hand is still in the middle of one: then it gives true. */
function drop(): boolean {
  // Who has answered a question has ended there what he had written over it.
  const isWaiting = keys.length > 0 && sentence !== "question";
  const isGoingOn = isWaiting || isSignDue || isComposing();
  if (isGoingOn) sentence = never;
  droppedAt = now();
  keys = [];
  goal = undefined;
  isArriving = false;
  return isGoingOn;
}

/**
 * He has to choose or to answer first: if he writes at once, that whole sentence has no place. Nor does an Enter answer
 * what he can't have read yet. A function key before that goes on with the sentence, and so do the arrows and Enter
 * behind it: they are meant for the waiting room, and would choose here.
 */
export function dropSentence(): void {
  let isGoingOn = drop();
  const readAt = now() + shortestGlance;
  sentence = (event) => {
    if (writes(event)) sentence = never;
    const isEarly = event.timeStamp < readAt;
    isGoingOn ||= isEarly && isFunctionKey(event);
    if (isGoingOn) return isCommand(event) && !isFunctionKey(event);
    return !writes(event) && !(isEarly && isEnter(event));
  };
}

/** Words that stand before all keys that wait: the goal of the present work gets them first. */
export function pasteFirst(text: string): void {
  keys.unshift({ key: { key: "v", ctrlKey: true }, pasted: { "text/plain": text } });
}

/** The key or click that has ended something is meant for what the present work leads to. */
export function pressFirst({ key, code, shiftKey, ctrlKey, altKey }: KeyboardEvent): void {
  keys.unshift({ key: { key, code, shiftKey, ctrlKey, altKey } });
}
export function clickFirst(click: () => void): void {
  keys.unshift({ key: { key: "" }, click });
}

/** What the present deed has started, for `goalOf`. */
let started: Promise<Goal | undefined>[] | undefined;

/** No goal, or a failure: the waiting keys are dropped. */
export async function holdKeys(work: () => Promise<Goal | undefined>): Promise<void> {
  if (!hasPage) {
    await work();
    return;
  }
  const own = {};
  if (works.size === 0) {
    if (!isArriving) outermost = undefined;
    dialogsBefore = [...openDialogs];
  }
  outermost ??= own;
  works.add(own);
  if (works.size === 1) watchTime();
  let named: Goal | undefined;
  try {
    const ending = work();
    started?.push(ending);
    named = await ending;
  } finally {
    works.delete(own);
    if (outermost === own) goal = named;
    if (works.size === 0) {
      question = undefined;
      if (goal?.isOpen()) {
        isArriving = true;
        void give();
      } else if (!isGiving) {
        drop();
        watchTime();
      }
    }
  }
}

/** For work that ends elsewhere: gives the function that ends it, with its goal. */
export function holdUntilEnd(): (goal?: Goal | Promise<Goal | undefined>) => void {
  let end = (_goal?: Goal | Promise<Goal | undefined>): void => {};
  const ended = new Promise<Goal | undefined>((resolve) => {
    end = resolve;
  });
  void holdKeys(() => ended);
  return end;
}

/** Where the focus is by now. */
export const wherever: Goal = {
  isOpen: () => true,
  place: () => document.activeElement as HTMLElement | null,
};

/** Where a deed leads: to the goal of the work that it starts, or else to whatever has the focus afterwards. */
export async function goalOf(deed: () => void): Promise<Goal | undefined> {
  const own: Promise<Goal | undefined>[] = [];
  const outer = started;
  started = own;
  try {
    deed();
  } finally {
    started = outer;
  }
  return own.length > 0 ? own[0] : wherever;
}

/** A dialog that a key has asked for, as soon as it is loaded: the next keys are meant for it. */
export function forDialog<Result>(open: () => Promise<Result>): Promise<Result> {
  const before = openDialogs.at(-1);
  const answered = open();
  const own = (): object | undefined => (openDialogs.at(-1) === before ? undefined : openDialogs.at(-1));
  const opened = new Promise<void>((resolve) => {
    const stop = watch(own, (dialog) => dialog && resolve(), { immediate: true });
    const end = (): void => stop();
    answered.then(end, end);
  });
  void holdKeys(async () => {
    await Promise.race([opened, answered.catch(() => {})]);
    const dialog = own();
    const isOpen = (): boolean => dialog !== undefined && openDialogs.at(-1) === dialog;
    const place = () =>
      document.activeElement?.closest(".dialog-frame") && (document.activeElement as HTMLElement);
    return { isOpen, place };
  });
  return answered;
}

const holdsFocus = (place: HTMLElement): boolean =>
  place === document.body || place.contains(document.activeElement);

const isWritten = ({ sign, pasted }: HeldKey): boolean => sign !== undefined || pasted !== undefined;

/** Only a text takes signs, and a row or a button Enter: what is still being drawn may have one. */
const canTake = (key: HeldKey | undefined): boolean => !key || !isWritten(key) || !isFocusFree();

const moves = (key: string): boolean => /^(Tab|Backspace|Delete|Home|End|Arrow\w+|Page\w+)$/.test(key);

const isCommand = (event: KeyboardEvent): boolean => !(writes(event) || isEnter(event) || moves(event.key));

function skipText(): void {
  while (keys[0] && (isWritten(keys[0]) || moves(keys[0].key.key))) {
    keys.shift();
    sentence = isCommand;
  }
  if (keys.length > 0 && isLost()) sentence = "line";
}

/** Whether the place for the next key has the focus; it may still be drawn. */
async function arrive(present: Goal): Promise<boolean> {
  const begun = now();
  let isLeft = false;
  void givenUp().then(() => {
    isLeft = true;
  });
  while (works.size === 0 && !isLeft && goal === present && present.isOpen()) {
    if (isComposing()) {
      if (now() - lastHeard < longestSilence) await rest(10);
      else endComposition();
      continue;
    }
    if (present.isUnseen) skipText();
    const place = present.place();
    if (place && holdsFocus(place) && canTake(keys[0])) return true;
    const isDrawn = place && holdsFocus(place);
    if (now() - begun > (isDrawn ? longestSearch : longestDrawing)) return false;
    if (place && !isDrawn) place.focus({ preventScroll: true });
    await rest(10);
  }
  return false;
}

/**
 * The page puts off to later turns what follows from a key: a sign like that behind "r." leads to the search line. Only
 * letters can follow each other at once.
 */
async function followedBy(key?: HeldKey): Promise<void> {
  if (key?.sign && /^[\p{L}\d ]$/u.test(key.sign)) return rest();
  await rest(30);
  // On a slow computer, the turns before that have only just begun.
  await rest();
  await rest();
}

/** False when the line has to be dropped. */
async function giveNext(): Promise<boolean> {
  const present = goal;
  if (!present) return false;
  const isThere = await arrive(present);
  if (works.size > 0 || goal !== present) return true;
  if (!isThere) return false;
  isArriving = false;
  const key = keys.shift();
  given = key;
  goal = wherever;
  if (!key) {
    if (isSignDue) await rest();
    return true;
  }
  if (!pressKey(key)) return false;
  await followedBy(key);
  return true;
}

async function give(): Promise<void> {
  if (isGiving) return;
  isGiving = true;
  // What ended the work may go on to the next.
  await (keys.length > 0 ? followedBy() : rest());
  while (works.size === 0 && (isArriving || keys.length > 0 || isSignDue || isComposing())) {
    if (await giveNext()) continue;
    drop();
    break;
  }
  isGiving = false;
  watchTime();
}

// Questions of the work itself

interface Question {
  dialog: object;
  /** Since when it can be read. */
  shownAt: number;
  isUnasked: boolean;
}
/** The dialog that such work has opened. */
let question: Question | undefined;
let isUnasked = false;
/** Open before the work began: their keys are their own. */
let dialogsBefore: object[] = [];

/**
 * Opens what nobody has asked for. Who writes on, before he has noticed it, gives no answer: his words go to `goal`, with
 * all that follows them, when it is closed.
 */
export async function openUnasked<Result>(
  goal: Goal | undefined,
  open: () => Promise<Result>,
): Promise<Result> {
  const end = holdUntilEnd();
  isUnasked = true;
  try {
    return await open();
  } finally {
    isUnasked = false;
    end(goal);
  }
}

function followDialogs(): void {
  const dialog = openDialogs.at(-1);
  if (question?.dialog === dialog) return;
  question = undefined;
  if (dialog && works.size > 0 && !dialogsBefore.includes(dialog)) {
    const shownAt = Number.POSITIVE_INFINITY;
    const own = { dialog, shownAt, isUnasked };
    question = own;
    // Who has written on before it came hasn't seen it.
    if (!isLost()) sentence = keys.length > 0 ? "line" : undefined;
    void nextTick(() => {
      own.shownAt = now() + (own.isUnasked ? shortestGlance : 0);
    });
  }
  watchTime();
}

/** What a question can be answered with. Letters are an answer only where the question asks for a text. */
function isAnswer(event: KeyboardEvent, { isUnasked, shownAt }: Question, isRested: boolean): boolean {
  const { key, ctrlKey, altKey, timeStamp } = event;
  if (altKey) return false;
  const isNoticed = sentence === "question";
  const isForText = document.activeElement?.matches("input, textarea, [contenteditable=true]") ?? false;
  if (key === " " && !isForText) {
    // As a rule it is the next one between two words.
    const isRead = !isUnasked || (isRested && timeStamp >= shownAt + shortestReading);
    return isNoticed || (isRead && keys.length === 0);
  }
  // However long he has read it from a card, it ends the number of the next patient.
  if (key === "Enter") return isNoticed || !/\d/.test(keys.at(-1)?.sign ?? "");
  if (/^(Escape|Tab|Arrow\w+)$/.test(key)) return true;
  // It may be read for long, scrolled and copied from. All other commands are meant for the page, as the words behind them.
  if (isUnasked && (/^(Home|End|Page\w+)$/.test(key) || (ctrlKey && /^[acf+\-0]$/i.test(key)))) return true;
  return isForText && !ctrlKey && (isRested || isNoticed);
}

/** Keys that were pressed before the question could be read, or are no answer, belong to the line, and so do the next. */
function answers(event: KeyboardEvent, isRested: boolean): boolean {
  if (!question) return dialogsBefore.includes(openDialogs.at(-1) ?? dialogsBefore);
  // Whoever has opened a menu there chooses from it, also by letters.
  if (actionDropdownActive()) return true;
  if (event.timeStamp < question.shownAt) return false;
  // Escape is no part of a sentence: he has just noticed it.
  if (event.key !== "Escape" && (sentence === "line" || !isAnswer(event, question, isRested))) return false;
  sentence = "question";
  return true;
}

function hasToWait(event: KeyboardEvent, isRested: boolean): boolean {
  if (isLineFree() || answers(event, isRested)) return false;
  sentence = "line";
  return true;
}

// Other windows

/** So many of them are still to give the keys back. */
let lent = 0;
let isCall: Lost = never;

/**
 * A window opens that takes the keys, and gives them back when it closes by itself. That may be in the middle of a
 * sentence, and the call of the patient for whom it is meant has gone with the window. The rest is dropped until the
 * hand rests, or calls somebody again: `calls` knows the keys for it.
 */
export function lendKeys(calls: (event: KeyboardEvent) => boolean): void {
  lent++;
  isCall = calls;
}

/** The user has closed such a window himself: he sees this one again. */
export function takeKeysBack(): void {
  // In the desktop, that may be told a moment after the window has gone.
  sentence = undefined;
  lent = 0;
  returnedAt = Number.NEGATIVE_INFINITY;
  giveNumberBack();
}

function onReturn(): void {
  if (lent === 0) return;
  lent--;
  sentence = isCall;
  returnedAt = now();
  lastPressed = returnedAt - restAfterTyping() * restWhileWaiting;
  isBeginning = false;
}

/** What he does now is meant for what is there. */
function goOn(): void {
  if (sentence === isCall) lent = 0;
  sentence = undefined;
}

/** Such a window has closed then, and neither a key nor a click has been heard since. */
let returnedAt = Number.NEGATIVE_INFINITY;
let endNumber: ReturnType<typeof holdUntilEnd> | undefined;
let numberTimer: ReturnType<typeof setTimeout> | undefined;

function giveNumberBack(): void {
  clearTimeout(numberTimer);
  endNumber?.(wherever);
  endNumber = undefined;
}

/**
 * Who reads a number from a card rests between its digits, and the window may have taken the call before them. So digits
 * that come first wait for the key behind them: Enter has called somebody, and what follows is not for the one who is
 * still open. All others go on with him.
 */
function followNumber(event: KeyboardEvent): void {
  const isFirst = event.timeStamp < returnedAt + longestCall;
  returnedAt = Number.NEGATIVE_INFINITY;
  if (isWriting(event) && /[\d/]/.test(event.key)) {
    if (isFirst && openDialogs.length === 0 && !isFocusFree()) {
      endNumber = holdUntilEnd();
      watchTime();
    }
    clearTimeout(numberTimer);
    numberTimer = setTimeout(giveNumberBack, longestSilence);
  } else if (endNumber && isEnter(event)) {
    keys = [];
    sentence = isCall;
    endNumber();
    endNumber = undefined;
  } else giveNumberBack();
}

// The keyboard

const consume = (event: Event): void => {
  event.preventDefault();
  event.stopImmediatePropagation();
};

const isEnter = ({ key, ctrlKey, altKey }: KeyboardEvent): boolean => key === "Enter" && !ctrlKey && !altKey;
const isFunctionKey = ({ key }: KeyboardEvent): boolean => /^F\d+$/.test(key);

const writes = (event: KeyboardEvent): boolean => isSilent(event) || isWriting(event) || isPasting(event);

/** Closes the visit or inserts a template. */
const isDeed = ({ key, ctrlKey }: KeyboardEvent): boolean => key === "F6" || (ctrlKey && /^F\d+$/.test(key));
/** Of the last key, if it was such a one and nothing has been clicked since. */
let deed = { name: "", pressedAt: Number.NEGATIVE_INFINITY };

/** Who hits such a key twice means it once: a template's drug would be prescribed twice. */
function isHitTwice(event: KeyboardEvent): boolean {
  const { key, ctrlKey, shiftKey, altKey, timeStamp } = event;
  const before = deed;
  const name = isDeed(event) ? [ctrlKey, shiftKey, altKey, key].join() : "";
  deed = { name, pressedAt: timeStamp };
  return name !== "" && name === before.name && timeStamp < before.pressedAt + shortestGlance;
}

function onKeydown(event: KeyboardEvent): void {
  if (!event.isTrusted) return;
  const isRested = isBeginning || event.timeStamp - lastPressed >= restAfterTyping();
  isBeginning = isRested && isSilent(event) && !event.isComposing;
  // The clock has begun anew.
  if (event.timeStamp < lastPressed) droppedAt = Number.NEGATIVE_INFINITY;
  lastPressed = event.timeStamp;
  lastHeard = now();
  learnPace(event);
  if (event.isComposing && (isComposed(event) || !isComposing())) return;
  const wasEnter = isLastEnter;
  const accentBefore = accent;
  const wasUntaken = isUntaken;
  pressed = undefined;
  pasting = undefined;
  isSignDue = false;
  if (!isSilent(event)) {
    endComposition();
    accent = "";
    isUntaken = false;
  }
  if (!isModifierKey(event)) isLastEnter = isEnter(event);
  if (!event.repeat) pressedIn = event.target;
  // The Enter that has opened a record writes no lines into it.
  const isElsewhere = event.key === "Enter" && event.target !== pressedIn;
  if (event.repeat && (isElsewhere || !repeats(event))) {
    consume(event);
    return;
  }
  if (isRested) goOn();
  if (isModifierKey(event)) return;
  followNumber(event);
  // Pressed before the end, and heard only now.
  if (event.timeStamp < droppedAt) sentence = never;
  if (typeof sentence === "function" && sentence(event)) goOn();
  if (isSilent(event)) {
    if (!isLost() && !hasToWait(event, isRested)) return;
    accent = accentOf(event);
    if (isComposed(event)) compose(take);
    return;
  }
  if (isLost() || isHitTwice(event)) {
    consume(event);
    return;
  }
  if (!hasToWait(event, isRested)) {
    // A card that is read ends with Enter: who is chosen in the waiting room by then is somebody else.
    if (wasUntaken && !isRested && isEnter(event)) consume(event);
    return;
  }
  if (event.key === "Escape" && isSlow.value) {
    consume(event);
    giveUp();
    return;
  }
  // Who holds a key down sees when it is enough. Counted here, it would go on deleting when he has let go.
  // The Enter that began the work may have been hit twice.
  if (event.repeat || (isEnter(event) && wasEnter && keys.length === 0)) {
    consume(event);
    return;
  }
  const { key, code, shiftKey, ctrlKey, altKey, metaKey } = event;
  const held = { key, code, shiftKey, ctrlKey, altKey, metaKey };
  if (isPasting(event)) {
    event.stopImmediatePropagation();
    pasting = held;
    return;
  }
  // Of a space that is only heard, a button still takes notice: it would answer the question.
  if (isWriting(event) && key !== " ") {
    event.stopImmediatePropagation();
    pressed = { code, shiftKey, accent: accentBefore };
    isSignDue = true;
    return;
  }
  consume(event);
  const sign = isEnter(event) ? "\n" : isWriting(event) ? key : undefined;
  keys.push({ key: held, pressedAt: event.timeStamp, ...(sign && { sign }) });
}

/** For what comes behind its key. The line may have come to its end between the two. */
function hold(key: HeldKey): void {
  keys.push(key);
  if (!isLineFree()) return;
  goal = wherever;
  void give();
}

function take(sign: string, { code = "", shiftKey = false }: KeyboardEventInit = {}): void {
  isSignDue = false;
  accent = "";
  // A word that was composed as a whole is no key: "Tab" would lead to the next field.
  const key = [...sign].length > 1 ? "Unidentified" : sign;
  if (!isLost()) hold({ key: { key, code, shiftKey }, sign });
}

function onKeypress(event: KeyboardEvent): void {
  if (!event.isTrusted) return;
  if (!pressed) {
    const target = event.target as Element;
    isUntaken = isWriting(event) && event.key !== " " && !isText(target) && !target.matches("select");
    return;
  }
  consume(event);
  if (!isLone(event.key)) take(join(pressed.accent, event.key), pressed);
}

function onPaste(event: ClipboardEvent): void {
  if (!event.isTrusted || !pasting) return;
  consume(event);
  const { clipboardData } = event;
  const pasted: HeldKey["pasted"] = {};
  for (const type of ["text/plain", "text/html"]) {
    const text = clipboardData?.getData(type);
    if (text) pasted[type] = text;
  }
  hold({ key: pasting, pasted });
  pasting = undefined;
}

/** Some keys write nothing. */
function onKeyup({ isTrusted }: Event): void {
  if (isTrusted) isSignDue = false;
}

/** Whoever dictates presses no key, and is in the middle of a sentence all the same. */
function onWords({ isTrusted }: Event): void {
  if (isTrusted) lastHeard = now();
}

function giveUp(): void {
  const all = whenGivenUp;
  whenGivenUp = [];
  keys = [];
  for (const resolve of all) resolve();
  watchTime();
}

/** Who clicks means what he sees there, and no more what he has typed before. */
function onMousedown({ isTrusted, target }: Event): void {
  if (!isTrusted) return;
  deed.name = "";
  returnedAt = Number.NEGATIVE_INFINITY;
  if ((target as Element).closest?.(".dialog-frame")) return;
  goOn();
  if (endNumber) {
    // These have waited only for the next key: they stand where he has typed them, before the click leads elsewhere.
    for (const key of keys) pressKey(key);
    giveNumberBack();
  }
  if (isLineFree()) return;
  keys = [];
  outermost = undefined;
  isArriving = false;
  goal = works.size === 0 ? wherever : undefined;
}

if (hasPage) {
  // Before all others: lists, date pickers and dialogs listen there, too.
  window.addEventListener("keydown", onKeydown, true);
  window.addEventListener("keypress", onKeypress, true);
  window.addEventListener("keyup", onKeyup, true);
  window.addEventListener("paste", onPaste, true);
  window.addEventListener("beforeinput", onWords, true);
  window.addEventListener("mousedown", onMousedown, true);
  window.addEventListener("focus", onReturn);
  watch(() => openDialogs.at(-1), followDialogs, { flush: "sync" });
}

/** Somebody is in the middle of a sentence. */
export const isTyping = (): boolean => hasPage && now() - lastHeard < restAfterTyping();

/** Ends when nothing has been typed or dictated for a moment, and no key waits. */
export async function typingPause(milliseconds?: number): Promise<void> {
  const begun = now();
  const left = (): number => Math.max(begun, lastHeard) + (milliseconds ?? restAfterTyping()) - now();
  // Without a page nobody types, but whoever asks again and again must still let others work.
  do await rest(hasPage ? Math.max(10, left()) : 0);
  while (hasPage && !(isLineFree() && left() <= 0));
}
