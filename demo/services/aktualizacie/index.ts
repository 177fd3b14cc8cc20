/** Plays the maker's update service: it knows who asks, lists the files of a channel and sends them. */
import { createDecipheriv, createHash } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { serverVersion } from "../../../lib/package-info.ts";
import { listen, play } from "../stand-in.ts";

const channel = "demo";
const key = Buffer.alloc(32, "olva-demo").toString("base64url");

/** A file definition of the channel, and what is sent for it. */
export interface OfferedFile {
  name: string;
  /** Without it the definition has no `md5`. */
  hasSum?: boolean;
  content?: string;
  /** More of the definition, or other values in it. */
  definition?: { [key: string]: unknown };
}

/** How the service behaves until it is told otherwise; an empty mood is its best. */
export interface Mood {
  /** Answers every question for a channel with this status. */
  status?: number;
  /** The line breaks in the middle of each download. */
  cuts?: boolean;
  /** Sends something else of the same length. */
  spoils?: boolean;
  /** Addresses of files are relative, and nothing says to what. */
  hasNoBase?: boolean;
}

export type UpdateDeeds = {
  behave(mood?: Mood): void;
  /** From now on the channel has these files alone. */
  offer(files: OfferedFile[]): void;
  /** Who asked, as each installation describes itself, and which files were fetched. */
  seen(): { asked: { [field: string]: unknown }[]; fetched: string[] };
};

/** What is installed already, so that nobody is asked to install anything. */
const installed = ["ui", "hx"].map(
  (program): OfferedFile => ({
    name: `nsis-${serverVersion}-olva${program}-setup.exe`,
    hasSum: true,
    content: `This is no installer: the demo practice has version ${serverVersion} of ${program}.`,
    definition: { [`for-${program}`]: true, "os-win": true },
  }),
);

function whoAsks({ headers }: IncomingMessage): { [field: string]: unknown } | undefined {
  const sent = Uint8Array.from(Buffer.from(String(headers["x-olva-info"] ?? ""), "base64url"));
  try {
    const decipher = createDecipheriv(
      "aes-256-gcm",
      Uint8Array.from(Buffer.from(key, "base64url")),
      sent.slice(0, 12),
    );
    decipher.setAuthTag(sent.slice(-16));
    return JSON.parse(decipher.update(sent.slice(12, -16), undefined, "utf8") + decipher.final("utf8"));
  } catch {
    return undefined;
  }
}

await play("aktualizacie", async ({ folder }) => {
  let mood: Mood = {};
  let files = installed;
  const asked: { [field: string]: unknown }[] = [];
  const fetched: string[] = [];

  function describe(url: string): object {
    const definitions = files.map(({ name, hasSum, content = "", definition }, place) => {
      const md5 = createHash("md5").update(content).digest("hex");
      return [`f${place}`, { name, url: `files/${place}`, ...(hasSum && { md5 }), ...definition }];
    });
    return { ...(!mood.hasNoBase && { baseurl: url }), files: Object.fromEntries(definitions) };
  }

  function send(place: number, response: ServerResponse): void {
    const { name, content = "" } = files[place]!;
    fetched.push(name);
    const text = mood.spoils ? "?".repeat(content.length) : content;
    response.writeHead(200, { "content-length": Buffer.byteLength(content) });
    if (!mood.cuts) return void response.end(text);
    response.write(text.slice(0, text.length / 2), () => response.destroy());
  }

  const server = createServer((request, response) => {
    const [, place] = /^\/files\/(\d+)$/.exec(request.url ?? "") ?? [];
    if (place && files[Number(place)]) return send(Number(place), response);
    if (request.url !== `/api/versions/${channel}`) return void response.writeHead(404).end();
    const info = whoAsks(request);
    if (info) asked.push(info);
    const status = mood.status ?? (info ? 200 : 401);
    response.writeHead(status, { "content-type": "application/json" });
    response.end(JSON.stringify(status === 200 ? describe(address) : { error: status }));
  });
  const address = `http://127.0.0.1:${await listen(server, folder)}/`;
  const deeds: UpdateDeeds = {
    behave: (next = {}) => {
      mood = next;
    },
    offer: (next) => {
      files = next;
    },
    seen: () => ({ asked, fetched }),
  };
  return {
    settings: { qz: { customer: "demo", update: { channel, server: address, key, automatic: true } } },
    deeds,
  };
});
