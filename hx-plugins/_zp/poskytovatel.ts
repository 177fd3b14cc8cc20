/** Checks of doctors and practices at an insurer, and the way into his portal. */
import type { Response } from "../../server/hxplugins/response.ts";
import type { PluginHandler, PluginMessageData } from "../../server/hxplugins/types.ts";
import { SectionHelper } from "../../shared/hr-helper.ts";
import { escapeHtml } from "../../shared/html-text.ts";
import { asText } from "../../shared/scalar.ts";
import { failureFor, reportFailure } from "./failures.ts";
import type { SoapError } from "./soap/soap-error.ts";
import type { ZpWs } from "./zp-ws.ts";

/**
 * The handler returns false for messages it leaves alone, true when the insurer isn't enabled for
 * this data, and otherwise the promise of the running check or login.
 */
export function poskytovatel(ws: ZpWs): PluginHandler {
  return (msg, data, response) => {
    if (response.isLeftOver) return false;
    if (!ws.isEnabled(data)) {
      response.end();
      return true;
    }
    if (msg === "LOGIN_INFO") return checkLogin(ws, data, response);
    if (msg === "UI_ZP_LOGIN_TOKEN") return openPortal(ws, data, response);
    return msg === "UI_DOC_CHANGE" && checkNamedDoctor(ws, data, response);
  };
}

/** Who works with the insurer today, and whether he takes him. */
async function checkLogin(ws: ZpWs, { identity }: PluginMessageData, response: Response): Promise<void> {
  response.start("validácia užívateľa ambulancie");
  if (!identity) return response.end();
  // A forced identity in the settings replaces only the doctor and practice being checked; the
  // requests are still made in the name of the user's own identity.
  const { code, pzs } = ws.settings.forceIdentity ?? identity;
  try {
    // Awaited first, so if it throws, the doctor isn't checked and the response ends with the
    // failure.
    await ws.doStatusCheck(identity, response);
    const state = await ws.doOverLekara(identity, asText(code), asText(pzs.code));
    // An empty state shows nothing: the response just ends.
    if (state) response.send(escapeHtml(state));
    response.end();
  } catch (error) {
    ws.log.error(`login check at ${ws.zpCode}: ${(error as Error).message}`);
    response.end(failureFor(error as Error));
  }
}

/** A doctor whom the record names: who referred the patient, or for whom the user acts. */
function checkNamedDoctor(
  ws: ZpWs,
  { identity, section }: PluginMessageData,
  response: Response,
): false | Promise<void> {
  const type = section?.props?.type;
  // Only these two kinds of section name a doctor; any other gives false, and the message stays
  // unhandled.
  if (type !== "zl" && type !== "od") return false;
  const named = new SectionHelper<string>(type, section);
  const field = type === "od" ? "reason" : "id";
  // In an "od" section the doctor hangs on the field "reason", and only when its value is "O". In
  // a "zl" section the field "id" holds him without such a condition.
  if (type === "od" && named.getPropertyValueFromField(field) !== "O") return false;
  const doctor = asText(named.getIdFromField("id", field));
  const practice = asText(named.getIdFromField("pzs", field));
  return verify(ws, identity, doctor, practice, response);
}

async function verify(
  ws: ZpWs,
  identity: PluginMessageData["identity"],
  doctor: string,
  practice: string,
  response: Response,
): Promise<void> {
  const names = escapeHtml(`${doctor}/${practice}`);
  // Checked before the response starts, so an incomplete pair costs no request. The user sees what
  // was there: doctor "A1" without a practice reads "A1/".
  if (!doctor || !practice || !identity) {
    response.send(`nedá sa overiť PZS: ${names}`).end();
    return;
  }
  response.start(`validácia PZS: ${names}`);
  try {
    const state = await ws.doOverLekara(identity, doctor, practice);
    if (state) response.send(escapeHtml(state));
    response.end();
  } catch (error) {
    ws.log.error(`check of ${names} at ${ws.zpCode}: ${(error as Error).message}`);
    response.end(failureFor(error as Error));
  }
}

/**
 * Arrives with the message as data["page"]. Its code both names the page to open after login and
 * selects the filter.
 */
interface PortalPage {
  code: string;
  title: string;
  navrh?: { typ?: string; dg?: string };
}

/** What the page has to know, in the order that the portal wants. */
function filterFor(
  { code, navrh }: PortalPage,
  { identity, patient }: PluginMessageData,
): object | undefined {
  // Object.entries below keeps the order of these keys, so moving one changes the order of the
  // parameters sent.
  const proposal = {
    TypNavrh: navrh?.typ,
    Diagnoza: navrh?.dg,
    RC: patient?.code,
    KodNavrhujuciLekar: identity?.code,
    KodNavrhujucaNZ: identity?.pzs.code,
  };
  const parameters: { [page: string]: object } = {
    DMP1: { RC: patient?.code },
    ZOBRAZNAVRH: { RC: patient?.code },
    EVIDUJNAVRH: proposal,
  };
  // A page outside the table is opened without a filter.
  if (!Object.hasOwn(parameters, code)) return undefined;
  // Each key becomes a Kod and its value a Hodnota: DMP1 for patient code "X" gives one entry,
  // with Kod "RC" and Hodnota "X".
  const Parameter = Object.entries(parameters[code] ?? {}).map(([Kod, value]) => ({
    Kod,
    Hodnota: asText(value),
  }));
  return { Polozka: [{ TypObjektu: "POI", Parametre: { Parameter } }] };
}

/** Logs the user into a page of the portal; the address works once, so nobody keeps it. */
async function openPortal(ws: ZpWs, data: PluginMessageData, response: Response): Promise<void> {
  response.start("Získanie prihlasovacieho tokenu");
  const page = data["page"] as PortalPage;
  // Holds the step under way, so that a failure is reported under its name. It moves on only once
  // the first request has returned.
  let step = "PrihlasovaciToken";
  try {
    const { identity } = data;
    const login = await ws.ask<{ PrihlasovaciToken?: string }>("system", "DajPrihlasovaciToken", identity);
    step = "PrihlasenieTokenom";
    // The token from the first answer is the input of the second request; without a login that
    // request is skipped and nothing is opened.
    const opened =
      login &&
      (await ws.ask<{ UrlOdkaz?: string }>("system", step, identity, {
        PrihlasovaciToken: login.PrihlasovaciToken,
        StrankaPoPrihlaseni: page.code,
        Filter: filterFor(page, data),
      }));
    if (opened?.UrlOdkaz) {
      const { UrlOdkaz } = opened;
      // The address goes only to the browser call, while the visible text has just the insurer's
      // code and the page title. The message shares its name with a failure of the second step.
      response.send(
        (msg) => msg.text(escapeHtml(`${ws.zpCode}: ${page.title}`)).browser(UrlOdkaz),
        `${ws.zpCode}|${step}`,
      );
    }
  } catch (error) {
    reportFailure(response, error as SoapError, `${ws.zpCode}|${step}`);
  }
  // Reached after success, failure and an empty answer alike, so the response started above is
  // ended in each case.
  response.end();
}
