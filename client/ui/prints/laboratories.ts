/** The laboratories' portals, which the desktop opens and fills in. */
import { billto2ZP, codeForVisit } from "../../../shared/clever-utils.ts";
import { HrHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { domainOf, installation } from "../../../shared/installation.ts";
import type { LaboratoryPortalTask } from "../../../shared/types/desktop.ts";
import type { PrintData } from "../../../shared/types/print.ts";
import { Store } from "../features/store-adaptor.ts";
import { desktop } from "../libs/environment.ts";
import { selConfigSectionIfEnabled } from "../reducers/current-user.ts";
import { redAddUiMessage } from "../reducers/messages.ts";
import { hasSection, noRecord } from "./availability.ts";
import type { PrintDefinition } from "./definition.ts";

/**
 * The same word is the key of the portal's address, the key of the login in the user's config and
 * a part of the message name sent to the desktop. A new portal needs all three, and the type of
 * names demands its label too.
 */
type Portal = "alphalab" | "synlab";
const names: { readonly [portal in Portal]: string } = { alphalab: "AlphaLAB", synlab: "synlab" };
const USUAL_TEMPLATE = 4;

/** The handshake may name another address than the one known when this file is loaded. */
const siteOf = (portal: Portal): string => domainOf(installation.laboratoryPortals[portal]);

/**
 * Returns false when the portal can be used. Without the desktop or an address the answer is a
 * bare true; only a login that is not enabled gives a text, such as "synlab nie je aktivovaný".
 */
function isClosed(portal: Portal, { u }: PrintData): string | boolean {
  if (!desktop() || !installation.laboratoryPortals[portal]) return true;
  const login = u?.identity?.config?.[portal] as { enable?: unknown } | undefined;
  return login?.enable ? false : `${names[portal]} nie je aktivovaný`;
}

/**
 * The login is read from the store at the moment of sending, so the callers pass only the task,
 * and its type keeps username and password out of it. The stored passkey travels under the name
 * password.
 */
function send(portal: Portal, task: Omit<LaboratoryPortalTask, "username" | "password">): void {
  const login = selConfigSectionIfEnabled(Store.instance.getState(), portal) || {};
  const { username, passkey: password } = login as { [name: string]: unknown };
  desktop()?.send(`ui-${portal}-fill`, { username, password, ...task });
}

/** "A12345001@P12345", the doctor and his practice. */
function ownerOf(id = ""): { pzs: string | undefined; lekar: string | undefined } {
  // Without an "@" pzs is undefined; an empty or absent id gives an empty lekar as well.
  const [lekar, pzs] = id.split("@");
  return { pzs, lekar };
}

/**
 * The third argument becomes a key of the task with the value true, and so tells which list is
 * wanted.
 */
const ofPatient = (
  portal: Portal,
  what: string,
  list: "list" | "listVysledky" | "listZiadanky",
): PrintDefinition => ({
  // A getter, because the list of prints is built at load time, when the address may still be
  // another.
  get title() {
    return `${siteOf(portal)} - ${what}`;
  },
  isDisabled: (data) => isClosed(portal, data) || (data.p ? false : "je nutné otvoriť pacienta"),
  // The doctor here is the signed-in user; a new request takes the owner of the record instead.
  executeReport: ({ _data: { u, p } = {} }) =>
    send(portal, { [list]: true, data: { ...ownerOf(u?.ci), rc: p?.rc, code: p?.code } }),
});

function fillRequest(portal: Portal, { p, s }: PrintData): void {
  const id = `${portal}-ziadanka`;
  Store.instance.dispatch(redAddUiMessage({ id, text: true }));
  const record = new HrHelper(s);
  const diagnoses = record.getSectionsByType("vd") || [];
  // A request needs at least one diagnosis: without it the user gets an error and nothing is sent.
  if (!diagnoses.length) {
    const text = `Chyba diagnoza pre žiadanku ${siteOf(portal)}`;
    Store.instance.dispatch(redAddUiMessage({ id, severity: 5, text }));
    return;
  }
  const [request] = record.getSectionsByType("z-lab") || [];
  // Only the first "z-lab" section counts. Its code is turned from HTML to text and trimmed; if
  // nothing is left, USUAL_TEMPLATE is used. Each diagnosis of the record adds one id to dgs.
  send(portal, {
    templateId: htmlToText(request?.getValueFromField("code")).trim() || USUAL_TEMPLATE,
    data: {
      ...ownerOf(s?.ownerId),
      rc: p?.rc,
      code: codeForVisit(s, p),
      priezvisko: p?.lastName,
      meno: p?.firstName,
      ulica: p?.address,
      mesto: p?.city,
      psc: p?.postcode,
      // AlphaLAB would wait for an insurer that is not in its list.
      zp: billto2ZP(s?.billTo) || undefined,
      dgs: diagnoses.map((diagnosis) => diagnosis.getIdFromField("id", "id")),
    },
  });
}

const newRequest = (portal: Portal): PrintDefinition => ({
  get title() {
    return `${siteOf(portal)} - Žiadanka`;
  },
  // The checks run from the portal to the record to its section, so the user reads the first
  // obstacle, and hasSection is reached only with a record.
  isDisabled: (data) => {
    const reason = isClosed(portal, data);
    if (reason) return reason;
    if (!data.s) return noRecord;
    return hasSection(data.s, "z-lab")
      ? false
      : "dekurz neobsahuje sekciu Žiadanka o laboratórne vyšetrenie:";
  },
  executeReport: ({ _data = {} }) => fillRequest(portal, _data),
});

export const laboratories: readonly PrintDefinition[] = [
  ofPatient("alphalab", "Pôvodné výsledky/žiadanky pacienta", "list"),
  newRequest("alphalab"),
  ofPatient("synlab", "Pôvodné výsledky pacienta", "listVysledky"),
  ofPatient("synlab", "Pôvodné žiadanky pacienta", "listZiadanky"),
  newRequest("synlab"),
];
