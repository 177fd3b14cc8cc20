import { matchesKey } from "../../libs/keys.ts";

const alphabet = [..."abcdefghijklmnopqrstuvwxyz"];

/**
 * Runs what a letter, taken without its accent, does with Alt. In a wizard all of them are its own, as they mean
 * something else on the page behind it and in the browser's menus.
 */
export function onAltLetter(event: KeyboardEvent, letters: { readonly [letter: string]: () => void }): void {
  const letter = alphabet.find((name) => matchesKey(event, `alt+${name}`));
  if (!letter) return;
  letters[letter]?.();
  event.preventDefault();
  event.stopPropagation();
}
