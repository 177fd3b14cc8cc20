import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { setTimeout as wait } from "node:timers/promises";
import type { LabServiceDef } from "../services.ts";
import { parseLs } from "./parse-ls.ts";
import type { LabServer } from "./walk.ts";

/** Its complaints come by another way than its answers. */
const LAST_WORDS = 100;

/** One word of a command, whatever stands in it. */
const quoted = (word: unknown): string => `"${String(word).replace(/["\\]/g, "\\$&")}"`;

/** The program `lftp`, which holds its connection from command to command. */
class Session {
  readonly #program: ChildProcessWithoutNullStreams;
  /** Begins the line behind each answer, and stands in no listing. */
  readonly #mark = randomUUID();
  #said = "";
  #complaint = "";
  #hasEnded = false;
  #wake = () => {};

  constructor() {
    // It is told everything by standard input: other users of the computer can read the words of a command line.
    this.#program = spawn("lftp", [], { env: { ...process.env, LC_ALL: "C.UTF-8" }, windowsHide: true });
    const ended = (reason: string) => {
      this.#complaint += reason;
      this.#hasEnded = true;
      this.#wake();
    };
    process.once("exit", this.close);
    this.#program.on("error", (error) => ended(error.message));
    this.#program.on("close", (code, signal) => ended(`lftp ended with ${code ?? signal}`));
    this.#program.stdin.on("error", () => {});
    this.#program.stdout.setEncoding("utf8").on("data", (text) => {
      this.#said += text;
      this.#wake();
    });
    this.#program.stderr.setEncoding("utf8").on("data", (text) => {
      this.#complaint += text;
    });
  }

  /** Gives what the command prints, and fails when it does. */
  async run(command: string): Promise<string> {
    this.#said = "";
    this.#complaint = "";
    this.#program.stdin.write(`${command} && echo ${this.#mark} || echo ${this.#mark} failed\n`);
    const end = new RegExp(`^${this.#mark}( failed)?\n`, "m");
    let found = end.exec(this.#said);
    while (!found && !this.#hasEnded) {
      await new Promise<void>((resolve) => {
        this.#wake = resolve;
      });
      found = end.exec(this.#said);
    }
    if (found && !found[1]) return this.#said.slice(0, found.index);
    await wait(LAST_WORDS);
    throw new Error(this.#complaint.trim());
  }

  readonly close = (): void => {
    process.off("exit", this.close);
    this.#program.kill();
  };
}

/** FTP, FTPS or SFTP by the program `lftp`. */
export async function connectLftp(
  { host, port, protocol, user, pass = "", remoteDir = "/", verifyCertificate }: LabServiceDef,
  patience: number,
): Promise<LabServer> {
  const kind = protocol === "sftp" || protocol === "ftps" ? protocol : "ftp";
  const session = new Session();
  const settings = {
    // A folder is listed again to see what has changed.
    "cache:enable": "no",
    // It would go on trying for ever, and each try would count as a sign of life.
    "net:max-retries": 1,
    "net:reconnect-interval-base": 5,
    "net:timeout": Math.ceil(patience / 1000),
    "sftp:auto-confirm": "yes",
    "ssl:verify-certificate": verifyCertificate === false ? "no" : "yes",
  };
  const login = `--user ${quoted(user)} --password ${quoted(pass)}`;
  try {
    for (const [name, value] of Object.entries(settings)) await session.run(`set ${name} ${value}`);
    await session.run(`open ${login} ${port ? `-p ${Number(port)} ` : ""}${quoted(`${kind}://${host}`)}`);
  } catch (error) {
    session.close();
    throw error;
  }
  return {
    root: remoteDir.endsWith("/") ? remoteDir : `${remoteDir}/`,
    list: async (folder) =>
      parseLs(await session.run(`cd ${quoted(folder)} && ls`), kind === "sftp" ? "sftp" : "ftp"),
    get: (path, target) => session.run(`get ${quoted(path)} -o ${quoted(target)}`),
    remove: (path) => session.run(`rm ${quoted(path)}`),
    greet: () => session.run(`cd ${quoted(remoteDir)}`),
    close: () => session.close(),
  };
}
