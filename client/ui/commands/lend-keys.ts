import { hotkeyMap } from "../configs/hotkey-map.ts";
import { lendKeys } from "../libs/key-line.ts";
import { matchesKey } from "../libs/keys.ts";

/** They say by themselves who is meant. All others mean the patient who is open. */
const calls = [hotkeyMap.search, hotkeyMap.scanner, hotkeyMap.pageStack, hotkeyMap.pageCalendar, "alt+o"];

/** It prints or exports, and closes by itself. */
export const lendKeysToReport = (): void => lendKeys((event) => matchesKey(event, calls));
