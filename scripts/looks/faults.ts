/**
 * What can't be read on the page as it stands: pale or tiny texts, and texts that end without a sign of it. Runs in
 * the page, so it uses nothing from outside.
 */
export function findFaults(): string[] {
  type Colour = [number, number, number, number];
  const canvas = document.createElement("canvas").getContext("2d", { willReadFrequently: true })!;
  const known = new Map<string, Colour>();
  /** Any notation of CSS as parts from 0 to 1. */
  const parse = (text: string): Colour => {
    let colour = known.get(text);
    if (!colour) {
      canvas.clearRect(0, 0, 1, 1);
      canvas.fillStyle = text;
      canvas.fillRect(0, 0, 1, 1);
      colour = [...canvas.getImageData(0, 0, 1, 1).data].map((part) => part / 255) as Colour;
      known.set(text, colour);
    }
    return colour;
  };
  const over = ([r, g, b, a]: Colour, below: Colour): Colour => {
    const mix = (part: number, under: number) => part * a + under * (1 - a);
    return [mix(r, below[0]), mix(g, below[1]), mix(b, below[2]), 1];
  };
  const ground = (element: Element | null): Colour => {
    if (!element) return [1, 1, 1, 1];
    const colour = parse(getComputedStyle(element).backgroundColor);
    return colour[3] === 1 ? colour : over(colour, ground(element.parentElement));
  };
  const light = ([r, g, b]: Colour): number => {
    const [red, green, blue] = [r, g, b].map((part) =>
      part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4,
    ) as [number, number, number];
    return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
  };
  const opacity = (element: Element | null): number =>
    element ? Number(getComputedStyle(element).opacity) * opacity(element.parentElement) : 1;

  const faults = new Set<string>();
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const text = node.textContent?.trim();
    const element = node.parentElement;
    if (!text || !element?.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
    const range = document.createRange();
    range.selectNodeContents(node);
    const box = range.getBoundingClientRect();
    const [x, y] = [box.left + Math.min(box.width / 2, 20), box.top + box.height / 2];
    // Covered, scrolled away or taken out of sight.
    if (element.clientWidth === 1) continue;
    const top = document.elementFromPoint(x, y);
    if (!top || !(element.contains(top) || top.contains(element))) continue;
    if (element.closest(":disabled, [aria-disabled=true], option, [inert]")) continue;
    const style = getComputedStyle(element);
    const name = `${element.tagName.toLowerCase()}${[...element.classList].map((one) => `.${one}`).join("")}`;
    const tell = (what: string) => faults.add(`${what}: "${text.slice(0, 40)}" (${name})`);

    // A drawing is as large as its place.
    const scale = element instanceof SVGGraphicsElement ? (element.getScreenCTM()?.a ?? 1) : 1;
    const size = Math.round(Number.parseFloat(style.fontSize) * scale * 10) / 10;
    // The name of an icon that is drawn.
    if (size === 0) continue;
    if (size < 12) tell(`${size} px`);
    const below = ground(element);
    const [r, g, b, a] = parse(style.color);
    const [one, two] = [light(over([r, g, b, a * opacity(element)], below)), light(below)];
    const contrast = (Math.max(one, two) + 0.05) / (Math.min(one, two) + 0.05);
    // A sign beside a word, such as a separator, is no text.
    if (contrast < 4.5 && /[\p{L}\d]/u.test(text)) tell(`${contrast.toFixed(1)} : 1`);

    for (let outer: Element | null = element; outer && outer !== document.body; outer = outer.parentElement) {
      const { overflowX, textOverflow } = getComputedStyle(outer);
      if (overflowX === "visible") continue;
      const edge = outer.getBoundingClientRect();
      const isCut = overflowX !== "auto" && overflowX !== "scroll" && box.right > edge.right + 1;
      if (isCut && textOverflow !== "ellipsis") tell("cut off");
      break;
    }
  }
  return [...faults];
}
