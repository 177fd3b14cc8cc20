import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { EzdravieDeeds } from "../demo/services/ezdravie/index.ts";
import type { InsurersDeeds } from "../demo/services/poistovne/index.ts";
import { type StandIn, startStandIn } from "../demo/services/start.ts";
import type { Hr, Patient } from "../shared/types/record.ts";
import { content, type SectionDraft } from "./builders.ts";
import { type ServerProcess, startServerProcess, type UserWindow } from "./server-process.ts";

type Stored<T> = T & { id: string };

/** What a window was shown meanwhile, as "<severity> <text>"; "- <id>" for a message that was taken back. */
export const shown = (window: UserWindow, from: number): string[] =>
  window.frames.slice(from).flatMap(({ type, payload }) => {
    if (type !== "MESSAGE" || payload.refresh) return [];
    return [payload.text === true ? `- ${payload.id}` : `${payload.severity} ${payload.text}`];
  });

/** The demo practice, working with the played insurers through some of their plugins. */
export class InsuredPractice {
  insurers!: StandIn<InsurersDeeds>;
  server!: ServerProcess;
  patients: Stored<Patient>[] = [];
  /** Where one was asked for. */
  gateway: StandIn<EzdravieDeeds> | undefined;
  readonly #folder = mkdtempSync(join(tmpdir(), "olva-insurers-"));
  readonly #plugins: { [key: string]: object };

  private constructor(plugins: { [key: string]: object }) {
    this.#plugins = plugins;
  }

  /** `plugins`: by key, with the settings that they get besides those of the stand-ins. */
  static async open(
    plugins: { [key: string]: object },
    { withGateway = false } = {},
  ): Promise<InsuredPractice> {
    const practice = new InsuredPractice(plugins);
    if (withGateway) await practice.startGateway();
    await practice.startInsurers();
    await practice.startServer();
    const window = await practice.server.openWindow("doktor");
    practice.patients = await window.call("GET", "/patients");
    await window.close();
    return practice;
  }

  /** Where the stand-ins keep their books. */
  get folder(): string {
    return join(this.#folder, "demo-services/poistovne");
  }

  async startInsurers(): Promise<void> {
    this.insurers = await startStandIn("poistovne", this.#folder);
  }

  async startGateway(): Promise<void> {
    this.gateway = await startStandIn("ezdravie", this.#folder);
  }

  async startServer(options: { env?: { [name: string]: string } } = {}): Promise<void> {
    const { plugins } = this.insurers.settings["hxplugins"] as { plugins: { [key: string]: object } };
    const wanted = Object.entries(this.#plugins).map(([key, settings]) => [
      key,
      { ...plugins[key], ...settings },
    ]);
    this.server = await startServerProcess({
      ...(this.server && { root: this.server.root }),
      plugins: Object.fromEntries(wanted),
      ...(this.gateway && { settings: this.gateway.settings }),
      ...options,
    });
  }

  patient(lastName: string): Stored<Patient> {
    const found = this.patients.find((one) => one.lastName === lastName);
    if (!found) throw new Error(`${lastName} is not in the cast`);
    return found;
  }

  /** "Dubový Jozef 1955", as messages name him. */
  named(lastName: string): string {
    const { firstName, birthDate } = this.patient(lastName);
    return `${lastName} ${firstName} ${new Date(String(birthDate)).getFullYear()}`;
  }

  /** An open record of the window's doctor. */
  write(window: UserWindow, lastName: string, ...sections: SectionDraft[]): Promise<Stored<Hr>> {
    const { id, code, billTo } = this.patient(lastName);
    return window.call("POST", `/patients/${id}/hrs`, {
      patientId: id,
      code,
      billTo,
      time: new Date().toISOString(),
      type: "examination",
      state: 0,
      ownerId: window.user.ci,
      data: content(...sections),
    });
  }

  /** Closes a record; gives it as it was stored, and what the window was shown. */
  async close(window: UserWindow, record: Hr, changes: object = {}) {
    const from = window.frames.length;
    const path = `/patients/${record.patientId}/hrs/${record.id}`;
    const stored: Stored<Hr> = await window.call("PUT", path, { ...record, ...changes, state: 1 });
    await window.settled();
    return { stored, messages: shown(window, from) };
  }

  async remove(): Promise<void> {
    await this.insurers.stop();
    await this.gateway?.stop();
    await this.server.remove();
    rmSync(this.#folder, { recursive: true });
  }
}
