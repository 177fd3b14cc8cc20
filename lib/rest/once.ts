/** How long an answer is kept after the work has ended: the browser notices a broken connection late. */
const keptFor = 60_000;

/**
 * When a connection breaks before the answer, a browser sends the request again by itself, and its page hears only the
 * second answer. Work of the same key runs once; who asks again gets the first result or refusal.
 */
export class Once {
  readonly #known = new Map<string, Promise<unknown>>();

  has(key: string): boolean {
    return this.#known.has(key);
  }

  run(key: string, work: () => Promise<unknown>): Promise<unknown> {
    const known = this.#known.get(key);
    if (known) return known;
    const result = work();
    this.#known.set(key, result);
    const forgetLater = (): void => void setTimeout(() => this.#known.delete(key), keptFor).unref();
    result.then(forgetLater, forgetLater);
    return result;
  }
}
