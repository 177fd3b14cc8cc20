/*
 * Checks single key combinations and stepwise sequences with keyboard events that are written as
 * short strings. Each string becomes a plain object with just the fields set here, so no DOM is
 * needed. The table compares one event with one combination; the sequence tests feed several
 * events in order to one matcher.
 */
import { describe, expect, it } from "vitest";
import { hotkeyMap } from "../configs/hotkey-map.ts";
import { KeySequence, matchesKey } from "./keys.ts";

/** "ctrl+Z:KeyY" is what the key prints and where it stands. */
function press(text: string): KeyboardEvent {
  const [chord = "", code = ""] = text.split(":");
  // A plus is both separator and key: "ctrl++" becomes "ctrl+Plus", then "ctrl" and "Plus", and
  // the key is "+" again. A lone "+" would split into two empty strings.
  const names = chord === "+" ? ["+"] : chord.replace(/\+\+$/, "+Plus").split("+");
  const key = names.at(-1) === "Plus" ? "+" : (names.at(-1) ?? "");
  const has = (name: string) => names.slice(0, -1).includes(name);
  return {
    key,
    code,
    ctrlKey: has("ctrl"),
    altKey: has("alt") || has("altgr"),
    shiftKey: has("shift"),
    metaKey: false,
    // AltGr sets `altKey` as well, so only this tells "altgr+v" from "alt+v".
    getModifierState: (name: string) => name === "AltGraph" && has("altgr"),
  } as unknown as KeyboardEvent;
}

describe("one combination", () => {
  // Columns are title, combination, event and result. "ctrl++:Digit1" and "ctrl++:NumpadAdd" print
  // the same sign: there the code alone decides.
  it.each([
    ["z is where it prints, not where it stands", "ctrl+z", "ctrl+z:KeyY", true],
    ["and not the key that stands in its place", "ctrl+z", "ctrl+y:KeyZ", false],
    ["a digit key that prints a letter", "ctrl+1", "ctrl++:Digit1", true],
    ["a plus above a digit is the digit", "ctrl++", "ctrl++:Digit1", false],
    ["a digit of the upper row, written with Shift", "1", "shift+1:Digit1", true],
    ["another sign above a digit", "1", "shift+!:Digit1", false],
    ["a digit with Shift and Ctrl", "ctrl+1", "ctrl+shift+1:Digit1", false],
    ["the keypad's plus", "ctrl++", "ctrl++:NumpadAdd", true],
    ["a further modifier", "ctrl+s", "ctrl+shift+s:KeyS", false],
    ["AltGr writes a sign", "alt+v", "altgr+v:KeyV", false],
    ["Alt turns a letter into a sign", "alt+o", "alt+ø:KeyO", true],
    ["alternatives", hotkeyMap.toggleSpeedialFlag, "F2:F2", true],
    ["Home by its sign", hotkeyMap.sbGotoFirst, "ctrl+Home:Home", true],
    ["Page Up by its sign", hotkeyMap.sbMovePageUp, "PageUp:PageUp", true],
    ["PgDown by its name", hotkeyMap.loadMoreSessions, "alt+PageDown:PageDown", true],
    ["one of twelve keys", hotkeyMap.useTemplate, "ctrl+F7:F7", true],
    ["a sequence is no single key", "alt+o,alt+c/f7", "alt+c:KeyC", false],
    ["its alternative is", "alt+o,alt+c/f7", "F7:F7", true],
  ])("%s", (_, combination, event, expected) => {
    expect(matchesKey(press(event), combination)).toBe(expected);
  });
});

describe("a sequence", () => {
  const play = (...events: string[]) => {
    // Progress is kept between calls of `next`, so each run needs a matcher of its own.
    const sequence = new KeySequence(hotkeyMap.pageStack);
    return events.map((event) => sequence.next(press(event)));
  };

  it("completes at its last step, whatever modifier keys are pressed on the way", () => {
    expect(play("Alt:AltLeft", "alt+o:KeyO", "Alt:AltLeft", "alt+c:KeyC")).toEqual([
      false,
      false,
      false,
      true,
    ]);
  });

  it("ends at another key, and begins anew with its first step", () => {
    expect(play("alt+o:KeyO", "x:KeyX", "alt+c:KeyC").at(-1)).toBe(false);
    // The second alt+o counts as a first step again, so alt+c still completes.
    expect(play("alt+o:KeyO", "alt+o:KeyO", "alt+c:KeyC").at(-1)).toBe(true);
  });
});
