/**
 * Text that is longer than its place on the paper. It gets smaller until it ends before the next value, the next label
 * or line of a drawn paper, or the edge. Below two thirds of its size nobody could read it: then it ends in "…".
 */

import { sum } from "./format.ts";

const SMALLEST = 2 / 3;
const STEP = 0.97;
/** Between a value and what stands behind it, in pixels. */
const GAP = 2;

type Box = Pick<DOMRect, "left" | "top" | "right" | "bottom">;

/** Values of one line overlap by much of their height; those of the next line may touch it. */
const isBehind = (other: Box, own: Box): boolean => {
  const overlap = Math.min(other.bottom, own.bottom) - Math.max(other.top, own.top);
  const height = Math.min(other.bottom - other.top, own.bottom - own.top);
  return other.left > own.left + GAP && overlap > 0.3 * height;
};
const isBelow = (other: Box, own: Box): boolean =>
  other.top > own.top + GAP && other.left < own.right && other.right > own.left;

/** In pixels. */
interface Type {
  size: number;
  gap: number;
  line: number;
}

function typeOf(element: HTMLElement): Type {
  const { fontSize, letterSpacing, lineHeight } = getComputedStyle(element);
  const size = Number.parseFloat(fontSize);
  return {
    size,
    gap: Number.parseFloat(letterSpacing) || 0,
    line: Number.parseFloat(lineHeight) || 1.15 * size,
  };
}

function setType(element: HTMLElement, { size, gap, line }: Type, scale: number, lineScale = scale): void {
  element.style.fontSize = `${size * scale}px`;
  element.style.letterSpacing = `${gap * scale}px`;
  element.style.lineHeight = `${line * lineScale}px`;
}

function fitLine(element: HTMLElement, own: Box, end: number): HTMLElement[] {
  const type = typeOf(element);
  const room = end - own.left - GAP;
  // The gap behind the last letter may pass the end.
  const width = own.right - own.left - type.gap;
  if (width <= room) return [];
  const scale = Math.max(SMALLEST, room / width);
  // The letters keep their distance from the line on which they stand.
  setType(element, { ...type, line: own.bottom - own.top }, scale, 1);
  if (width * scale <= room + 1) return [];
  element.style.width = `${room}px`;
  return [element];
}

/** Empty lines behind a text need no room. */
function dropEmptyEnds(element: HTMLElement): void {
  for (const text of [element, ...element.querySelectorAll("div")]) {
    let end = text.lastChild;
    while (end && (end.nodeName === "BR" || (end instanceof Text && !end.data.trim()))) {
      end.remove();
      end = text.lastChild;
    }
  }
}

function fitArea(element: HTMLElement, own: Box, end: number): HTMLElement[] {
  const type = typeOf(element);
  const room = end - own.top;
  if (own.bottom <= end) return [];
  dropEmptyEnds(element);
  let scale = 1;
  while (element.offsetHeight > room && scale * STEP >= SMALLEST) {
    scale *= STEP;
    setType(element, type, scale);
  }
  if (element.offsetHeight <= room) return [];
  return shortenTexts(element, room, type.line * scale);
}

/**
 * Texts share the room, and a short one leaves the others what it doesn't need. One that is `needed` takes its room
 * first, and leaves each of the others a line. A barcode beside them stays whole.
 */
function shortenTexts(element: HTMLElement, room: number, line: number): HTMLElement[] {
  const marked = [...element.querySelectorAll<HTMLElement>(".text")];
  const texts = (marked.length ? marked : [element])
    .map((text) => ({
      text,
      height: text.offsetHeight,
      least: Math.max(line, Number.parseFloat(getComputedStyle(text).minHeight) || 0),
      isNeeded: text.classList.contains("needed"),
    }))
    .sort((a, b) => Number(b.isNeeded) - Number(a.isNeeded) || a.height - b.height);
  let left = room - element.offsetHeight + sum(texts.map(({ height }) => height));
  const cut: HTMLElement[] = [];
  for (const [index, { text, height, isNeeded }] of texts.entries()) {
    const others = texts.slice(index + 1);
    const share = isNeeded ? left - sum(others.map(({ least }) => least)) : left / (others.length + 1);
    left -= Math.min(height, share);
    if (height <= share) continue;
    text.classList.add("clamped");
    const endAt = (lines: number): void => text.style.setProperty("-webkit-line-clamp", String(lines));
    let lines = Math.max(1, Math.floor(share / line));
    endAt(lines);
    if (text.querySelector(".lab-table")) {
      // Its lines are lower.
      while (text.offsetHeight <= share) endAt(++lines);
      endAt(Math.max(1, lines - 1));
    }
    cut.push(text);
  }
  return cut;
}

const PX_PER_MM = 96 / 25.4;
/** Where an area ends that has a height of its own (`area`). */
const ownEnd = (element: HTMLElement, own: Box): number => {
  const height = Number.parseFloat(element.style.getPropertyValue("--height"));
  return height ? own.top + height * PX_PER_MM : Number.POSITIVE_INFINITY;
};

/** Where the last texts end: a smaller paper ends before the sheet does, and printers leave a rim (`--rim`) empty. */
function endsOf(sheet: Element): Pick<Box, "right" | "bottom"> {
  const rim = Number(getComputedStyle(sheet).getPropertyValue("--rim")) * PX_PER_MM;
  const { right, bottom } = sheet.getBoundingClientRect();
  const blank = sheet.querySelector(".blank")?.getBoundingClientRect();
  return {
    right: Math.min(right - rim, blank?.right ?? right),
    bottom: Math.min(bottom - rim, blank?.bottom ?? bottom),
  };
}

/** The upright sides of a paper's boxes and lines. */
const sidesOf = ({ left, top, right, bottom }: Box): Box[] =>
  [left, right].map((side) => ({ left: side, top, right: side, bottom }));

/** Call it when the page stands as it will be printed, with its barcodes and typefaces. Gives the texts that are cut. */
export function fit(): HTMLElement[] {
  const cut: HTMLElement[] = [];
  // What is printed sideways is measured upright.
  document.documentElement.classList.add("measured");
  for (const table of document.querySelectorAll<HTMLElement>(".place .lab-table")) {
    table.style.setProperty("--width", `${table.clientWidth}px`);
  }
  for (const sheet of document.querySelectorAll(".sheet")) {
    // However long its text still is, an area with a height of its own ends there.
    const boxesOf = (selector: string): Box[] =>
      Array.from(sheet.querySelectorAll<HTMLElement>(selector), (element) => {
        const box = element.getBoundingClientRect();
        const { left, top, right, bottom } = box;
        return { left, top, right, bottom: Math.min(bottom, ownEnd(element, box)) };
      });
    const edge = endsOf(sheet);
    const values = sheet.querySelectorAll<HTMLElement>(".place");
    const texts = boxesOf(".place, .paper text").filter(
      ({ left, top, right, bottom }) => right > left && bottom > top,
    );
    const all = [...texts, ...boxesOf(".paper rect, .paper line").flatMap(sidesOf)];
    // All are measured before the first one changes.
    for (const [value, own] of Array.from(
      values,
      (value) => [value, value.getBoundingClientRect()] as const,
    )) {
      if (getComputedStyle(value).whiteSpace === "nowrap") {
        const behind = all.filter((other) => isBehind(other, own)).map(({ left }) => left);
        cut.push(...fitLine(value, own, Math.min(edge.right, ...behind)));
      } else {
        const below = texts.filter((other) => isBelow(other, own)).map(({ top }) => top);
        cut.push(...fitArea(value, own, Math.min(edge.bottom, ownEnd(value, own), ...below)));
      }
    }
  }
  document.documentElement.classList.remove("measured");
  return cut;
}
