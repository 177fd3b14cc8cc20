/**
 * Runs before each test file. What a failed test leaves behind in a page or a practice, such as an open question or half
 * a record, can make it fail again for certain: its last repetition finds everything as at the beginning of the file.
 */
import { beforeEach, TestRunner } from "vitest";
import { sharesForTries } from "./tries.ts";

const lastRepetition = 2;
const hooksOf = TestRunner.getSuiteHooks;

beforeEach(async ({ task }) => {
  const isLast = (task.result?.retryCount ?? 0) >= lastRepetition;
  if (!isLast || sharesForTries() || !task.file.name.endsWith(".page.test.ts")) return;
  const suites = [];
  for (let { suite } = task; suite; { suite } = suite) suites.push(suite);
  suites.push(task.file);
  for (const suite of suites) {
    for (const end of hooksOf(suite).afterAll.toReversed()) {
      // It may complain of what the failed test has done.
      await Promise.resolve(end(suite)).catch(() => {});
    }
  }
  for (const suite of suites.reverse()) for (const begin of hooksOf(suite).beforeAll) await begin(suite);
});
