/**
 * Tables that a laboratory has set with blanks. A line that wraps on paper would put findings below the wrong germ, so
 * the table gets narrower where all of its lines are empty, and then its letters smaller, by the width of their place.
 */
import { htmlToExactText } from "../../../shared/html-text.ts";
import { isRow } from "../../../shared/in-columns.ts";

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

/** Older programs kept each line as a block. */
function joinLines(element: Element): void {
  for (const end of element.querySelectorAll(":is(div, p) > br:last-child"))
    if (!end.nextSibling) end.remove();
  for (const block of element.querySelectorAll("div, p")) {
    if (block.previousSibling) block.before("\n");
    if (block.nextSibling instanceof Text) block.after("\n");
    block.replaceWith(...block.childNodes);
  }
  for (const end of element.querySelectorAll("br")) end.replaceWith("\n");
}

/** Sign by sign, as formatting parts a line into several texts. */
function changeSigns(
  texts: readonly Text[],
  change: (sign: string, column: number, line: number) => string,
): void {
  let [column, line] = [0, 0];
  for (const text of texts) {
    text.data = text.data.replace(/[\s\S]/g, (sign) => {
      if (sign === "\n") {
        column = 0;
        line++;
        return sign;
      }
      const changed = change(sign, column, line);
      column += Math.max(1, changed.length);
      return changed;
    });
  }
}

/** Of the blanks that all rows share, two are left. */
function narrow(texts: readonly Text[], isRow: readonly boolean[]): void {
  const rows = linesOf(texts).filter((_, line) => isRow[line]);
  const width = Math.max(...rows.map(({ length }) => length));
  const spare = new Set<number>();
  let blanks = 0;
  for (let column = 0; column < width; column++) {
    blanks = rows.every((row) => !row[column]?.trim()) ? blanks + 1 : 0;
    if (blanks > GAP) spare.add(column);
  }
  changeSigns(texts, (sign, column, line) => (isRow[line] && spare.has(column) ? "" : sign));
}

/** Its style is in `report.css`. Sentences stay as they are. */
export function setLabTable(element: HTMLElement): void {
  const text = htmlToExactText(element.innerHTML);
  if (!text.includes("\n") || !isRow(text) || element.querySelector("li, tr")) return;

  joinLines(element);
  const texts = textsOf(element);
  const hasColumns = linesOf(texts).map(isRow);
  changeSigns(texts, (sign, column) => (sign === "\t" ? " ".repeat(8 - (column % 8)) : sign));
  // A row that fills its columns looks like a sentence, but is not much longer than the others.
  const lines = linesOf(texts);
  const longest = 1.25 * Math.max(...lines.map(({ length }, line) => (hasColumns[line] ? length : 0)));
  narrow(
    texts,
    lines.map(({ length }) => length <= longest),
  );
  const lengths = linesOf(texts).map(({ length }) => length);
  const width = Math.max(0, ...lengths.filter((length, line) => hasColumns[line] && length <= LONGEST));
  const letters = Math.max(1, ...lengths.filter((length) => length <= 1.25 * width));

  const [table, all] = [document.createElement("span"), document.createElement("span")];
  table.className = "lab-table";
  table.style.setProperty("--letters", String(letters));
  all.append(...element.childNodes);
  table.append(all);
  element.append(table);
  // Behind a block this would be an empty line.
  if (element.nextSibling instanceof HTMLBRElement) element.nextSibling.remove();
}
