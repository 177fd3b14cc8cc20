import type { Reporter, TestModule } from "vitest/node";

/** Names the tests that failed at first: on a build machine they are repeated, and their faults would go unseen. */
export default class RepeatedTests implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]): void {
    const repeated = modules.flatMap(({ children, relativeModuleId }) =>
      [...children.allTests()]
        .filter((test) => test.diagnostic()?.flaky)
        .map(({ fullName }) => `  ${relativeModuleId} > ${fullName}`),
    );
    if (repeated.length) console.log(`\nPassed only when repeated:\n${repeated.join("\n")}`);
  }
}
