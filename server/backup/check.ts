/** Sees to it that the practice's data are backed up: at the start of the server, and while it runs. */
import { existsSync } from "node:fs";
import { homedir } from "node:os";
import { resolve } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import { deliverTo } from "../../lib/utils.ts";
import { userFolder } from "../../modules/shell/system.ts";
import { runScript } from "../run-script.ts";
import { busy, diskAway, diskFull, forkTool } from "./fork.ts";
import { lastBackup, noteBackup } from "./last-backup.ts";
import { isElsewhere } from "./settings.ts";

/** `backup` in the server's settings `qz`. */
export interface BackupSettings {
  disabled?: boolean;
  /** A backup is due when the last one is older than so many days. */
  days?: number;
  /** With the server's own tool, into the folder `target`. */
  buildIn?: boolean;
  target?: string;
  compression?: number;
  encryption?: string;
  rotation?: { [period: string]: number };
  /** Scripts of the practice; `true` means those of the usual names in the data root. */
  backup?: string | true;
  check?: string | true;
}

const DAY = 86_400_000;
const HOUR = 3_600_000;
const QUARTER = HOUR / 4;
const BETWEEN_REMINDERS = 180_000;
/** A network disk that doesn't answer must not keep the practice closed. */
const LONGEST_WAIT = 60_000;

/** Why a try was in vain, what people are told, and how long after it the next one comes. */
interface Obstacle {
  failure: string;
  reminder: string;
  pause: number;
}
const obstacles: { [outcome: string]: Obstacle } = {
  [diskAway]: {
    failure: "Disk so zálohami nie je pripojený",
    reminder: "Pripojte disk so zálohami.",
    pause: QUARTER,
  },
  [diskFull]: {
    failure: "Na disku so zálohami nie je miesto",
    reminder: "Na disku so zálohami nie je miesto.",
    pause: HOUR,
  },
};

const log = createLogger("backup");

/** "~" and a leading "%NAME%" stand for folders of the user. */
export function substitutePath(path: string): string {
  if (path.startsWith("~")) return homedir() + path.slice(1);
  return path.replace(/^%(\w+)%/, (_, name: string) => {
    const folder = userFolder(name.toLowerCase());
    if (!folder) throw new Error(`neznámy adresár %${name}%`);
    return folder;
  });
}

/** The settings as the environment changes them; nothing when no backups are wanted. */
export function wantedBackups(own: BackupSettings | undefined): BackupSettings | undefined {
  const force = process.env["OLVA_BACKUP_FORCE"];
  const isForced = force === "1" || force === "2";
  if (!own) {
    if (isForced)
      log.warn("value in env.OLVA_BACKUP_FORCE ignored, because missing qz.backup in configuration");
    return undefined;
  }
  if (isForced) log.warn(`backup ${force === "1" ? "enabled" : "disabled"} because of env.OLVA_BACKUP_FORCE`);
  const isDisabled = isForced ? force === "2" : own.disabled;
  return isDisabled ? undefined : own;
}

export class BackupCheck {
  readonly #app: ServerApp;
  readonly #settings: BackupSettings;
  readonly #startTool: typeof forkTool;
  readonly #script: string | undefined;
  readonly #checkScript: string | undefined;
  #lastTry = Number.NEGATIVE_INFINITY;
  #isRunning = false;
  /** Since when another tool is at work, as that of a server which was started again soon. */
  #busySince: number | undefined;
  /** What somebody may put right at any time. */
  #obstacle: Obstacle | undefined;

  constructor(app: ServerApp, settings: BackupSettings, startTool = forkTool) {
    this.#app = app;
    this.#settings = settings;
    this.#startTool = startTool;
    const script = this.#scriptPath(settings.backup, "zaloha-urob");
    if (script && existsSync(script)) this.#script = script;
    else if (script && settings.buildIn) app.forUI("interný zálohovací systém aktívny");
    else if (script) app.forUI(`neexistujúci zálohovací script ${script}`);
    const check = this.#scriptPath(settings.check, "zaloha-kontrola");
    if (check && existsSync(check)) this.#checkScript = check;
  }

  #scriptPath(own: string | true | undefined, usual: string): string | undefined {
    if (!own) return undefined;
    const name = own === true ? `${usual}.${process.platform === "win32" ? "cmd" : "sh"}` : own;
    try {
      return resolve(this.#app.olvaPath(), substitutePath(name));
    } catch (error) {
      log.error({ err: error }, "%s", name);
      return undefined;
    }
  }

  /** Is a backup due? Whoever has a check of his own looks after it himself. */
  async checkTheNeed(): Promise<boolean> {
    if (this.#checkScript) return false;
    const last = await lastBackup(this.#app.olvaPath());
    if (!last) return true;
    const { days = 0 } = this.#settings;
    return Math.ceil(Math.abs(Date.now() - last.getTime()) / DAY) > (days > 0 ? days : 1);
  }

  /** Ends when the databases may be opened. A failure is told, and the server starts all the same. */
  async execBackup(): Promise<void> {
    try {
      if (this.#settings.buildIn) await this.#runTool();
      else if (this.#script) await this.#runOwnScript(this.#script);
    } catch (error) {
      log.error({ err: error }, "backup");
      this.#app.forUI("CHYBA pri zálohovaní");
    }
  }

  async #runOwnScript(script: string): Promise<void> {
    this.#app.forUI("začínam zálohu dát");
    const folders = ["pouchdb", "config-pzs", "binstore-files"].map((name) => this.#app.olvaPath(name));
    log.info(await runScript(script, folders));
    this.#app.forUI("záloha úspešne ukončená");
    await noteBackup(this.#app.olvaPath());
  }

  #words(): string[] {
    const { target, compression, encryption, rotation } = this.#settings;
    if (!target) throw new Error("chýba nastavenie qz.backup.target");
    return [
      "backup",
      this.#app.olvaPath(),
      resolve(substitutePath(target)),
      ...(compression ? ["-c", String(compression)] : []),
      ...(encryption ? ["-e", encryption] : []),
      ...(rotation ? ["--gfs"] : []),
      ...Object.entries(rotation ?? {}).flatMap(([period, count]) => [`--${period}`, String(count)]),
      ...(this.#script ? ["--run-after", this.#script] : []),
    ];
  }

  async #runTool(): Promise<void> {
    const { forUI } = this.#app;
    this.#lastTry = Date.now();
    const words = this.#words();
    forUI("spúšťam interný zálohovací systém");
    if (isElsewhere({ qz: this.#app.get("qz"), pouchdb: this.#app.get("pouchdb") }))
      forUI("databázy sú na inom serveri, záloha obsahuje iba súbory a nastavenia");
    const { encryption } = this.#settings;
    log.info({ words: words.map((word) => (word === encryption ? "***" : word)) }, "backup tool");

    const { safe, ended } = this.#startTool(this.#app, words);
    this.#isRunning = true;
    const end = ended
      .then((code) => {
        this.#busySince = code === busy ? (this.#busySince ?? Date.now()) : undefined;
        this.#obstacle = obstacles[code];
        if (this.#obstacle) forUI(`${this.#obstacle.failure}: ${words[2]}`);
        else if (code === busy) forUI("zálohu už robí skôr spustený zálohovací systém");
        else if (code === 0) forUI("interný zálohovací systém skončil úspešne");
        else forUI(`interný zálohovací systém skončil s chybou (${code})`);
      })
      .finally(() => {
        this.#isRunning = false;
      });
    const answered = safe.then(() => forUI("interný zálohovací systém povolil pokračovanie štartu servera"));
    const patience = new AbortController();
    const late = wait(LONGEST_WAIT, undefined, { signal: patience.signal }).then(
      () => forUI("záloha trvá dlho, server štartuje popri nej"),
      () => {},
    );
    try {
      await Promise.race([answered, end, late]);
    } finally {
      patience.abort();
    }
    // Nobody waits for its end any more.
    end.catch((error) => log.error({ err: error }, "backup tool"));
  }

  /** Looks every three minutes. */
  watch(): void {
    setInterval(() => {
      this.#look().catch((error) => log.error({ err: error }, "backup check"));
    }, BETWEEN_REMINDERS).unref();
  }

  /** How long after a try in vain the next one comes: each copies everything while people work. */
  #pause(): number {
    if (this.#obstacle) return this.#obstacle.pause;
    return this.#busySince === undefined ? DAY : HOUR;
  }

  /** The tool is tried once a day, and has an hour. People are told when that was in vain, or when nothing makes the backup by itself. */
  async #look(): Promise<void> {
    // It may end, and note its date, while the old date is read.
    const isRunning = this.#isRunning;
    if (!(await this.checkTheNeed())) return;
    if (this.#settings.buildIn) {
      const now = Date.now();
      const atWorkSince = isRunning ? this.#lastTry : this.#busySince;
      if (atWorkSince !== undefined && now - atWorkSince < HOUR) return;
      if (!isRunning && now - this.#lastTry >= this.#pause()) return this.execBackup();
    }
    const byScript = this.#script ? "Vypnutím a zapnutím OlvaHX." : "Manuálne.";
    const how = this.#obstacle?.reminder ?? byScript;
    const message = { id: "hx_backup", text: `Vykonajte zálohu databázy. ${how}`, severity: 5 };
    this.#app.get("hxToUI")?.("MESSAGE", message, null, deliverTo.toAll);
  }
}
