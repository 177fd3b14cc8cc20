/**
 * Tables that a laboratory has set with blanks. A line that wraps on paper would put findings below the wrong germ, so
 * the table gets narrower where all of its lines are empty, and then its letters smaller, by the width of their place.
 */
import { htmlToExactText } from "../../../shared/html-text.ts";

/** The editor's class for results, and what `inColumns` puts around them in a text. */
const TABLES = 'div.in-columns, span[style*="monospace"][style*="pre-wrap"]';
/** Blanks between two columns. */
const GAP = 2;
/** Letters of a line. Longer ones are sentences, and wrap: in one line nobody could read them. */
const LONGEST = 200;

export const findLabTables = (root: ParentNode): HTMLElement[] => [
  ...root.querySelectorAll<HTMLElement>(TABLES),
];

function textsOf(element: Element): Text[] {
  const walker = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  return texts;
}

const linesOf = (texts: readonly Text[]): string[] =>
  texts
    .map(({ data }) => data)
    .join("")
    .split("\n")
    .map((line) => line.trimEnd());

/** Sign by sign, as formatting parts a line into several texts. */
function changeSigns(texts: readonly Text[], change: (sign: string, column: number) => string): void {
  let column = 0;
  for (const text of texts) {
    text.data = text.data.replace(/[\s\S]/g, (sign) => {
      const changed = sign === "\n" ? sign : change(sign, column);
      column = sign === "\n" ? 0 : column + Math.max(1, changed.length);
      return changed;
    });
  }
}

/** Of the blanks that all lines share, two are left. */
function narrow(texts: readonly Text[]): void {
  const lines = linesOf(texts);
  const width = Math.max(...lines.map(({ length }) => length));
  const spare = new Set<number>();
  let blanks = 0;
  for (let column = 0; column < width; column++) {
    blanks = lines.every((line) => !line[column]?.trim()) ? blanks + 1 : 0;
    if (blanks > GAP) spare.add(column);
  }
  changeSigns(texts, (sign, column) => (spare.has(column) ? "" : sign));
}

/** Its style is in `report.css`. Sentences stay as they are, and so do lines that older programs kept as blocks. */
export function setLabTable(element: HTMLElement): void {
  const hasColumns = htmlToExactText(element.innerHTML)
    .split("\n")
    .map((line) => /\S(?:\t|\s{3,})\S/.test(line));
  if (hasColumns.length < 2 || !hasColumns.includes(true) || element.querySelector("div, li, p, tr")) return;

  for (const end of element.querySelectorAll("br")) end.replaceWith("\n");
  const texts = textsOf(element);
  changeSigns(texts, (sign, column) => (sign === "\t" ? " ".repeat(8 - (column % 8)) : sign));
  narrow(texts);
  const lengths = linesOf(texts).map(({ length }) => length);
  const width = Math.max(0, ...lengths.filter((length, line) => hasColumns[line] && length <= LONGEST));
  // A row that fills its columns looks like a sentence, but is not much longer than the others.
  const letters = Math.max(1, ...lengths.filter((length) => length <= 1.25 * width));

  const [table, lines] = [document.createElement("span"), document.createElement("span")];
  table.className = "lab-table";
  table.style.setProperty("--letters", String(letters));
  lines.append(...element.childNodes);
  table.append(lines);
  element.append(table);
  // Behind a block this would be an empty line.
  if (element.nextSibling instanceof HTMLBRElement) element.nextSibling.remove();
}
