/**
 * On Linux the browser joins an accent and its letter by itself, and writes the sign into what had the focus when the
 * accent was pressed. Where it must not stand, a field that nobody sees takes it.
 */
let field: HTMLInputElement | undefined;
let take = (_sign: string): void => {};
let leaveField = (): void => {};

/** An accent was pressed, and its letter is still to come. */
export const isComposing = (): boolean => field !== undefined && document.activeElement === field;

/** Those that AltGr writes with the digits: a Hungarian keyboard has no others for "ľ" and "ý". */
const WITH_DIGITS: { readonly [code: string]: string } = { Digit2: "\u030c", Digit9: "\u0301" };

/** What the key adds to the next letter. Slovak and Czech keyboards have both accents on one key. */
export const accentOf = ({ code, shiftKey }: Pick<KeyboardEvent, "code" | "shiftKey">): string =>
  code === "Equal" ? (shiftKey ? "\u030c" : "\u0301") : (WITH_DIGITS[code] ?? "");

/** When the focus moves between the two, the system forgets the accent and gives the bare letter. */
export function join(accent: string, letter: string): string {
  const sign = (letter + accent).normalize("NFC");
  return sign.length === 1 ? sign : letter;
}

/** It has lost its letter, which comes by itself. */
export const isLone = (sign: string): boolean => sign === "´" || sign === "ˇ";

function end(sign: string): void {
  if (!sign || isLone(sign)) return;
  endComposition();
  take(sign);
}

function createField(): HTMLInputElement {
  const input = document.createElement("input");
  input.tabIndex = -1;
  input.ariaHidden = "true";
  input.style.cssText = "position: fixed; top: 0; width: 1px; opacity: 0; pointer-events: none";
  input.addEventListener("compositionend", ({ data }) => end(data));
  input.addEventListener("input", (event) => {
    if (!(event as InputEvent).isComposing) end(input.value);
  });
  document.body.append(input);
  return input;
}

/** It is only for a moment: nobody else has to notice. */
function moveFocus(move: () => void): void {
  const hide = (event: Event): void => event.stopImmediatePropagation();
  const names = ["focus", "focusin", "blur", "focusout"];
  for (const name of names) addEventListener(name, hide, true);
  move();
  for (const name of names) removeEventListener(name, hide, true);
}

/** `onSign` gets the sign that begins with the accent just pressed. Until then, the field has the focus. */
export function compose(onSign: (sign: string) => void): void {
  take = onSign;
  if (isComposing()) return;
  field ??= createField();
  const own = field;
  const holder = document.activeElement as HTMLElement;
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
  const isInText = range?.startContainer.parentElement?.isContentEditable;
  leaveField = () =>
    moveFocus(() => {
      // The other may have gone.
      own.blur();
      own.value = "";
      holder.focus({ preventScroll: true });
      if (range && isInText) {
        const { startContainer, startOffset, endContainer, endOffset } = range;
        selection?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
      }
      // The caret takes the focus with it.
      if (holder === document.body) (document.activeElement as HTMLElement).blur();
    });
  // Something else may have taken the focus from an accent, which would stand beside this sign.
  own.value = "";
  moveFocus(() => own.focus({ preventScroll: true }));
}

/** Gives the focus back. An accent that still waits for its letter isn't lost. */
export function endComposition(): void {
  if (isComposing()) leaveField();
}
