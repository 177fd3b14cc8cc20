/** The accounts that somebody writes into `config-pzs/_init-accounts.json`, for the next start to make or to change. */
import { existsSync } from "node:fs";
import type { ServerApp } from "../lib/application.ts";
import { replaceFile } from "../lib/flush.ts";
import { isMap } from "../lib/is-map.ts";
import { createLogger } from "../lib/logger.ts";
import { verifyPassword } from "../lib/passwords.ts";
import { readJson5 } from "../lib/read-json5.ts";
import type { RestError } from "../lib/rest/index.ts";
import { asText } from "../shared/scalar.ts";
import type { Refusal, SeedItem } from "./seeding.ts";

const log = createLogger("dbserver");

/** Digits may have been written without quotation marks. Beyond this, a number is not what was written. */
const textOf = (value: unknown): unknown => (Number.isSafeInteger(value) ? String(value) : value);

const withTexts = (item: SeedItem): SeedItem => ({
  ...item,
  // The login page leaves out the blanks around a name.
  ...("username" in item && { username: asText(item["username"]).trim() }),
  ...("password" in item && { password: textOf(item["password"]) }),
});

export function readAccounts(app: ServerApp, path: string): SeedItem[] | undefined {
  if (!existsSync(path)) return undefined;
  const content = readJson5(path);
  if (Array.isArray(content) && content.every(isMap)) return content.map(withTexts);
  tell(app, `Súbor ${path} sa nepoužil: kontá v ňom majú byť v zozname, [{ … }, { … }].`);
  return undefined;
}

function tell(app: ServerApp, warning: string): void {
  app.forUI(warning);
  log.warn(warning);
}

class Unmarked extends Error {}

/** Who writes a new password for somebody who has an account means to change it, and may not know how that is said. */
export async function findUnmarked(app: ServerApp, items: readonly SeedItem[]): Promise<Refusal[]> {
  const refused: Refusal[] = [];
  for (const item of items) {
    const { username, password } = item;
    if (!username || typeof password !== "string" || "__update" in item || "__delete" in item) continue;
    const account = await app.models.account.findOne({ where: { username: asText(username) } });
    if (account && !(await verifyPassword(password, account.password)))
      refused.push({ item, error: new Unmarked() });
  }
  return refused;
}

/** What was refused stays as it was written, with its password: that serves once the rest is mended. */
export async function writeWithoutPasswords(
  path: string,
  items: readonly SeedItem[],
  refused: readonly Refusal[],
): Promise<void> {
  const kept = items.map((item) => {
    if (refused.some((refusal) => refusal.item === item)) return item;
    const { __update, password, ...others } = item;
    return others;
  });
  await replaceFile(path, JSON.stringify(kept, null, "\t"), 0o600);
}

function reasonOf({ item, error }: Refusal): string {
  if (error instanceof Unmarked)
    return 'už existuje a heslo má iné. Ak ho má zmeniť, pripíšte "__update": true';
  if (item["password"] !== undefined && typeof item["password"] !== "string")
    return "heslo treba napísať v úvodzovkách";
  const { username, email, password } = (error as Partial<RestError>).details?.codes ?? {};
  if (username) return "chýba username";
  // Who exists has an e-mail.
  if (email && "__update" in item && !("email" in item)) return "také konto nie je";
  if (email) return item["email"] ? `e-mail ${item["email"]} už má iné konto` : "chýba e-mail";
  if (password) return "chýba heslo";
  return (error as Error).message;
}

export function tellRefused(app: ServerApp, path: string, refused: readonly Refusal[]): void {
  if (refused.length === 0) return;
  const reasons = refused.map(
    (refusal) => `${asText(refusal.item["username"]) || "?"}: ${reasonOf(refusal)}`,
  );
  tell(
    app,
    `Tieto kontá sa nevytvorili ani nezmenili. Opravte ich v súbore ${path} a spustite server znova. ${reasons.join("; ")}.`,
  );
}
