/*
 * Runs the stack model on a test server with two windows open and checks what is stored and what
 * frames arrive. Changes go in as HTTP posts of JSON Patch lists through one window; the results
 * are read back over the same API, from the model, or from the frames that the other window has
 * collected. Server and login are shared by the tests, while the stacks are deleted and both
 * windows opened afresh before every test, so counts of frames start at zero.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { PzsConfig } from "../../../lib/practice/types.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { startWindows, type WorkingWindow } from "../../../test/windows.ts";
import { stack } from "./model.ts";

const identity = "A11111020@P22222333444";
const pzsConfig = { [identity]: {} } as unknown as PzsConfig;

let rest: TestRestApp;
let windows: Awaited<ReturnType<typeof startWindows>>;
let first: WorkingWindow;
let second: WorkingWindow;

beforeAll(async () => {
  const pzsAccount = { sestra: { [identity]: { roles: ["sestra"] } } };
  rest = await startRestApp({ models: [stack], withAccounts: true, settings: { pzsConfig, pzsAccount } });
  await rest.loginAs("sestra");
  windows = await startWindows(rest);
});
afterAll(async () => {
  // The windows go before the server they are connected to.
  await windows.close();
  await rest.close();
});
beforeEach(async () => {
  await rest.models.stack.destroyAll();
  // Both windows have the same identity, so a change is withheld from the window that sent it and
  // not from everyone with that identity.
  [first, second] = [await windows.open(identity), await windows.open(identity)];
});
afterEach(() => Promise.all([first.close(), second.close()]));

/**
 * The key stands in the path unescaped, which holds while a code has neither "/" nor "~", the
 * special characters of a JSON Pointer.
 */
const add = (code: string, value: unknown = {}) => ({
  op: "add",
  path: `/patients/@pacient kod=${code}`,
  value,
});
const read = async () => (await first.get("/stacks/data")).body;
/**
 * Needs a stored stack: before the first patch read() gives {} and there are no patients to list.
 * The codes come in the order in which they were added.
 */
const codes = async () => Object.keys((await read()).patients).map((key) => key.replace("@pacient kod=", ""));

describe("two windows share the waiting room", () => {
  it("changes that arrive together are all kept, in one stack, and reach the other window", async () => {
    // No stack exists yet, so the twenty posts below also compete to create it; without turns
    // several could be created, hence the check for one stack at the end.
    expect(await read()).toEqual({});
    const numbers = Array.from({ length: 10 }, (_, n) => n);
    const answers = await Promise.all(
      numbers.flatMap((n) => [
        first.post("/stacks/data", [add(`A${n}`)]),
        second.post("/stacks/data", [add(`B${n}`)]),
      ]),
    );
    expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([204]));
    expect((await codes()).sort()).toEqual([...numbers.map((n) => `A${n}`), ...numbers.map((n) => `B${n}`)]);
    expect(await rest.models.stack.find()).toHaveLength(1);

    // The answers to the posts don't tell whether the frames have reached the windows, so these
    // are waited for separately.
    await Promise.all([first.settled(), second.settled()]);
    // With n from 0 to 9 a code has two characters, so the last two of the path are the code, and
    // sorting as text keeps the order of the numbers.
    const got = ({ frames }: WorkingWindow) => frames.map(({ payload }) => payload[0].path.slice(-2)).sort();
    expect(got(first)).toEqual(numbers.map((n) => `B${n}`));
    expect(got(second)).toEqual(numbers.map((n) => `A${n}`));
  });

  it("the other window hears of the changes in the order in which they were made", async () => {
    await first.post("/stacks/data", [add("A", { n: 0 })]);
    const patch = (n: number) => [{ op: "replace", path: "/patients/@pacient kod=A/n", value: n }];
    await Promise.all([1, 2, 3, 4, 5].map((n) => first.post("/stacks/data", patch(n))));
    await second.settled();
    // Which of the five posts is applied last is open, so the last frame is compared with the
    // stored value and not with 5.
    expect(second.frames.at(-1)?.payload[0].value).toBe((await read()).patients["@pacient kod=A"].n);
  });

  it("a new day replaces the old one for both", async () => {
    await first.post("/stacks/data", [add("A")]);
    const day = { pastPatientsList: [], patientsList: ["B"], patients: { "@pacient kod=B": { order: 0 } } };
    expect((await second.post("/stacks/start-new", day)).status).toBe(204);
    expect((await first.next("STACK_SET_DATA")).payload).toEqual(day);
    expect(await read()).toEqual(day);
    await first.post("/stacks/data", [add("C")]);
    // The day was stored with its two lists, but the first patch after it stores the stack without
    // them, so patients alone remains.
    expect(Object.keys(await read())).toEqual(["patients"]);
    expect(await codes()).toEqual(["B", "C"]);
    expect(second.frames.map(({ type }) => type)).not.toContain("STACK_SET_DATA");
  });
});

describe("a patch that can't be applied", () => {
  it.each([
    ["leads nowhere", [add("B"), { op: "remove", path: "/patients/nobody" }]],
    ["fails its own test", [add("B"), { op: "test", path: "/patients/@pacient kod=A", value: 1 }]],
    ["reaches for a prototype", [{ op: "add", path: "/patients/__proto__/x", value: 1 }]],
    ["reaches for a constructor", [{ op: "move", from: "/constructor/name", path: "/patients/x" }]],
    [
      "copies, as copies of copies fill the memory",
      [add("B"), { op: "copy", from: "/patients", path: "/x" }],
    ],
    ["is no operation", [add("B"), null]],
  ])("changes nothing and is not passed on when it %s", async (_what, patch) => {
    // This valid patch gives the other window its one frame; a second frame would mean that the
    // refused patch was passed on.
    await first.post("/stacks/data", [add("A")]);
    expect((await first.post("/stacks/data", patch)).status).toBe(422);
    // Several of the patches begin with a valid add of B, so B would show up here if a patch were
    // applied in part.
    expect(await codes()).toEqual(["A"]);
    await second.settled();
    expect(second.frames).toHaveLength(1);
  });
});
