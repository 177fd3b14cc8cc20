/** Plays the e-health gateway: the program beside the card reader, and the national system to which it leads. */
import { EventEmitter, once } from "node:events";
import { createServer } from "node:net";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { JruzRequest, ResultResponse, SendRequest } from "../../../lib/ezdravie/gateway.ts";
import { channelOptions, loadServices } from "../../../lib/ezdravie/gateway.ts";
import { demoLogins, installedCast } from "../../install.ts";
import { listen, openBooks, play } from "../stand-in.ts";
import { earlierFindings } from "./findings.ts";
import { nationalSystem } from "./national.ts";
import { CallFailure, Reader } from "./reader.ts";
import { Records } from "./records.ts";
import { Refusal } from "./refusal.ts";
import { findId, firstCard, Patients } from "./registry.ts";

/** How the gateway behaves until it is told otherwise; an empty mood is its best. */
export interface Mood {
  /** Milliseconds until it answers, or never; what was asked has been done by then. */
  delay?: number;
  stalls?: boolean;
  /** It answers as soon as it gets another mood; what was asked has been done by then. */
  holds?: boolean;
  /** In place of any work: a refusal of the national system, a gRPC status, or this answer. */
  refusal?: { code: string; text: string };
  status?: number;
  nonsense?: string;
  /** The mood holds for these alone: national services, such as "ZapisZaznamOVysetreni_v3", and other methods. */
  only?: string[];
}

export type EzdravieDeeds = {
  /** From now on; without a mood it works as it should again. */
  behave(mood?: Mood): void;
  /** Whose card lies in the reader, by his national id; nobody's when that is empty. */
  insertCard(id: string, owner?: "lekar" | "pacient"): void;
  /** A patient whom the registry didn't know gets his number. */
  register(birthNumber: string): void;
  /** What was asked since the start: national services by their names, other methods by theirs. */
  seen(): { name: string; request: unknown }[];
  /** All records that were ever written. */
  records(): { id: string; patient: string; entry: string }[];
};

/** Lets nobody read about her until she has agreed. */
const reserved = "Klenová";

const UNKNOWN = 2;

interface Books {
  registered: string[];
  /** "<patient> <doctor>" */
  consents: string[];
}

await play("ezdravie", async ({ root, folder }) => {
  const { books, save } = openBooks<Books>(join(folder, "register.json"), { registered: [], consents: [] });
  const reader = new Reader(folder, firstCard());
  const records = new Records(join(folder, "vysetrenia"));
  const patients = new Patients(root, books.registered);
  const idOf = (name: string) => {
    const person = installedCast(root).find(({ lastName }) => lastName === name);
    return person && patients.find(person.code);
  };
  const reservedId = idOf(reserved);
  const send = nationalSystem(patients, records, {
    isMissing: (patient, doctor) =>
      patient === reservedId && !books.consents.includes(`${patient} ${doctor}`),
    write(patient, doctor) {
      books.consents.push(`${patient} ${doctor}`);
      save();
    },
  });

  // The practice's own data folder, which holds its patients; a test has one without them.
  if (demoLogins(root).length && records.all().length === 0)
    for (const { request, card, time } of earlierFindings(idOf)) send(request, card, time);

  const seen: ReturnType<EzdravieDeeds["seen"]> = [];
  let mood: Mood = {};
  const held = new EventEmitter();

  type Call = { request: unknown };
  type Callback = (error: { code: number; details: string } | null, answer?: object) => void;
  const methods = <Methods extends { [name: string]: (request: never) => object }>(work: Methods) =>
    Object.fromEntries(
      Object.entries(work).map(([method, answer]) => [
        method,
        async ({ request }: Call, callback: Callback) => {
          const name = method === "Send" ? (request as SendRequest).service : method;
          seen.push({ name, request });
          const { delay, stalls, holds, status } = moodFor(name);
          try {
            if (status) throw new CallFailure(status, "Takto má brána odpovedať");
            const result = answer(request as never);
            if (delay) await wait(delay);
            if (holds) await once(held, "end");
            if (!stalls) callback(null, result);
          } catch (error) {
            const { status = UNKNOWN, message } = error as CallFailure;
            callback({ code: status, details: message });
          }
        },
      ]),
    );
  const moodFor = (name: string): Mood => (mood.only?.includes(name) === false ? {} : mood);

  /** An answer of the national system. Without the doctor's card nothing gets there. */
  function national(name: string, answer: (card: string) => string): ResultResponse {
    const card = reader.card("lekar");
    const { refusal, nonsense } = moodFor(name);
    try {
      if (refusal) throw new Refusal(refusal.code, refusal.text);
      return { content: nonsense ?? answer(card), code: "" };
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return { content: error.message, code: error.code };
    }
  }

  const messages = new Set<string>();
  function checkNumber(id: string): void {
    const isNew =
      /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/.test(id) && !messages.has(id);
    if (!isNew) throw new Refusal("E100006", "Číslo správy nie je nové UUID", id);
    messages.add(id);
  }

  const { grpc, services } = await loadServices();
  const server = new grpc.Server(channelOptions);
  server.addService(
    services.NcziExchange.service,
    methods({
      Send: (request: SendRequest) =>
        national(request.service, (card) => {
          checkNumber(request.id_msg);
          return send(request, card);
        }),
      getJruzId: (request: JruzRequest) => national("getJruzId", () => findId(request, patients)),
      RequirePresenceFor({ id_patient }: { id_patient: string }) {
        patients.check(id_patient);
        return {};
      },
    }),
  );
  server.addService(
    services.NcziCrypto.service,
    methods({
      GetHealthProfessionalIdentifier: () => ({ id_zdravotneho_pracovnika: reader.card("lekar") }),
      GetPatientIdentifier: () => ({ id_pacienta: reader.card("pacient") }),
      GetPatientPresenceConfirmation: () => ({
        is_present: true,
        xml_confirmation: `<Potvrdenie>${reader.card("pacient")}</Potvrdenie>`,
      }),
      SignXmlDocumentByHealthProfessional: ({ doc }: { doc: { buffer: Buffer } }) => ({
        buffer: Buffer.from(reader.sign(doc.buffer.toString())),
      }),
    }),
  );
  const nothing = () => ({});
  server.addService(
    services.NcziDiag.service,
    methods({
      Version: () => ({ version: "1.0.0" }),
      Restart: nothing,
      UnlockFileUpdate: nothing,
      Reboot: nothing,
    }),
  );

  const lines = server.createConnectionInjector(grpc.ServerCredentials.createInsecure());
  const port = await listen(
    createServer((socket) => lines.injectConnection(socket)),
    folder,
  );
  const deeds: EzdravieDeeds = {
    behave: (next = {}) => {
      mood = next;
      held.emit("end");
    },
    insertCard: (id, owner = "lekar") => reader.insert(owner, id),
    register(birthNumber) {
      patients.register(birthNumber);
      books.registered.push(birthNumber);
      save();
    },
    seen: () => seen,
    records: () => records.all(),
  };
  return {
    settings: {
      ezdravie: { server: `127.0.0.1:${port}`, ehrSystem: "OLVA-DEMO" },
      qz: { installId: "90001" },
    },
    deeds,
  };
});
