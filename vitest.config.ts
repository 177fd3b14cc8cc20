import { defineConfig } from "vitest/config";
import { tryDay } from "./test/another-day.ts";

// Rules go by the local calendar: every run has the practice's zone and language, whatever the machine has.
process.env.TZ = "Europe/Bratislava";
process.env.LC_ALL = "C.UTF-8";
if (process.env.OLVA_TODAY) tryDay(process.env.OLVA_TODAY);

export default defineConfig({
  test: {
    include: ["**/*.test.ts"],
    exclude: ["**/node_modules/**", "dist/**"],
    pool: "forks",
    maxWorkers: 6,
    setupFiles: ["test/shown-when-failed.ts", "test/begin-anew.ts"],
    silent: "passed-only",
    // Many start a server or a browser: to name them all would hide what counts.
    slowTestThreshold: 60_000,
    // Whole servers and browsers start in these tests: a busy machine must not fail them.
    testTimeout: 180_000,
    hookTimeout: 600_000,
    expect: { poll: { timeout: 60_000 } },
    retry: process.env.CI ? 2 : 0,
  },
});
