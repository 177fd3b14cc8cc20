import type { Reporter, TestCase, TestModule } from "vitest/node";

/** What went wrong at first, and in which line of the test. */
function faultOf(test: TestCase): string {
  const [error] = test.result().errors ?? [];
  const line = error?.stacks?.findLast(({ file }) => file === test.module.moduleId)?.line;
  return `${line ?? "?"}: ${error?.message.split("\n")[0]}`;
}

/** Names the tests that failed at first: on a build machine they are repeated, and their faults would go unseen. */
export default class RepeatedTests implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]): void {
    const repeated = modules.flatMap(({ children, relativeModuleId }) =>
      [...children.allTests()]
        .filter((test) => test.diagnostic()?.flaky)
        .map((test) => `  ${relativeModuleId} > ${test.fullName}\n    ${faultOf(test)}`),
    );
    if (repeated.length) console.log(`\nPassed only when repeated:\n${repeated.join("\n")}`);
  }
}
