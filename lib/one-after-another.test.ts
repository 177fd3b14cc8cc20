/*
 * Checks the order of queued jobs by the log they write, with delays chosen so that a job that
 * didn't wait its turn would write too early.
 */
import { setTimeout as wait } from "node:timers/promises";
import { describe, expect, it } from "vitest";
import { OneAfterAnother } from "./one-after-another.ts";

describe("jobs of one key", () => {
  it("run in the order in which they were asked for, other keys beside them", async () => {
    const turns = new OneAfterAnother();
    const log: string[] = [];
    const job = (name: string, ms: number) => async () => {
      log.push(`${name} begins`);
      await wait(ms);
      log.push(`${name} ends`);
    };
    await Promise.all([
      turns.run("a", job("first", 30)),
      turns.run("a", job("second", 0)),
      turns.run("b", job("other", 0)),
    ]);
    expect(log).toEqual([
      "first begins",
      "other begins",
      "other ends",
      "first ends",
      "second begins",
      "second ends",
    ]);
  });

  it("go on after a failure, which only its own caller hears of", async () => {
    const turns = new OneAfterAnother();
    const failed = turns.run("a", () => Promise.reject(new Error("full disk")));
    const next = turns.run("a", () => "stored");
    await expect(failed).rejects.toThrow("full disk");
    expect(await next).toBe("stored");
  });

  it("may ask for their own key; the others wait for all that was started", async () => {
    const turns = new OneAfterAnother();
    const log: string[] = [];
    const outer = turns.run("a", async () => {
      // Runs inside the outer turn; if it stood behind that turn in the common line, each would
      // wait for the other forever.
      await turns.run("a", () => log.push("inner"));
      // Doesn't hold up the result of outer, but the turn ends only after these 20 ms, and next
      // begins after that.
      void turns.run("a", async () => {
        await wait(20);
        log.push("not waited for");
      });
      return "done";
    });
    const next = turns.run("a", () => log.push("next"));
    expect(await outer).toBe("done");
    await next;
    expect(log).toEqual(["inner", "not waited for", "next"]);
  });

  it("wait like everybody else when their starter has ended", async () => {
    const turns = new OneAfterAnother();
    const log: string[] = [];
    let late: Promise<unknown> = Promise.resolve();
    await turns.run("a", () => {
      // The braces return nothing, so the turn ends without waiting. The call 10 ms later still
      // carries that turn, finds it ended and joins the line behind "current", which takes 30 ms.
      late = wait(10).then(() => turns.run("a", () => log.push("late")));
    });
    await Promise.all([
      turns.run("a", async () => {
        await wait(30);
        log.push("current");
      }),
      late,
    ]);
    expect(log).toEqual(["current", "late"]);
  });
});
