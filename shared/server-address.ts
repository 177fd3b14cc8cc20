/** A data server's address as the user types it: a computer's name is enough. Nothing for what is none. */
export function toServerAddress(text: string): string | undefined {
  const typed = text.trim();
  const whole = /^https?:\/\//i.test(typed) ? typed : `http://${typed}`;
  if (!typed || !URL.canParse(whole)) return undefined;
  const url = new URL(whole);
  // The usual port of http need not be written, but can be.
  if (url.protocol === "http:" && !url.port && !/:80(\/|$)/.test(whole)) url.port = "3000";
  return `${url.origin}/`;
}
