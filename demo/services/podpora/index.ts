/** Plays the maker's help desk: it takes tickets with pictures, and checks them as strictly as the real one. */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { createServer, type IncomingMessage } from "node:http";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { listen, play } from "../stand-in.ts";

const key = "DemoPodporaKluc12345";
/**
 * The limit holds for each file by itself, not for the sum: 20 * 1024 * 1024 is 20,971,520 bytes,
 * and a file of exactly that size still passes.
 */
const longestFile = 20 * 1024 * 1024;

export interface TakenTicket {
  email: string;
  subject: string;
  description: string;
  status: number;
  priority: number;
  tags: string[];
  /** Files of its pictures. */
  pictures: string[];
}

export type PodporaDeeds = {
  /** Refuses that many tickets from now on. */
  refuse(count: number): void;
  /** Takes what comes, and never answers. */
  stall(isStalling: boolean): void;
  /** All that were taken, the oldest first. */
  tickets(): TakenTicket[];
  /** How often somebody tried to send one. */
  tries(): number;
};

interface Fault {
  field: string;
  message: string;
}

/**
 * Judges all the rules before it answers, so a form with a bad email and a blank subject gets both
 * faults at once. An empty list means that the form may be kept.
 */
function faultsOf(form: FormData): Fault[] {
  const text = (name: string) => String(form.get(name) ?? "");
  // A missing field reads as an empty text, which Number turns into 0; that lies below both ranges
  // used here, so it fails like a wrong value. A fraction such as 2.5 fails by isInteger.
  const isIn = (name: string, from: number, to: number) => {
    const value = Number(text(name));
    return Number.isInteger(value) && value >= from && value <= to;
  };
  const files = form.getAll("attachments[]");
  const rules: [string, boolean, string][] = [
    ["email", /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text("email")), "It should be a valid email address."],
    ["subject", text("subject") !== "", "It should not be blank."],
    ["description", text("description") !== "", "It should not be blank."],
    ["status", isIn("status", 2, 5), "It should be one of these values: '2,3,4,5'"],
    ["priority", isIn("priority", 1, 4), "It should be one of these values: '1,2,3,4'"],
    ["tags", form.getAll("tags[]").every((tag) => String(tag).length <= 32), "has invalid length"],
    ["attachments", files.every((file) => file instanceof File && file.size <= longestFile), "is too large"],
  ];
  return rules.filter(([, isRight]) => !isRight).map(([field, , message]) => ({ field, message }));
}

/**
 * Basic authentication with the key as user name and the letter X as password. The whole header is
 * compared, so a request without one fails too.
 */
const isAllowed = ({ headers }: IncomingMessage): boolean =>
  headers.authorization === `Basic ${Buffer.from(`${key}:X`).toString("base64")}`;

await play("podpora", async ({ folder }) => {
  const box = join(folder, "tickets");
  mkdirSync(box, { recursive: true });
  let refusals = 0;
  let isStalling = false;
  let tries = 0;
  // Reads the folder anew on each call. Sorted by number, because as text 10.json would come
  // before 2.json; the filter leaves out the pictures that lie beside the tickets.
  const tickets = () =>
    readdirSync(box)
      .filter((name) => name.endsWith(".json"))
      .sort((a, b) => Number.parseInt(a, 10) - Number.parseInt(b, 10))
      .map((name) => JSON.parse(readFileSync(join(box, name), "utf8")) as TakenTicket);

  // Expects a form in which faultsOf found nothing: the cast to File below rests on its check of
  // the attachments.
  async function keep(form: FormData): Promise<number> {
    let id = 1;
    // Takes the lowest free number: with 1.json and 2.json in the box the next ticket is 3.
    while (existsSync(join(box, `${id}.json`))) id++;
    const pictures: string[] = [];
    for (const file of form.getAll("attachments[]") as File[]) {
      // The second picture of ticket 3 becomes 3-2.jpg, whatever its own name or type was.
      const path = join(box, `${id}-${pictures.length + 1}.jpg`);
      writeFileSync(path, new Uint8Array(await file.arrayBuffer()));
      pictures.push(path);
    }
    const text = (name: string) => String(form.get(name));
    const ticket: TakenTicket = {
      email: text("email"),
      subject: text("subject"),
      description: text("description"),
      status: Number(text("status")),
      priority: Number(text("priority")),
      tags: form.getAll("tags[]").map(String),
      pictures,
    };
    // Written after the pictures, so that a ticket which tickets() lists already has its files on
    // the disk.
    writeFileSync(join(box, `${id}.json`), JSON.stringify(ticket));
    return id;
  }

  const server = createServer(async (request, response) => {
    const answer = (status: number, body: object, headers = {}) =>
      void response
        .writeHead(status, { "content-type": "application/json", ...headers })
        .end(JSON.stringify(body));
    const body = new Uint8Array(await buffer(request));
    if (request.method !== "POST" || request.url !== "/api/v2/tickets") return answer(404, {});
    // Counted before stalling, login and refusals are looked at, so tries() includes the attempts
    // that fail; requests to another path or with another method don't count.
    tries++;
    // The response is left open, so the client waits until it gives up by itself. Ending the stall
    // later doesn't answer these requests.
    if (isStalling) return;
    if (!isAllowed(request))
      return answer(401, { code: "invalid_credentials", message: "You have to be logged in." });
    // After refuse(2) the next two requests with the right key get 429, and the third is judged as
    // usual. A wrong key uses up none of them.
    if (refusals > 0) {
      refusals--;
      return answer(429, { message: "You have exceeded the limit of requests per minute" });
    }
    const type = request.headers["content-type"] ?? "";
    // Response serves only as a parser here. It needs the original content type, since that
    // carries the boundary between the parts; a body that can't be parsed becomes null and is
    // answered with 400.
    const form = await new Response(body, { headers: { "content-type": type } }).formData().catch(() => null);
    const errors = form ? faultsOf(form) : [{ field: "", message: "The body is no form" }];
    if (!form || errors.length) return answer(400, { description: "Validation failed", errors });
    const id = await keep(form);
    answer(201, { id }, { location: `${address}/api/v2/tickets/${id}` });
  });
  const address = `http://127.0.0.1:${await listen(server, folder)}`;
  const deeds: PodporaDeeds = {
    // Sets the number and doesn't add to it, so refuse(0) ends the refusals at once.
    refuse: (count) => {
      refusals = count;
    },
    stall: (next) => {
      isStalling = next;
    },
    tickets,
    // A function, because the plain number would stay at what it was when the deeds were made.
    tries: () => tries,
  };
  return { settings: { qz: { helpDesk: { url: address, page: `${address}/support`, key } } }, deeds };
});
