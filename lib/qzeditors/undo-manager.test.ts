/*
 * Checks the undo history through a log of executed commands, its counters and a callback spy.
 */
import { expect, it, vi } from "vitest";
import { UndoManager } from "./undo-manager.ts";

it("keeps the newest commands, and a new one ends what could be done again", () => {
  const done: string[] = [];
  const manager = new UndoManager();
  const command = (name: string) => ({
    undo: () => {
      done.push(`-${name}`);
      // Ignored while a command runs; otherwise it would cut off the redo branch.
      manager.add({});
    },
    redo: () => done.push(`+${name}`),
  });
  manager.setLimit(3);
  for (const name of ["a", "b", "c", "d"]) manager.add(command(name));
  // The limit has dropped "a", so the last undo finds nothing and logs nothing.
  manager.undo().undo().redo().undo().undo().undo();
  expect(done).toEqual(["-d", "-c", "+c", "-c", "-b"]);
  expect([manager.hasUndo(), manager.hasRedo(), manager.commands.length]).toEqual([false, true, 3]);
  // Redo returns to "b", "e" replaces "c" and "d", then "f" replaces "e": two remain.
  manager.redo().add(command("e")).add(command("f"), true);
  expect([manager.hasRedo(), manager.commands.length]).toEqual([false, 2]);
});

it("tells of changes alone", () => {
  const callback = vi.fn();
  const manager = new UndoManager();
  manager.setCallback(callback);
  manager.clear();
  manager.undo().redo();
  expect(callback).not.toHaveBeenCalled();
  manager.add({}).clear();
  expect(callback).toHaveBeenCalledTimes(2);
});
