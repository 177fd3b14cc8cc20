/** Asks the maker's help desk: from the menu, by a key, or from the support page. */
import { readFile, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { installation } from "../../shared/installation.ts";
import type { HelpDesk, HostMessages, TicketForm, UserInfo } from "../../shared/types/desktop.ts";
import { Platform } from "../platform.ts";
import { dialogs } from "../shell/dialogs.ts";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";
import { readOwnPage } from "../shell/own-page.ts";
import { readSettings } from "../shell/settings.ts";
import { openAddress } from "../shell/system.ts";
import type { TrayItem } from "../shell/tray.ts";
import type { DesktopWindow } from "../shell/window.ts";
import { windows } from "../shell/windows.ts";
import { capture } from "./screenshot.ts";
import { sendTicket, type Ticket } from "./tickets.ts";

/**
 * The form's page is read once, when the module loads, and serves each opening.
 */
const page = readOwnPage(join(import.meta.dirname, "form.html"));
/** Three tries, whose server may be slow. */
const patience = 120_000;

type Written = HostMessages["submit"];
/**
 * Resolves the promise that fill waits on. The submit handler calls it; a second call for the same
 * form changes nothing, since a promise settles once.
 */
let takeForm: ((written: Written) => void) | undefined;

/**
 * An empty emailSupport falls through to email, because || skips empty text as well as missing
 * values. Without a login both fields hold fixed words instead.
 */
const senderOf = (info: UserInfo | undefined) =>
  info?.user
    ? {
        fromEmail: info.user.emailSupport || info.user.email || "",
        fromCustomer: info.user.customerInst ?? "",
      }
    : { fromEmail: "???", fromCustomer: "neprihlásený" };

/**
 * The part of the address after the hash, without a leading slash: "#/patient/demographics" gives
 * "patient/demographics". With no window, a portal or an address without a hash, the result is
 * "index".
 */
async function placeOf(window: DesktopWindow | undefined): Promise<string> {
  // Addresses of portals may name a patient.
  const address = window && !window.options.portal ? await window.address() : "";
  return new URL(address || "about:blank").hash.replace(/^#\/?/, "") || "index";
}

/** What the user has written; nothing when he closes the form. */
async function fill(form: TicketForm): Promise<Written | undefined> {
  const window = await windows.open("support", { page, size: [800, 450], parent: "main" });
  // Set up before the page gets its data, so that a quick submit already finds takeForm.
  const written = new Promise<Written>((resolve) => {
    takeForm = resolve;
  });
  // True at once for a loaded page, otherwise a promise for its load event. The form data goes out
  // only after that, when the page's own load-time scripts have run.
  await window.run(
    'document.readyState === "complete" || new Promise((done) => addEventListener("load", done))',
  );
  const picture =
    form.screenshot && `data:image/jpeg;base64,${(await readFile(form.screenshot)).toString("base64")}`;
  window.send("form-data", { ...form, picture });
  // Whichever comes first, the submit or the closing. After a submit the window is still open and
  // is closed here.
  const result = await Promise.race([written, window.closed]);
  if (result) await window.close();
  return result || undefined;
}

/**
 * Deletes the folder around the picture with all that is in it, so pass only a path that capture
 * has returned. A folder that is already gone is no error.
 */
const forget = (screenshot: string): Promise<void> =>
  rm(dirname(screenshot), { recursive: true, force: true });

const failed = (desk?: HelpDesk): Promise<void> =>
  dialogs.message(
    `Váš nový podnet sa nepodarilo odoslať. Použite stránku webovú stránku ${desk?.page || installation.websiteUrl}.`,
    "Chyba",
  );

/** What the user wants to tell, and the picture that he has seen; nothing when he closes the form. */
async function write(info: UserInfo | undefined, wantsPicture: boolean): Promise<Ticket | undefined> {
  // Taken before fill opens the form, so that place and picture belong to the window in which the
  // user was working.
  const window = windows.current();
  const place = await placeOf(window);
  const screenshot = wantsPicture && (await capture(window));
  const form: TicketForm = { ...senderOf(info), url: place, screenshot, withLogs: false };
  // A form that fails is logged and then treated like one that was closed.
  const written = await fill(form).catch((error) => log.error("support: %s", error));
  // A picture that won't be attached goes now. One that is attached must stay until send has
  // posted it, and send deletes it.
  if (!written?.attach && screenshot) await forget(screenshot);
  if (!written) return undefined;
  const { fromEmail, fromCustomer, subject, description, attach } = written;
  return {
    fromEmail,
    fromCustomer,
    place,
    subject: subject.trim() || "- nevyplnené -",
    description: description.trim() || "- nevyplnené -",
    screenshot: attach && screenshot,
  };
}

async function send(ticket: Ticket, desk: HelpDesk): Promise<void> {
  const address = await sendTicket(ticket, desk);
  // Only after sendTicket has made all its tries, because each try reads the file again. It goes
  // whether or not the ticket got through.
  if (ticket.screenshot) await forget(ticket.screenshot);
  if (address) await dialogs.message(`Bol zaregistrovaný nový podnet: ${address}.`, "Informácia", "info");
  else await failed(desk);
}

/** `user` tells who has logged in by then. Gives the items for the menu. */
export default function support(user: () => UserInfo | undefined): TrayItem[] {
  // There is one takeForm, so there may be only one form. The flag covers the time from taking the
  // picture until the form is done, but not the sending.
  let isWriting = false;
  const ask = async (wantsPicture: boolean): Promise<void> => {
    // While the picture is still being taken there may be no support window to focus.
    if (isWriting) return windows.find("support")?.focus();
    const { helpDesk } = readSettings();
    // Nobody shall write what can't be sent.
    if (!helpDesk) return failed();
    // Nothing is awaited between the check and this line, so two quick requests can't both pass.
    isWriting = true;
    // Reset on failure too; otherwise no form could be opened again until a restart.
    const ticket = await write(user(), wantsPicture).finally(() => {
      isWriting = false;
    });
    if (ticket) await send(ticket, helpDesk);
  };
  const askForItself = (): void => {
    ask(true).catch((error) => log.error("support: %s", error));
  };
  windows.onKey("ctrl+alt+KeyP", askForItself);
  messages.on("support-open-dlg", () => ask(false));
  // Only the support window may hand in a form; the same message from another window is ignored.
  messages.on("submit", (written, from) => {
    if (from.name === "support") takeForm?.(written);
  });
  // Sends a ticket that a page has already written, without a form. The picture is left out even
  // when the page asks for one, and the answer is the ticket's address or false.
  messages.answer(
    "support-send-ui",
    ({ fromPlace: place, ...ticket }) => {
      const { helpDesk } = readSettings();
      return helpDesk ? sendTicket({ ...ticket, place, screenshot: false }, helpDesk) : false;
    },
    patience,
  );
  return [
    { label: "Nahlásiť problém (Ctrl+Alt+P)", action: () => setTimeout(askForItself) },
    { label: "Vzdialená podpora", action: () => void openAddress(Platform.getDownloadLink("podpora")) },
  ];
}
