import { randomBytes, scrypt, timingSafeEqual } from "node:crypto";

/** About 90 ms and 32 MB for each check. */
const cost = { N: 2 ** 15, r: 8, p: 1 };
const keyLength = 32;
const newSalt = () => randomBytes(16).toString("base64");

function derive(password: string, salt: string, options: typeof cost): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    // The same letters can be typed as different characters, depending on the keyboard.
    const text = password.normalize("NFKC");
    const maxmem = 256 * options.N * options.r;
    scrypt(text, salt, keyLength, { ...options, maxmem }, (error, key) =>
      error ? reject(error) : resolve(new Uint8Array(key)),
    );
  });
}

/** What each caller's address still waits for; the address whose turn is next stands first. */
const waiting = new Map<string, (() => Promise<void>)[]>();
let isWorking = false;

/**
 * One at a time: the databases read through the same few threads and must not wait behind a flood of logins. Callers
 * take turns, so that nobody else waits behind it either.
 */
function inTurn<T>(caller: string, work: () => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const job = () => work().then(resolve, reject);
    waiting.set(caller, [...(waiting.get(caller) ?? []), job]);
    if (!isWorking) void workOff();
  });
}

async function workOff(): Promise<void> {
  isWorking = true;
  for (let [next] = waiting; next; [next] = waiting) {
    const [caller, [job, ...others]] = next;
    waiting.delete(caller);
    await job?.();
    // Behind all who have come meanwhile.
    const later = [...others, ...(waiting.get(caller) ?? [])];
    waiting.delete(caller);
    if (later.length > 0) waiting.set(caller, later);
  }
  isWorking = false;
}

export function hashPassword(password: string): Promise<string> {
  return inTurn("", async () => {
    const salt = newSalt();
    const key = await derive(password, salt, cost);
    return ["scrypt", cost.N, cost.r, cost.p, salt, Buffer.from(key).toString("base64")].join("$");
  });
}

/** Without a stored hash it takes as long and gives false: the answer's time must not tell which accounts exist. */
export function verifyPassword(
  password: string,
  stored: string | undefined,
  callerAddress = "",
): Promise<boolean> {
  return inTurn(callerAddress, async () => {
    const [kind, N, r, p, salt = "", key = ""] = (stored ?? "").split("$");
    if (kind !== "scrypt") {
      await derive(password, newSalt(), cost);
      return false;
    }
    const expected = new Uint8Array(Buffer.from(key, "base64"));
    const options = { N: Number(N), r: Number(r), p: Number(p) };
    const given = await derive(password, salt, options);
    return expected.length === given.length && timingSafeEqual(expected, given);
  });
}
