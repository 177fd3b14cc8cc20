/** Milliseconds without a sign of life after which a line counts as dead. */
export const SILENCE = 30_000;

/** What an address answers, piece by piece. Fails when nothing comes for that many milliseconds. */
export async function* receive(url: string | URL, patience = SILENCE): AsyncGenerator<Uint8Array> {
  const stop = new AbortController();
  const timer = setTimeout(() => stop.abort(new Error(`${url} has fallen silent`)), patience);
  try {
    const answer = await fetch(url, { signal: stop.signal });
    if (!answer.ok || !answer.body) throw new Error(`${url} answers ${answer.status}`);
    for await (const piece of answer.body as unknown as AsyncIterable<Uint8Array>) {
      timer.refresh();
      yield piece;
    }
  } finally {
    clearTimeout(timer);
    stop.abort();
  }
}
