/** Where the tables come from: the data server's workbooks, or a file of this computer. */
import type { SheetGrid, SheetInfo } from "../../../shared/types/grid.ts";
import { host } from "../runtime/main-window.ts";

export interface Source {
  /** The first sheet when none is named. */
  load(file: string, sheet?: string): Promise<SheetGrid>;
}

export class ServerSource implements Source {
  readonly #address: string;
  readonly #token: string | undefined;

  constructor(baseUrl = "http://localhost:3000/api", token?: string) {
    this.#address = `${baseUrl}${baseUrl.endsWith("/") ? "" : "/"}dashboard/`;
    this.#token = token;
  }

  async #get<Answer>(method: string, query: { [name: string]: string } = {}): Promise<Answer> {
    const headers = new Headers(this.#token ? { Authorization: this.#token } : {});
    const answer = await fetch(`${this.#address}${method}?${new URLSearchParams(query)}`, { headers });
    const body = await answer.json().catch(() => undefined);
    if (answer.ok) return body;
    throw new Error(body?.error?.message || answer.statusText || `HTTP ${answer.status}`);
  }

  list(): Promise<SheetInfo[]> {
    return this.#get("list-grids");
  }

  load(file: string, sheet = ""): Promise<SheetGrid> {
    return this.#get("sheet-to-grid", { file, sheet });
  }

  /** The host downloads it without our headers. */
  downloadAddress({ filepath, id }: SheetInfo, format: string): string {
    const token = this.#token ? { access_token: this.#token } : undefined;
    return `${this.#address}sheet-download?${new URLSearchParams({ file: filepath, sheet: id, format, ...token })}`;
  }
}

/** Answers bear no name: the next file is asked for when the last one is there. */
let last: Promise<unknown> = Promise.resolve();

export const desktopSource: Source = {
  load(file, sheet) {
    const ask = () =>
      new Promise<SheetGrid>((resolve, reject) => {
        if (!host) throw new Error("Súbory otvára len desktopová aplikácia.");
        const stop = host.on("re:grid-view-load", (answer) => {
          stop();
          if ("err" in answer) reject(new Error(answer.err));
          else resolve(answer);
        });
        host.send("grid-view-load", { file, ...(sheet !== undefined && { sheet }) });
      });
    const answer = last.then(ask);
    last = answer.catch(() => {});
    return answer;
  },
};
