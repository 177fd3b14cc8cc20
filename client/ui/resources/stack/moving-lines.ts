/**
 * Lines that change their places are moved with `insertBefore`, which takes the focus from the field that is written
 * in. This list moves them whole, with focus, caret and undo steps.
 */
export function keepFocusInMoves(list: HTMLElement): void {
  const insert = list.insertBefore.bind(list);
  list.insertBefore = <T extends Node>(line: T, next: Node | null): T => {
    if (line.parentNode !== list || !("moveBefore" in list)) return insert(line, next);
    list.moveBefore(line, next);
    return line;
  };
}
