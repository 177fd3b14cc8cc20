import type { Page } from "playwright-core";
import type { HostQuestions, PageMessages } from "../shared/types/desktop.ts";

/** The desktop host as a page knows it: it notes what it gets, and says something when the test does. */
export interface Desktop {
  /** What came since the last look, in order. */
  got(): Promise<[channel: string, payload: unknown][]>;
  say<Channel extends keyof PageMessages>(channel: Channel, payload: PageMessages[Channel]): Promise<void>;
}

type Host = { got: [string, unknown][]; files: File[]; say(channel: string, payload: unknown): void };
type Answers = { [Channel in keyof HostQuestions]?: HostQuestions[Channel]["answer"] };

/** Where the browser has a file from: only who drives it can ask. */
async function offerFilePaths(page: Page): Promise<void> {
  await page.exposeFunction("hostFilePath", async (index: number) => {
    const session = await page.context().newCDPSession(page);
    const { result } = await session.send("Runtime.evaluate", { expression: `host.files[${index}]` });
    const { path } = await session.send("DOM.getFileInfo", { objectId: result.objectId as string });
    await session.detach();
    return path;
  });
}

/** Call it before the page is opened. `answers` are those to questions for which the page waits. */
export async function installDesktop(page: Page, answers: Answers = {}): Promise<Desktop> {
  await offerFilePaths(page);
  await page.addInitScript((answers: { [channel: string]: unknown }) => {
    const listeners = new Map<string, Set<(payload: unknown) => void>>();
    const host: Host = {
      got: [],
      files: [],
      say: (channel, payload) => {
        for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload);
      },
    };
    const olvaDesktop = {
      // A real one carries messages to another program, as text.
      send: (channel: string, payload?: unknown) =>
        host.got.push([channel, payload === undefined ? payload : JSON.parse(JSON.stringify(payload))]),
      sendSync: (channel: string) => answers[channel] ?? null,
      filePath: (file: File) =>
        (window as unknown as { hostFilePath(index: number): Promise<string> }).hostFilePath(
          host.files.push(file) - 1,
        ),
      on: (channel: string, listener: (payload: unknown) => void) => {
        const all = listeners.get(channel) ?? new Set();
        listeners.set(channel, all.add(listener));
        return () => all.delete(listener);
      },
    };
    Object.assign(window, { host, olvaDesktop });
  }, answers);
  return {
    got: () => page.evaluate(() => (window as unknown as { host: Host }).host.got.splice(0)),
    say: (channel, payload) =>
      page.evaluate(([name, data]) => (window as unknown as { host: Host }).host.say(name as string, data), [
        channel,
        payload,
      ] as const),
  };
}
