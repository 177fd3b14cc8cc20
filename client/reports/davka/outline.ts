/** The month's overview: a table that opens level by level, from the insurers down to single items. */

/** Deeper rows have nothing below them. */
const DEEPEST_SWITCH = 2;

/** The place of the row's label among its cells. */
const levelOf = (row: HTMLTableRowElement): number =>
  Math.max(
    0,
    [...row.cells].findIndex(({ textContent }) => textContent.trim()),
  );

/** Gives the row on which to begin. */
export function setUpOutline(table: HTMLTableElement): HTMLElement | undefined {
  const all = [...table.rows];
  const rows = all
    .filter((row) => !row.classList.contains("header"))
    .map((row) => ({ row, level: levelOf(row) }));
  // Labels stand in the first columns, amounts behind them.
  const labels = Math.max(0, ...rows.map(({ level }) => level)) + 1;
  for (const row of all) {
    for (const cell of [...row.cells].slice(labels)) cell.classList.add("amount");
    row.insertCell(0).className = "switch";
  }
  let depth = 0;

  function show(): void {
    for (const { row, level } of rows) {
      row.hidden = level > depth;
      const sign = row.cells[0];
      if (!sign || level > DEEPEST_SWITCH) continue;
      sign.textContent = level >= depth ? "+" : "-";
      sign.classList.toggle("open", level < depth);
    }
  }
  function turn(level: number): void {
    depth = level === depth ? level + 1 : level;
    show();
  }
  function focus(row: HTMLElement | undefined): void {
    if (!row) return;
    for (const one of rows) one.row.tabIndex = one.row === row ? 0 : -1;
    row.focus();
    row.scrollIntoView({ block: "nearest" });
  }
  function onKey(event: KeyboardEvent, row: HTMLTableRowElement, level: number): void {
    const shown = rows.flatMap((one) => (one.row.hidden ? [] : [one.row]));
    const place = shown.indexOf(row);
    const next: { [key: string]: HTMLElement | undefined } = {
      ArrowUp: shown[place - 1],
      ArrowDown: shown[place + 1],
      Home: shown[0],
      End: shown.at(-1),
    };
    if (event.key === "Enter" || event.key === " ") turn(level);
    else if (event.key in next) focus(next[event.key]);
    else return;
    event.preventDefault();
  }

  for (const { row, level } of rows) {
    row.classList.add(`level-${Math.min(level, 4)}`);
    row.tabIndex = -1;
    row.addEventListener("click", () => {
      turn(level);
      focus(row);
    });
    row.addEventListener("keydown", (event) => onKey(event, row, level));
  }
  show();
  const first = rows[0]?.row;
  if (first) first.tabIndex = 0;
  return first;
}
