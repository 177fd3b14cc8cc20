/** A bounded history of commands. It knows nothing of what they do. */

export interface Command {
  undo?: () => void;
  redo?: () => void;
}

export class UndoManager<C extends Command = Command> {
  /** Oldest first. */
  commands: C[] = [];
  /** The command that describes the present state; -1 for none. */
  index = -1;
  /** 0 keeps all. */
  limit = 0;
  isExecuting = false;
  callback: (() => void) | undefined;

  /** Ends the redo branch. With `replaceLast` the newest command that remains goes too. */
  add(command: C, replaceLast = false): this {
    if (this.isExecuting) return this;
    this.commands.splice(this.index + 1);
    if (replaceLast) this.commands.pop();
    this.commands.push(command);
    if (this.limit > 0) this.commands.splice(0, this.commands.length - this.limit);
    this.index = this.commands.length - 1;
    this.callback?.();
    return this;
  }

  #run(action: (() => void) | undefined, step: 1 | -1): this {
    this.isExecuting = true;
    try {
      action?.();
    } finally {
      this.isExecuting = false;
    }
    this.index += step;
    this.callback?.();
    return this;
  }

  undo(): this {
    const command = this.commands[this.index];
    return command ? this.#run(() => command.undo?.(), -1) : this;
  }

  redo(): this {
    const command = this.commands[this.index + 1];
    return command ? this.#run(() => command.redo?.(), 1) : this;
  }

  clear(): void {
    const hadCommands = this.commands.length > 0;
    this.commands = [];
    this.index = -1;
    if (hadCommands) this.callback?.();
  }

  hasUndo(): boolean {
    return this.index !== -1;
  }

  hasRedo(): boolean {
    return this.index < this.commands.length - 1;
  }

  setLimit(limit: number): void {
    this.limit = limit;
  }

  setCallback(callback: (() => void) | undefined): void {
    this.callback = callback;
  }
}
