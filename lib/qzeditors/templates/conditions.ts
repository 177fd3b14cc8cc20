/** Which sections of a template stay, and which pieces of text within a section. */
import { type FoundMarker, markerAlone, splitAtMarkers } from "./markers.ts";

export type Holds = (expression: string) => Promise<boolean>;

/**
 * Sections whose whole text is a marker divide the others into branches; the first one whose condition holds stays.
 * Blocks don't nest: a further condition begins a new one.
 */
export async function keepSections(sections: readonly string[], holds: Holds): Promise<string[]> {
  const kept: string[] = [];
  let isShown = true;
  /** A branch of the present block has been taken. */
  let isDecided = false;
  for (const section of sections) {
    const marker = markerAlone(section);
    if (marker?.sign === "??") continue;
    if (marker?.sign === "?") {
      isDecided = marker.expression !== "" && (await holds(marker.expression));
      isShown = isDecided || marker.expression === "";
    } else if (marker?.sign === ":") {
      isShown = !isDecided && (!marker.expression || (await holds(marker.expression)));
      isDecided ||= marker.expression !== "" && isShown;
    } else if (isShown) {
      kept.push(section);
    }
  }
  return kept;
}

type Piece = string | FoundMarker;

const isEnd = (piece: Piece): boolean =>
  typeof piece !== "string" && piece.sign === "?" && piece.expression === "";

const sourceOf = (piece: Piece): string => (typeof piece === "string" ? piece : piece.source);

/** Where the condition that begins at a piece ends; -1 when its line ends before. */
function endOf(pieces: readonly Piece[], start: number): number {
  for (let at = start + 1; at < pieces.length; at++) {
    const piece = pieces[at] as Piece;
    if (isEnd(piece)) return at;
    if (typeof piece === "string" && piece.includes("\n")) return -1;
  }
  return -1;
}

/** The text of the branch that holds. `pieces` begin with the condition and leave out its end. */
async function chooseBranch(pieces: readonly Piece[], holds: Holds): Promise<string> {
  const isBranch = (piece: Piece) => typeof piece !== "string" && piece.sign === ":";
  const first = pieces.findIndex(isBranch);
  const text = pieces
    .slice(1, first < 0 ? undefined : first)
    .map(sourceOf)
    .join("");
  if ((await holds((pieces[0] as FoundMarker).expression)) && text) return text;
  let chosen = "";
  for (const [at, piece] of pieces.entries()) {
    if (!isBranch(piece)) continue;
    const { expression } = piece as FoundMarker;
    // A further branch is plain text: it ends before the next brace.
    const branch = sourceOf(pieces[at + 1] ?? "").split("{")[0]!;
    if (!expression) chosen = branch;
    else if (await holds(expression)) return branch;
  }
  return chosen;
}

/** `{{? condition }}text{{: other condition }}text{{:}}text{{?}}` within one line. */
export async function chooseTexts(html: string, holds: Holds): Promise<string> {
  const pieces = splitAtMarkers(html);
  let result = "";
  for (let at = 0; at < pieces.length; at++) {
    const piece = pieces[at] as Piece;
    const isCondition = typeof piece !== "string" && piece.sign === "?" && piece.expression !== "";
    const end = isCondition ? endOf(pieces, at) : -1;
    if (end < 0) {
      result += sourceOf(piece);
    } else {
      result += await chooseBranch(pieces.slice(at, end), holds);
      at = end;
    }
  }
  return result;
}
