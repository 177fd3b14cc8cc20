/** The card as a sheet: its header, where the text begins on a used one, and where it ends. Millimetres. */
import { html, Markup } from "../runtime/html.ts";

export interface Paper {
  /** From the paper's edges to the text; its header stands below the upper border. */
  left: number;
  top: number;
  /** Points. */
  fontSize: number;
  header: Markup;
  /** How much below the header is written already; then the first page has no header. */
  startAt: number;
}

const [WIDTH, HEIGHT, BORDER] = [210, 297, 10];
const PIXEL = 25.4 / 96;

/** Four lines, and some air. */
export const headerHeight = (fontSize: number): number =>
  Math.ceil(((4 * fontSize) / 72) * 25.4 * 10) / 10 + 10;

const textWidth = ({ left }: Paper): number => WIDTH - left - BORDER;

/** Chromium puts no markup above each page, but a picture, and that may hold some. */
function headerPicture(paper: Paper, css: string): string {
  const [width, height] = [textWidth(paper), headerHeight(paper.fontSize)];
  const body = document.implementation.createHTMLDocument();
  body.body.innerHTML = html`<div class="header">${paper.header}</div>`.markup;
  const content = new XMLSerializer().serializeToString(body.body.firstElementChild as Element);
  const style = new Option(
    `${css} .header { font: ${paper.fontSize}pt "Liberation Sans", Arial, sans-serif; }`,
  ).innerHTML;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}mm" height="${height}mm"><style>${style}</style><foreignObject width="100%" height="100%">${content}</foreignObject></svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg).replace(/['()]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)}`;
}

/** Important margins outlast the rule of a printer profile, which comes after them. */
export async function pageStyle(paper: Paper, css: string): Promise<Markup> {
  const picture = headerPicture(paper, css);
  // What the page style names is not waited for when the page is printed.
  const image = new Image();
  image.src = picture;
  await image.decode();
  return new Markup(`<style>
    html { font-size: ${paper.fontSize}pt; print-color-adjust: exact; }
    main { width: ${textWidth(paper)}mm; }
    .used { height: ${paper.startAt}mm; }
    @page {
      margin: ${paper.top + headerHeight(paper.fontSize)}mm ${BORDER}mm ${BORDER}mm ${paper.left}mm !important;
      @top-center { content: url("${picture}"); vertical-align: bottom; }
    }
    ${paper.startAt ? '@page :first { @top-center { content: ""; } }' : ""}
  </style>`);
}

/** Below the upper border. The text is laid out once more, in columns as high as the text of a page. */
export function endOfText(paper: Paper): number {
  const height = headerHeight(paper.fontSize);
  const pixels = (millimetres: number): number => Math.round(millimetres / PIXEL);
  const columns = document.createElement("div");
  columns.className = "columns";
  columns.style.width = `${textWidth(paper)}mm`;
  columns.style.height = `${pixels(HEIGHT) - pixels(paper.top + height) - pixels(BORDER)}px`;
  const text = document.querySelector("main")?.cloneNode(true) as HTMLElement;
  const mark = document.createElement("div");
  text.append(mark);
  columns.append(text);
  document.body.append(columns);
  const end = mark.getBoundingClientRect().top - columns.getBoundingClientRect().top;
  columns.remove();
  return height + end * PIXEL;
}
