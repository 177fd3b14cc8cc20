/** Channels between pages and the host. Their payloads stand in `shared/types/desktop.ts`, for both sides. */
import type { HostMessages, HostQuestions, PageMessages } from "../../shared/types/desktop.ts";
import { log } from "./log.ts";
import type { DesktopWindow } from "./window.ts";
import { windows } from "./windows.ts";

type Hearer = (payload: never, from: DesktopWindow) => unknown;
interface Answerer {
  answer: Hearer;
  patience: number;
}

/** The page stands still while it waits. */
const usualPatience = 2000;

const hearers = new Map<string, Hearer[]>();
const answerers = new Map<string, Answerer>();

const late = (patience: number): Promise<null> =>
  new Promise((resolve) => {
    setTimeout(resolve, patience, null).unref();
  });

const running = new Set<Promise<unknown>>();

/** What goes wrong in a module is written down, and the others go on. */
async function attempt(channel: string, work: () => unknown): Promise<unknown> {
  const done = (async () => work())();
  running.add(done);
  try {
    return await done;
  } catch (error) {
    log.error("%s: %s", channel, error);
    return null;
  } finally {
    running.delete(done);
  }
}

export const messages = {
  on<Channel extends keyof HostMessages>(
    channel: Channel,
    hear: (payload: HostMessages[Channel], from: DesktopWindow) => unknown,
  ): void {
    hearers.set(channel, [...(hearers.get(channel) ?? []), hear]);
  },

  /**
   * Answers a question for which the page waits, with null when that takes longer than the milliseconds of
   * `patience`. Until then the host can't run anything in that page.
   */
  answer<Channel extends keyof HostQuestions>(
    channel: Channel,
    answer: (
      payload: HostQuestions[Channel]["payload"],
      from: DesktopWindow,
    ) => HostQuestions[Channel]["answer"] | Promise<HostQuestions[Channel]["answer"]>,
    patience = usualPatience,
  ): void {
    answerers.set(channel, { answer, patience });
  },

  /** To the page of a window, if it is open. */
  send<Channel extends keyof PageMessages>(
    name: string,
    channel: Channel,
    payload: PageMessages[Channel],
  ): void {
    windows.find(name)?.send(channel, payload);
  },

  /** Ends when all that pages have asked for is done, such as copying scans. */
  async finish(): Promise<void> {
    while (running.size) await Promise.allSettled(running);
  },

  /** What a page has said goes to whoever hears the channel. */
  async take(from: DesktopWindow, channel: string, payload: unknown, mayTake = false): Promise<unknown> {
    const question = answerers.get(channel);
    if (question) {
      const answer = attempt(channel, () => question.answer(payload as never, from));
      return mayTake ? answer : Promise.race([answer, late(question.patience)]);
    }
    const all = hearers.get(channel);
    if (!all) log.warn("nobody hears the channel %s", channel);
    await Promise.all((all ?? []).map((hear) => attempt(channel, () => hear(payload as never, from))));
    return null;
  },
};

windows.onMessage((from, { channel, payload, mayTake }) => messages.take(from, channel, payload, mayTake));
