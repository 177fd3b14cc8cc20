/** Logging in, staying logged in over a reload, and leaving. */
import { type Installation, setInstallation } from "../../../shared/installation.ts";
import type { HelpDesk } from "../../../shared/types/desktop.ts";
import type { Agreement, NewsAnswer } from "../../../shared/types/news.ts";
import type { ClassOptionsById } from "../../../shared/types/search.ts";
import { desktop } from "../libs/environment.ts";
import { createError, type UiError } from "../libs/ui-error.ts";
import type { CurrentUser } from "../reducers/current-user.ts";
import { accessToken, apiS, apiU, configureEndpoint, endpointUrl } from "../sagas/apis/endpoint.ts";

export interface Hello {
  serverName: string;
  serverVersion: string;
  /** Of its databases, when it is not the usual one. */
  dbPort?: number;
  updates: unknown;
  installation: Installation;
  user?: CurrentUser | null;
  news?: NewsAnswer | null;
  classOptions?: ClassOptionsById;
  helpDesk?: HelpDesk;
}

export interface Login {
  server: string;
  token: string;
  userName: string;
}

const storageKey = "login";

/** The user decides in his settings whether closing the window ends the login. */
const isKept = (): boolean => localStorage.getItem("keep_login") === "1";

export function rememberLogin(login: Login | null): void {
  sessionStorage.removeItem(storageKey);
  localStorage.removeItem(storageKey);
  if (!login) return;
  (isKept() ? localStorage : sessionStorage).setItem(storageKey, JSON.stringify(login));
}

export function storedLogin(): Login | undefined {
  const text = sessionStorage.getItem(storageKey) ?? (isKept() ? localStorage.getItem(storageKey) : null);
  try {
    return text ? (JSON.parse(text) as Login) : undefined;
  } catch {
    return undefined;
  }
}

/** Also the login of this window follows, so that it holds from the next closing on. */
export function keepLogin(keeps: boolean): void {
  const login = storedLogin();
  localStorage.setItem("keep_login", keeps ? "1" : "0");
  if (login) rememberLogin(login);
}

const identityKey = (userName: string): string => `lastIdentity_${userName}_${endpointUrl()}`;
export const rememberIdentity = (userName: string, code: string): void =>
  localStorage.setItem(identityKey(userName), code);
const lastIdentity = (userName: string): string | undefined =>
  localStorage.getItem(identityKey(userName)) ?? undefined;

/** The server's greeting; with a token it names the user, who then also knows the server's version. */
export async function hello(ci?: string): Promise<Hello> {
  const answer = await apiS.get<Hello>("hello", { ci });
  setInstallation(answer.installation);
  if (answer.user) answer.user.serverVersion = answer.serverVersion;
  return answer;
}

/** The greeting of whoever has just logged in; it fails, and ends his login, when there is nothing that he may do. */
export async function greetUser(userName: string): Promise<Hello> {
  try {
    return await hello(lastIdentity(userName));
  } catch (error) {
    const { details, message } = error as UiError;
    if (details?.statusCode !== 500) throw error;
    await endLogin();
    if (!/no identity assigned/.test(message)) throw error;
    throw createError("Toto konto nemá v žiadnej ambulancii rolu. Doplní ju ten, kto sa stará o server.");
  }
}

const agreementsKey = (userName: string): string => `agreements_${userName}_${endpointUrl()}`;
type Agreements = { [key: string]: Agreement };

function readAgreements(userName: string): Agreements {
  try {
    return JSON.parse(localStorage.getItem(agreementsKey(userName)) ?? "{}") as Agreements;
  } catch {
    return {};
  }
}

export interface Greeting {
  serverName: string;
  /** What the user still has to read; his own copies hold what he did. */
  news: Agreements;
}

/** Asks a server who it is, and what this user has to read before he may log in. */
export async function greet(server: string, userName: string): Promise<Greeting> {
  configureEndpoint({ server, token: null, identity: null, spark: null });
  const known = readAgreements(userName);
  const answer = await apiU.get<Hello>("hello", { agreements: JSON.stringify(known) });
  const updates = answer.updates as { requireUpgrade?: boolean } | null;
  // The program on this workstation is too old for the server: the desktop host brings the new one.
  if (updates?.requireUpgrade) {
    desktop()?.sendSync("ui-update-ready", { updates, baseUrl: `${endpointUrl()}updates` });
  }
  const unread: Agreements = {};
  for (const [key, state] of Object.entries(answer.news ?? {})) {
    if (state === false) delete known[key];
    else if (typeof state === "object") known[key] = state;
    if (state !== 1 && state !== false && known[key]) unread[key] = known[key];
  }
  localStorage.setItem(agreementsKey(userName), JSON.stringify(known));
  return { serverName: answer.serverName, news: unread };
}

/** Keeps that an item was read, or agreed to. */
export function noteRead(userName: string, key: string, item: Agreement): void {
  localStorage.setItem(agreementsKey(userName), JSON.stringify({ ...readAgreements(userName), [key]: item }));
}

export async function login(server: string, username: string, password: string): Promise<Login> {
  configureEndpoint({ server, token: null, identity: null, spark: null });
  const { id } = await apiU.post<{ id: string }>(["accounts", "login"], { username, password });
  configureEndpoint({ token: id });
  const result = { server: endpointUrl(), token: id, userName: username };
  rememberLogin(result);
  localStorage.setItem("lastLogin", JSON.stringify({ server: result.server, userName: username }));
  return result;
}

let isLeaving = false;
/** The user has left on purpose, so the browser need not ask him whether he wants to. */
export const hasLoggedOut = (): boolean => isLeaving;

async function endLogin(): Promise<void> {
  try {
    if (accessToken()) await apiS.post(["accounts", "logout"]);
  } catch (error) {
    console.error(error);
  } finally {
    rememberLogin(null);
  }
}

/** Ends the login; the page starts anew, so that nothing of the last user stays in it. */
export async function logout(): Promise<void> {
  await endLogin();
  isLeaving = true;
  location.hash = "";
  location.reload();
}
