/*
 * Forks a program file that does not exist and sends to it at once, so that more than one error
 * can arise.
 */
import { expect, it } from "vitest";
import { forkProgram } from "./fork-program.ts";

it("a program that can't start fails without an error that nobody catches", async () => {
  const child = forkProgram("x.ts", [], { execPath: "/nowhere" });
  const failures: unknown[] = [];
  // `once` keeps the first error alone; later ones fall to the listener that `forkProgram` adds.
  child.once("error", ({ code }: NodeJS.ErrnoException) => failures.push(code));
  child.send("a message");
  await new Promise((resolve) => child.once("close", resolve));
  expect(failures).toEqual(["ENOENT"]);
});
