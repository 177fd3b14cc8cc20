/** How pasted text looks, as far as it says something: what is crossed out stays so, and all of it can be read. */

const CROSSING = '[style*="line-through"]';

export const isCrossedOut = (node: Node): boolean =>
  Boolean((node instanceof Element ? node : node.parentElement)?.closest(CROSSING));

export const crossOut = (html: string): string =>
  `<span style="text-decoration: line-through">${html}</span>`;

/** Whether what is written on behind it would be crossed out, too. */
export function endsCrossedOut(html: string): boolean {
  let last: Node = new DOMParser().parseFromString(html, "text/html").body;
  while (last.lastChild) last = last.lastChild;
  return isCrossedOut(last);
}

/** However it is done, by a letter or for a whole line: a drug that was stopped must not read as one that is taken. */
export function keepCrossings(body: HTMLElement, texts: readonly Text[]): void {
  for (const text of texts) {
    const crossing = text.parentElement?.closest(`s, strike, del, ${CROSSING}`);
    if (!crossing || crossing.tagName === "SPAN" || !text.data.trim()) continue;
    const span = document.createElement("span");
    span.style.textDecoration = "line-through";
    text.replaceWith(span);
    span.append(text);
  }
  for (const crossing of body.querySelectorAll("s, strike, del"))
    crossing.replaceWith(...crossing.childNodes);
}

/** Whether letters of that colour are lost on white paper. It may have a name, or let the paper through. */
function isPale(colour: string, dot: OffscreenCanvasRenderingContext2D): boolean {
  dot.fillStyle = "white";
  dot.fillRect(0, 0, 1, 1);
  // It stays where the other one is none.
  dot.fillStyle = "black";
  dot.fillStyle = colour;
  dot.fillRect(0, 0, 1, 1);
  const [red = 0, green = 0, blue = 0] = dot.getImageData(0, 0, 1, 1).data;
  const light = (part: number) => (part / 255) ** 2.2;
  return 0.21 * light(red) + 0.72 * light(green) + 0.07 * light(blue) > 0.5;
}

/**
 * White letters had a dark ground, which stays behind with its table, and transparent ones the picture of a page. They
 * become black, and no ground stays under them.
 */
export function showPaleLetters(body: HTMLElement): void {
  const dot = new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true });
  if (!dot) return;
  for (const letters of body.querySelectorAll<HTMLElement>('[style*="color"], [color]')) {
    const colour = letters.style.color || letters.getAttribute("color");
    if (!colour || !isPale(colour, dot)) continue;
    letters.style.color = "";
    letters.removeAttribute("color");
    for (const ground of letters.querySelectorAll<HTMLElement>('[style*="background"]'))
      ground.style.background = "";
    for (let ground: HTMLElement | null = letters; ground; ground = ground.parentElement)
      ground.style.background = "";
  }
}
