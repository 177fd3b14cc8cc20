import type { CDPSession, Page } from "playwright-core";

/** Keys that print something else on the Slovak layout than on the American one, by where they stand. */
const SLOVAK: { [sign: string]: string } = {
  "+": "Digit1",
  ľ: "Digit2",
  š: "Digit3",
  č: "Digit4",
  ť: "Digit5",
  ž: "Digit6",
  ý: "Digit7",
  á: "Digit8",
  í: "Digit9",
  é: "Digit0",
  "=": "Minus",
  "-": "Slash",
  z: "KeyY",
  y: "KeyZ",
  ú: "BracketLeft",
  ä: "BracketRight",
  ô: "Semicolon",
  "§": "Quote",
  ň: "Backslash",
};
const SIGN_AT = new Map(Object.entries(SLOVAK).map(([sign, code]) => [code, sign]));
const NAMED: { [code: string]: { sign: string; text: string; virtualKey: number } } = {
  Enter: { sign: "Enter", text: "\r", virtualKey: 13 },
  Space: { sign: " ", text: " ", virtualKey: 32 },
};
const MODIFIERS: { [name: string]: number } = { Alt: 1, Control: 2, Shift: 8 };
const partsOf = (combination: string): { name: string; modifiers: number } => {
  const names = combination.split("+");
  const name = names.pop()!;
  return { name, modifiers: names.reduce((sum, modifier) => sum + (MODIFIERS[modifier] ?? 0), 0) };
};

const F_KEYS = Array.from({ length: 12 }, (_, at) => [`F${at + 1}`, 112 + at] as const);
const VIRTUAL_KEYS = new Map<string, number>([
  ...F_KEYS,
  ["Enter", 13],
  ["Tab", 9],
  ["Escape", 27],
  ["Backspace", 8],
  ["Alt", 18],
  ["Control", 17],
  ["Shift", 16],
]);
/** Their places bear other numbers than their signs: that of "." is Delete. */
const SIGNS: { [sign: string]: readonly [code: string, virtualKey: number] } = {
  " ": ["Space", 32],
  ".": ["Period", 190],
  ",": ["Comma", 188],
  "-": ["Slash", 189],
};

/** Signs that take two keys. The browser composes them by itself, and shows the accent until the letter comes. */
const COMPOSED: { [sign: string]: readonly [accent: string, letter: string] } = {
  ď: ["ˇ", "d"],
  ó: ["´", "o"],
};

/** The key itself, without those that are held with it. Digits stand on the right, as the upper row writes accents. */
function keyAt(name: string): { key: string; code: string; windowsVirtualKeyCode: number } {
  const named = VIRTUAL_KEYS.get(name);
  if (named) return { key: name, code: MODIFIERS[name] ? `${name}Left` : name, windowsVirtualKeyCode: named };
  if (/^\d$/.test(name))
    return { key: name, code: `Numpad${name}`, windowsVirtualKeyCode: 96 + Number(name) };
  const printed = name.toUpperCase();
  const [code, virtualKey] = SIGNS[name] ?? [SLOVAK[name] ?? `Key${printed}`, printed.charCodeAt(0)];
  return { key: name, code, windowsVirtualKeyCode: virtualKey };
}

/**
 * A quick hand goes by its own rhythm, whatever the page does: `gap` gives the milliseconds before the next key. Names
 * as `press` has them, signs as they are written.
 */
export async function strike(page: Page, keys: readonly string[], gap: () => number): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const heard: Promise<unknown>[] = [];
  const send = (type: "keyDown" | "rawKeyDown" | "keyUp", name: string, modifiers: number, text?: string) =>
    heard.push(
      session.send("Input.dispatchKeyEvent", { type, ...keyAt(name), modifiers, ...(text && { text }) }),
    );
  let due = performance.now();
  const pause = async (): Promise<void> => {
    due += gap();
    await new Promise((resolve) => setTimeout(resolve, due - performance.now()));
  };
  const compose = async (sign: string, [accent, letter]: readonly [string, string]): Promise<void> => {
    const composing = { type: "rawKeyDown", key: "Process", windowsVirtualKeyCode: 229 } as const;
    const modifiers = accent === "ˇ" ? MODIFIERS["Shift"] : 0;
    heard.push(
      session.send("Input.dispatchKeyEvent", { ...composing, code: "Equal", modifiers }),
      session.send("Input.imeSetComposition", { text: accent, selectionStart: 1, selectionEnd: 1 }),
      session.send("Input.dispatchKeyEvent", { type: "keyUp", key: "Dead", code: "Equal", modifiers }),
    );
    await pause();
    heard.push(
      session.send("Input.dispatchKeyEvent", { ...composing, code: keyAt(letter).code }),
      session.send("Input.insertText", { text: sign }),
    );
    send("keyUp", letter, 0);
    await pause();
  };
  for (const combination of keys) {
    const composed = COMPOSED[combination];
    if (composed) {
      await compose(combination, composed);
      continue;
    }
    const { name, modifiers } = combination === "+" ? { name: "+", modifiers: 0 } : partsOf(combination);
    const held = combination
      .split("+")
      .slice(0, -1)
      .filter((one) => MODIFIERS[one]);
    const text =
      modifiers & ~MODIFIERS["Shift"]!
        ? undefined
        : name === "Enter"
          ? "\r"
          : name.length === 1
            ? name
            : undefined;
    for (const modifier of held) send("rawKeyDown", modifier, modifiers);
    send(text ? "keyDown" : "rawKeyDown", name, modifiers, text);
    send("keyUp", name, modifiers);
    for (const modifier of held) send("keyUp", modifier, 0);
    await pause();
  }
  await Promise.all(heard);
  await session.detach();
}

/** As a tablet's keyboard on the screen writes: no key has a name, and a word is composed until the sign behind it. */
export async function writeOnScreen(page: Page, text: string, gap: number): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const key = { key: "Unidentified", code: "", windowsVirtualKeyCode: 229 };
  const touch = async (write: () => Promise<unknown>): Promise<void> => {
    await session.send("Input.dispatchKeyEvent", { ...key, type: "rawKeyDown" });
    await write();
    await session.send("Input.dispatchKeyEvent", { ...key, type: "keyUp" });
    await page.waitForTimeout(gap);
  };
  for (const part of text.match(/[\p{L}\d]+|[^\p{L}\d]/gu) ?? []) {
    const isWord = /[\p{L}\d]/u.test(part);
    for (let end = 1; isWord && end <= part.length; end++) {
      const composed = { text: part.slice(0, end), selectionStart: end, selectionEnd: end };
      await touch(() => session.send("Input.imeSetComposition", composed));
    }
    if (isWord) await session.send("Input.insertText", { text: part });
    else await touch(() => session.send("Input.insertText", { text: part }));
  }
  await session.detach();
}

/**
 * As an input method writes a dictated sentence: it grows part by part, and is written down when it is whole. Without
 * a key, and with nothing that waits for the page.
 */
export async function dictate(page: Page, parts: readonly string[], gap = 0): Promise<void> {
  const session = await page.context().newCDPSession(page);
  let text = "";
  for (const part of parts) {
    text += part;
    const { length } = text;
    await session.send("Input.imeSetComposition", { text, selectionStart: length, selectionEnd: length });
    await new Promise((resolve) => setTimeout(resolve, gap));
  }
  await session.send("Input.insertText", { text });
  await session.detach();
}

/** The text that these keys copy. */
export async function copiedBy(page: Page, keys: () => PromiseLike<unknown>): Promise<string> {
  // Whoever presses the keys before the page listens waits for ever.
  const copied = await page.evaluateHandle(() => ({
    text: new Promise<string>((resolve) =>
      addEventListener("copy", ({ clipboardData }) => resolve(clipboardData?.getData("text/plain") ?? ""), {
        once: true,
      }),
    ),
  }));
  await keys();
  return copied.evaluate(({ text }) => text);
}

/**
 * Real keys in a page, one after another: `await new Keyboard(page).type("vd").press("Tab")`. They are those of
 * a Slovak keyboard: "Control+Digit2" is the key that prints "ľ", "Control+z" the one between T and U.
 */
export class Keyboard implements PromiseLike<undefined> {
  protected readonly page: Page;
  #session: Promise<CDPSession> | undefined;
  #steps: Promise<unknown> = Promise.resolve();

  constructor(page: Page) {
    this.page = page;
  }

  /** Something else between two keys. */
  protected step(step: () => Promise<unknown>): this {
    this.#steps = this.#steps.then(step);
    return this;
  }

  async #pressAt(code: string, sign: string, modifiers: number): Promise<void> {
    this.#session ??= this.page.context().newCDPSession(this.page);
    const session = await this.#session;
    // Systems name letter keys by what they print, digit keys by where they stand.
    const name = /^[a-z]$/.test(sign) ? sign.toUpperCase() : /^Digit(.)$/.exec(code)?.[1];
    const virtualKey = NAMED[code]?.virtualKey ?? name?.charCodeAt(0) ?? 0;
    const key = { key: sign, code, modifiers, windowsVirtualKeyCode: virtualKey };
    const text = modifiers & ~MODIFIERS["Shift"]! ? undefined : (NAMED[code]?.text ?? sign);
    await session.send("Input.dispatchKeyEvent", { ...key, type: text ? "keyDown" : "rawKeyDown", text });
    await session.send("Input.dispatchKeyEvent", { ...key, type: "keyUp" });
  }

  type(text: string): this {
    for (const sign of text) {
      const code = SLOVAK[sign];
      this.step(() => (code ? this.#pressAt(code, sign, 0) : this.page.keyboard.type(sign)));
    }
    return this.pause();
  }

  /** Digits of whoever has no number pad: the upper row writes them with Shift. */
  typeAbove(digits: string): this {
    this.step(() => this.page.keyboard.down("Shift"));
    for (const digit of digits) this.step(() => this.#pressAt(`Digit${digit}`, digit, MODIFIERS["Shift"]!));
    return this.step(() => this.page.keyboard.up("Shift")).pause();
  }

  /** Names as Playwright has them: "Control+Shift+KeyZ", "ArrowDown". */
  press(...combinations: string[]): this {
    for (const combination of combinations) {
      const { name, modifiers } = partsOf(combination);
      const code = SLOVAK[name] ?? name;
      const sign = SIGN_AT.get(code);
      this.step(() =>
        sign ? this.#pressAt(code, sign, modifiers) : this.page.keyboard.press(combination),
      ).pause();
    }
    return this;
  }

  /** By a quick hand: the next key is down before the page has seen this one. Letters, Enter and Space. */
  atOnce(...combinations: string[]): this {
    return this.step(() =>
      Promise.all(
        combinations.map((combination) => {
          const { name, modifiers } = partsOf(combination);
          const named = NAMED[name];
          return this.#pressAt(named ? name : `Key${name.toUpperCase()}`, named?.sign ?? name, modifiers);
        }),
      ),
    ).pause();
  }

  /** What editors put off to the next turn has happened then. */
  pause(milliseconds = 0): this {
    return this.step(() =>
      this.page.evaluate((wait) => new Promise<void>((done) => setTimeout(done, wait)), milliseconds),
    );
  }

  // biome-ignore lint/suspicious/noThenProperty: a chain of keys is awaited as a whole
  then<Done = undefined, Failed = never>(
    done?: ((value: undefined) => Done | PromiseLike<Done>) | null,
    failed?: ((error: unknown) => Failed | PromiseLike<Failed>) | null,
  ): Promise<Done | Failed> {
    const steps = this.#steps;
    this.#steps = Promise.resolve();
    return steps.then(() => undefined).then(done, failed);
  }
}
