/**
 * Runs before each test file. What servers and tools write while they are tested belongs to the test, as what goes to
 * the console does: it is shown when that test fails.
 */
for (const [stream, say] of [
  ["stdout", console.log.bind(console)],
  ["stderr", console.error.bind(console)],
] as const)
  process[stream].write = ((chunk: string | Uint8Array, ...more: unknown[]) => {
    say("%s", (typeof chunk === "string" ? chunk : Buffer.from(chunk).toString()).replace(/\n$/, ""));
    const done = more.find((one) => typeof one === "function");
    if (done) process.nextTick(done as () => void);
    return true;
  }) as typeof process.stdout.write;
