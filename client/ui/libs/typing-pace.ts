/**
 * How quickly the letters follow each other under the hand that types now. Who hunts for them needs up to a second for
 * each: what is a rest for others is the middle of his word.
 */
import { isModifierKey } from "../../../shared/keys.ts";
import { isWriting } from "./press-key.ts";

const shortestRest = 700;
const longestRest = 2000;
/** In milliseconds from letter to letter. Up to the first, the shortest rest is one; from the second on, the longest. */
const [quick, slow] = [250, 700];
/** No hand is quicker: it is a scanner. */
export const shortestGap = 40;
/** Who needs longer was thinking. */
const longestGap = 1400;

let usualGap = quick;
let lastLetter = Number.NEGATIVE_INFINITY;

/** About ten letters tell of another hand. */
export function learnPace(event: KeyboardEvent): void {
  const gap = event.timeStamp - lastLetter;
  const isLetter = isWriting(event) && !event.repeat;
  if (isLetter && gap >= shortestGap && gap <= longestGap) usualGap += (Math.min(gap, slow) - usualGap) / 6;
  if (isLetter) lastLetter = event.timeStamp;
  else if (!isModifierKey(event)) lastLetter = Number.NEGATIVE_INFINITY;
}

/** Who has not typed for so long is no longer in the middle of a sentence, and has looked up. */
export const restAfterTyping = (): number =>
  shortestRest + (longestRest - shortestRest) * Math.max(0, (usualGap - quick) / (slow - quick));
