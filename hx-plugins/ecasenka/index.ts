/**
 * The waiting-room service eČasenka: its queues stand beside the practice's own list, a call opens the patient, and
 * requests for prescriptions are answered by records.
 */
import type { Logger } from "../../lib/logger.ts";
import type { SourceResult } from "../../lib/sources/types.ts";
import type { Response } from "../../server/hxplugins/response.ts";
import type { PluginFactory, PluginMessageData } from "../../server/hxplugins/types.ts";
import { escapeHtml } from "../../shared/html-text.ts";
import { installation } from "../../shared/installation.ts";
import type { EcasenkaPerson, EcasenkaQueue } from "../../shared/types/ecasenka.ts";
import type { RemotePayloads } from "../../shared/types/frames.ts";
import type { GridRow } from "../../shared/types/grid.ts";
import { type Credentials, EcasenkaClient, isRefusal, type Refusal } from "./client.ts";
import { type FreeTimes, toResult } from "./free-times.ts";
import { hearNotices, type NoticeOptions } from "./notices.ts";
import { requestOf, requestsGrid } from "./requests.ts";

/** Milliseconds. */
interface Settings extends Partial<NoticeOptions> {
  patience?: number;
}

/** The queues are asked for at least so often, whatever the service tells. */
const longestSilence = 10 * 60 * 60 * 1000;

/**
 * Only the first identity counts, and others are worth a warning only when their key differs. A
 * missing `enable` means enabled. Without a usable pair the result is undefined, and the plugin
 * stays off.
 */
function credentialsOf(configs: unknown[], log: Logger): Credentials | undefined {
  const [first, ...others] = configs as (Partial<Credentials> & { enable?: unknown })[];
  if (!first) log.warn("eCasenka not configured for any identity");
  else if (others.some(({ key }) => key !== first.key))
    log.warn("eCasenka configured on too many PZS, will use first of them");
  if (!first) return undefined;
  const { enable = true, key, secret } = first;
  if (!enable) log.warn("eCasenka is disabled in PZS configuration");
  else if (key && secret) return { key, secret };
  else log.warn("eCasenka has missing key or secret in PZS configuration");
  return undefined;
}

/**
 * Escapes the text, since the words may come from the service. Without a response, as in a refresh
 * by timer or notice, nobody is told.
 */
function warn(response: Response | undefined, text: unknown, id = "ECASENKA_ERROR"): void {
  const words = escapeHtml(String(text));
  response?.send((msg) => msg.text(words).warn().autoRemove(), id);
}
const tellRefusal = (response: Response, { error, errmsg }: Refusal, id?: string) =>
  warn(response, errmsg || error, id);

/** What a window needs to open the patient; nothing when the service knows nobody by that ticket. */
function patientOf(person: EcasenkaPerson): RemotePayloads["OPEN_NEW_PATIENT"] | undefined {
  const { rc = "", tel, priezvisko, meno } = person;
  // An rc of "123456/7890" becomes "1234567890". Empty values are dropped below, so a person
  // without any of the four yields undefined and no window opens.
  const known = { code: String(rc).replace(/\D/g, ""), phone: tel, lastName: priezvisko, firstName: meno };
  const given = Object.entries(known).filter(([, value]) => value);
  return given.length > 0 ? Object.fromEntries(given) : undefined;
}

/**
 * Returns false, without opening a line or a timer, when credentials or address are missing.
 * Otherwise it listens for notices, loads the queues once and returns the handler for messages of
 * the windows; all of them share the queues kept in this closure.
 */
const ecasenka: PluginFactory<Settings> = (config, toWindows, log) => {
  const { patience = 15_000, reconnectAfter = 10_000, testEvery = 30_000, userConfigs } = config;
  const credentials = credentialsOf(Object.values(userConfigs()), log);
  const address = installation.ecasenkaUrl;
  if (!credentials || !address) return false;

  const client = new EcasenkaClient(address, credentials, patience);
  // The last accepted state; undefined until the first answer, and kept when a later refresh
  // fails.
  let queues: EcasenkaQueue[] | undefined;
  let timer: NodeJS.Timeout | undefined;
  /** Two notices right after each other ask twice, and the first answer may come last. */
  const questions = { last: 0, answered: 0 };
  /** The one for which times are reserved and prescriptions requested. */
  const primary = () => queues?.find(({ marezervacie }) => marezervacie)?.idradu;

  /** Tells the user who asked, if any, that the service can't be reached. */
  const failed = (error: unknown, response?: Response): void => {
    log.error({ err: error }, "eCasenka");
    warn(response, "Chyba komunikácie so serverom eČasenka.");
  };

  // Catches its own failures, so the timer and the notices can call it without handling a
  // rejection. Given a response, it also tells that user.
  async function refresh(response?: Response): Promise<void> {
    clearTimeout(timer);
    const question = ++questions.last;
    try {
      const answer = await client.call<EcasenkaQueue[]>("GET", "status");
      // An empty entry is refused too, because primary() reads a property of each queue.
      if (!Array.isArray(answer) || !answer.every(Boolean))
        throw new Error("the status is no list of queues");
      // If question 2 is answered first, `answered` becomes 2 and the late answer to question 1 is
      // dropped.
      if (question > questions.answered) {
        questions.answered = question;
        queues = answer;
        toWindows.hxToUI("ECASENKA_DATA", queues, false);
      }
    } catch (error) {
      failed(error, response);
    }
    // Cleared once more, because another refresh may have set its timer during the wait; otherwise
    // two would go on side by side.
    clearTimeout(timer);
    timer = setTimeout(refresh, longestSilence);
  }

  // A positive posun calls the next ticket, a negative one goes back; zero doesn't get here. Only
  // a call forward opens a patient.
  async function callTicket({ posun, idradu }: PluginMessageData, response: Response): Promise<void> {
    const isNext = posun > 0;
    try {
      const path = isNext ? "dalsi" : "predch";
      const person = await client.call<EcasenkaPerson | Refusal>("POST", path, { idradu });
      if (isRefusal(person)) tellRefusal(response, person, "ECASENKA_ERROR_POSUN");
      else {
        const patient = isNext && patientOf(person);
        if (patient) response.hxToUI("OPEN_NEW_PATIENT", patient);
      }
    } catch (error) {
      failed(error, response);
    }
    // Done after a failure as well: the service may have moved the queue although its answer was
    // lost.
    await refresh(response);
  }

  async function showRequests(response: Response): Promise<void> {
    // Before the queues are known primary() is undefined, and JSON then leaves idradu out of the
    // body.
    const answer = await client.call<GridRow[] | Refusal>("POST", "recepty", { idradu: primary() });
    if (Array.isArray(answer)) {
      const { label } = requestsGrid;
      response.send((msg) => msg.text(label).grid({ data: answer, def: requestsGrid }), "ECASENKA_REQUESTS");
    } else if (isRefusal(answer)) {
      log.warn(`eCasenka refuses its requests: ${answer.error}`);
      tellRefusal(response, answer);
    } else throw new Error("the requests are no list");
  }

  // Does nothing for a record without a link to a request. Unlike the calling of tickets it also
  // runs for messages left over from before a restart, so an interrupted report is made again.
  async function markHandled({ session }: PluginMessageData, response: Response): Promise<void> {
    const id = requestOf(session);
    if (!id) return;
    const answer = await client.call("POST", "recept", { id, novystav: "vybaveny_erecept" });
    if (!isRefusal(answer)) return;
    log.warn(`eCasenka refuses the handled request ${id}: ${answer.error}`);
    tellRefusal(response, answer);
  }

  // Doesn't reject: a failure is logged and gives the search an empty result. Only the first of
  // the searched dates is asked for.
  async function findFreeTimes({ searchData }: PluginMessageData): Promise<SourceResult> {
    try {
      const [datum] = searchData.dates;
      return toResult(await client.call<FreeTimes>("GET", "volne", { idradu: primary(), datum }));
    } catch (error) {
      failed(error);
      return { all: true, items: [] };
    }
  }

  const greet = (_data: PluginMessageData, response: Response) => response.hxToUI("ECASENKA_DATA", queues);
  const work: { [msg: string]: (data: PluginMessageData, response: Response) => unknown } = {
    LOGIN_INFO: greet,
    // A window whose line was down has missed what the others were told.
    LOGIN_INFO_OPEN: greet,
    DATA_SESSION_CLOSE_SUCCESS: markHandled,
    async UI_CASENKA_CALL(data, response) {
      // Nobody waits for it any more: the next patient would come in unasked.
      if (response.isLeftOver) return;
      // The two fields are tested independently, so a message with both gets the list first and
      // then the call.
      if (data["action"] === "requests") await showRequests(response);
      if (data["posun"]) await callTicket(data, response);
    },
  };

  hearNotices(noticesOf(address, credentials), log, { reconnectAfter, testEvery }, refresh);
  // Asked without waiting for the line, so the queues appear even when notices can't be heard.
  void refresh();

  return (msg, data, response) => {
    // The search for appointments asks directly, and waits for the result itself.
    if (msg === "SEARCH_KALENDAR") return findFreeTimes(data);
    const run = async () => {
      try {
        // Own properties only: a message named like an inherited method, such as "toString",
        // counts as unknown.
        if (Object.hasOwn(work, msg)) await work[msg]?.(data, response);
        else log.warn(`unknown UI message ${msg}`);
      } catch (error) {
        failed(error, response);
      }
      response.end();
    };
    // Not awaited: the handler returns at once, and run() ends the response when the work is done
    // or has failed.
    void run();
    return true;
  };
};

/** The practice's own channel, on the service's host. */
function noticesOf(address: string, { key }: Credentials): URL {
  // The leading slash replaces any path of the address. A key "abcdefgh" gives
  // /realtime/realtime/abcde.
  const url = new URL(`/realtime/realtime/${encodeURIComponent(key.slice(0, 5))}`, address);
  url.protocol = url.protocol === "https:" ? "wss:" : "ws:";
  return url;
}

export default ecasenka;
