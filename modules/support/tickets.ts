/** Tickets for the help desk, through its own interface. */
import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { basename } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { HelpDesk } from "../../shared/types/desktop.ts";
import { log } from "../shell/log.ts";

export interface Ticket {
  fromEmail: string;
  fromCustomer: string;
  /** Where in the program the user was. */
  place: string;
  subject: string;
  description: string;
  /** The picture's file. */
  screenshot: string | false;
}

const ticketsPath = "/api/v2/tickets";
/** A ticket with a longer one is refused. */
const longestTag = 32;
const tries = 3;
const pause = 3000;
/** A server that never answers counts as a failed try. */
const patience = 30_000;

/**
 * The customer, the place and a fixed word become tags. Empty ones are dropped, and each is cut to
 * its first 32 characters.
 */
function fieldsOf({ fromEmail, fromCustomer, place, subject, description }: Ticket): [string, string][] {
  const tags = [fromCustomer, place, "test"].filter(Boolean);
  return [
    ["email", fromEmail],
    ["subject", subject],
    ["description", description],
    ["status", "2"],
    ["priority", "3"],
    ...tags.map((tag): [string, string] => ["tags[]", tag.slice(0, longestTag)]),
  ];
}

/**
 * Built anew for each try. A picture that has disappeared is only logged, and the ticket goes
 * without it.
 */
async function formOf(ticket: Ticket): Promise<FormData> {
  const form = new FormData();
  for (const [name, value] of fieldsOf(ticket)) form.append(name, value);
  const { screenshot: path } = ticket;
  if (path && existsSync(path)) {
    const picture = new Blob([new Uint8Array(await readFile(path))], { type: "image/jpeg" });
    form.append("attachments[]", picture, basename(path));
  } else if (path) log.warn("screenshot '%s' not found", path);
  return form;
}

async function post(ticket: Ticket, { url, key }: HelpDesk): Promise<string | false> {
  log.info("posting ticket to FreshDesk");
  // In development nothing leaves the machine: the fields are logged and a made-up address counts
  // as success.
  if (process.env["NODE_ENV"] === "development") {
    log.info("%j", fieldsOf(ticket));
    return `${url}/tickets/0`;
  }
  // Building the form, a network error and the time limit all end in the same catch, so the caller
  // gets false and not an exception.
  try {
    // One slash at the end of the configured address is removed, since the path begins with its
    // own.
    const response = await fetch(url.replace(/\/$/, "") + ticketsPath, {
      method: "POST",
      headers: { authorization: `Basic ${Buffer.from(`${key}:X`).toString("base64")}` },
      body: await formOf(ticket),
      signal: AbortSignal.timeout(patience),
    });
    const address = response.status === 201 && (response.headers.get("location") ?? false);
    if (response.status !== 201) log.error("%s: %s", response.status, (await response.text()).slice(0, 1000));
    log.info("created FreshDesk ticket: %s", address);
    return address;
  } catch (error) {
    log.error("failed to create FreshDesk ticket: %s", error);
    return false;
  }
}

/** The ticket's address; false when it could not be sent. */
export async function sendTicket(ticket: Ticket, desk: HelpDesk): Promise<string | false> {
  // Pauses only between tries: after the third failure it returns at once. Three tries of at most
  // 30 seconds and two pauses of 3 make about 96 seconds, which stays below the 120 that
  // modules/support/index.ts allows for an answer. Raising one of these numbers means checking
  // that sum.
  for (let left = tries; ; await wait(pause)) {
    const address = await post(ticket, desk);
    left--;
    if (address || !left) return address;
  }
}
