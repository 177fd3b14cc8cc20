import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { freePort } from "./server.ts";

/**
 * A real file server (ProFTPD) as laboratories run them: the same files over FTP with explicit and implicit TLS and
 * over SFTP, for the user "lab" with the password "tajne heslo". Files in its folder "slow" come at 1 MB a second, and
 * nobody may open what begins with "closed".
 */
export class FileServer {
  /** An address of the loopback for this server alone: implicit TLS is recognised by its port, 990. */
  readonly host = `127.${[1, 2, 3].map(() => 1 + Math.floor(Math.random() * 250)).join(".")}`;
  /** Only root may open 990. */
  readonly ports = { ftp: 0, ftps: process.getuid?.() === 0 ? 990 : undefined, sftp: 0 };
  readonly folder = mkdtempSync(join(tmpdir(), "olva-files-"));
  /** The user's home, and its path on the server too. */
  readonly files = join(this.folder, "files");
  readonly certificate = join(this.folder, "certificate.pem");
  #program: ChildProcess | undefined;

  async start(): Promise<void> {
    mkdirSync(join(this.files, "slow"), { recursive: true });
    this.ports.ftp = await freePort();
    this.ports.sftp = await freePort();
    const request = ["req", "-x509", "-newkey", "rsa:2048", "-nodes", "-days", "2", "-subj", "/CN=lab"];
    const names = ["-addext", `subjectAltName=IP:${this.host}`];
    const files = ["-keyout", join(this.folder, "key.pem"), "-out", this.certificate];
    execFileSync("openssl", [...request, ...names, ...files], { stdio: "ignore" });
    const password = execFileSync("openssl", ["passwd", "-6", "tajne heslo"], { encoding: "utf8" }).trim();
    const user = ["lab", password, process.getuid?.(), process.getgid?.(), "", this.files, "/bin/false"];
    writeFileSync(join(this.folder, "users"), `${user.join(":")}\n`, { mode: 0o600 });
    writeFileSync(join(this.folder, "settings"), this.#settings());
    this.makeHostKey();
    await this.open();
  }

  /** By which SFTP knows the server once it is opened. */
  makeHostKey(): void {
    const path = join(this.folder, "host-key");
    rmSync(path, { force: true });
    execFileSync("ssh-keygen", ["-q", "-t", "rsa", "-m", "PEM", "-N", "", "-f", path], { stdio: "ignore" });
  }

  /** Goes on after `stop`. */
  async open(): Promise<void> {
    const program = spawn("proftpd", ["-n", "-c", join(this.folder, "settings")], { stdio: "ignore" });
    this.#program = program;
    while (!(await this.#isOpen())) {
      if (program.exitCode !== null) throw new Error(readFileSync(join(this.folder, "log"), "utf8"));
      await wait(20);
    }
  }

  #isOpen(): Promise<boolean> {
    const socket = connect(this.ports.ftp, this.host);
    return new Promise((resolve) => {
      socket.once("connect", () => resolve(true)).once("error", () => resolve(false));
    }).finally(() => socket.destroy()) as Promise<boolean>;
  }

  /** Keeps all lines open, takes new ones, and says nothing more. */
  freeze(): void {
    this.#signal("SIGSTOP");
  }

  /** Ends it, and cuts all lines. */
  async stop(): Promise<void> {
    if (!this.#program || this.#program.exitCode !== null || this.#program.signalCode !== null) return;
    const ended = once(this.#program, "exit");
    this.#signal("SIGKILL");
    await ended;
  }

  /** To the server, and to its process for each line. */
  #signal(signal: NodeJS.Signals): void {
    const pid = this.#program!.pid!;
    const lines = readFileSync(`/proc/${pid}/task/${pid}/children`, "utf8").split(" ").filter(Boolean);
    for (const one of [pid, ...lines.map(Number)]) process.kill(one, signal);
  }

  async remove(): Promise<void> {
    await this.stop();
    rmSync(this.folder, { recursive: true });
  }

  #settings(): string {
    const { folder, host, ports } = this;
    const tls = `
      TLSEngine on
      TLSRequired on
      TLSRSACertificateFile ${this.certificate}
      TLSRSACertificateKeyFile ${join(folder, "key.pem")}`;
    const implicit = `
      <VirtualHost ${host}>
        Port ${ports.ftps}
        ${tls}
        TLSOptions UseImplicitSSL
      </VirtualHost>`;
    const [user, group] = ["-un", "-gn"].map((what) =>
      execFileSync("id", [what], { encoding: "utf8" }).trim(),
    );
    return `
      User ${user}
      Group ${group}
      LoadModule mod_tls.c
      LoadModule mod_sftp.c
      DefaultAddress ${host}
      Port ${ports.ftp}
      SocketBindTight on
      UseIPv6 off
      UseReverseDNS off
      ControlsEngine off
      PidFile ${join(folder, "pid")}
      ScoreboardFile ${join(folder, "scoreboard")}
      SystemLog ${join(folder, "log")}
      TransferLog none
      <Global>
        AuthOrder mod_auth_file.c
        DelayEngine off
        WtmpLog off
        AuthUserFile ${join(folder, "users")}
        RequireValidShell off
        RootLogin on
        <Directory ${join(this.files, "slow")}>
          TransferRate RETR 1000
        </Directory>
        <Directory ${join(this.files, "closed*")}>
          <Limit RETR CWD OPENDIR>
            DenyAll
          </Limit>
        </Directory>
      </Global>
      ${tls}
      ${ports.ftps ? implicit : ""}
      <VirtualHost ${host}>
        Port ${ports.sftp}
        SFTPEngine on
        SFTPHostKey ${join(folder, "host-key")}
        SFTPAuthMethods password
      </VirtualHost>\n`;
  }
}
