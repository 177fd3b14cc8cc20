import { existsSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { transferOf } from "../folders.ts";

/** Lies among the waiting files, and so is counted in the warning: the practice learns that no results come. */
const NOTICE = "zmeneny-kluc-servera.txt";

/** The key by which a laboratory's server is known again. The first one that it shows is trusted. */
export class HostKey {
  readonly #path: string;
  readonly #notice: string;
  #offered = "";

  constructor(folder: string, port: number) {
    this.#path = join(transferOf(folder), `host-key-${port}`);
    this.#notice = join(folder, NOTICE);
  }

  /** Nothing before the first login. A power cut leaves an empty file, which is no key of another server. */
  get #known(): string {
    return existsSync(this.#path) ? readFileSync(this.#path, "utf8") : "";
  }

  accepts(offered: string): boolean {
    this.#offered = offered;
    return !this.#known || this.#known === offered;
  }

  /** After a login: somebody who only pretends to be the server is not remembered for a mistyped password. */
  remember(): void {
    if (!this.#known) writeFileSync(this.#path, this.#offered, { flush: true });
    rmSync(this.#notice, { force: true });
  }

  /** What to do when the server has shown another key; nothing when that was not the fault. */
  refusal(host: string): string | undefined {
    if (this.accepts(this.#offered)) return undefined;
    const text = `${host} has another key than before. If the laboratory confirms the change, delete ${this.#path}`;
    writeFileSync(
      this.#notice,
      `Server ${host} sa preukázal iným kľúčom ako doteraz, preto sa z neho výsledky nesťahujú.\r\nAk laboratórium zmenu kľúča potvrdí, zmažte súbor ${this.#path}\r\n`,
    );
    return text;
  }
}
