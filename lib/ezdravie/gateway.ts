import { join } from "node:path";
import type { Client, ServiceError } from "@grpc/grpc-js";

/** The doctor on whose behalf a call is made. */
export interface Identity {
  id_z_pr: string;
  id_o_u_pzs: string;
  id_spec: string;
  spec: string;
}

export interface SendRequest {
  content: string;
  service: string;
  id_patient?: string;
  identity?: Identity;
  id_msg: string;
}

export interface ResultResponse {
  content: string;
  /** Empty on success. */
  code: string;
}

export interface JruzRequest {
  search: string;
  searchType: "FREE" | "DECRYPT" | "RC" | "ICO" | "PZS" | "ZDR_PR" | "ZP";
  identity?: Identity;
  searchId?: string;
  resultOid?: string;
}

type Nothing = Record<string, never>;

/** What the client calls of `gateway.proto`. */
interface Services {
  NcziExchange: {
    Send(request: SendRequest): ResultResponse;
    getJruzId(request: JruzRequest): ResultResponse;
    RequirePresenceFor(request: { id_patient: string; require: "YES"; pinMsg: string }): Nothing;
  };
  NcziCrypto: {
    GetHealthProfessionalIdentifier(request: Nothing): { id_zdravotneho_pracovnika: string };
    GetPatientIdentifier(request: Nothing): { id_pacienta: string };
    GetPatientPresenceConfirmation(request: { require_pin: boolean }): {
      is_present: boolean;
      xml_confirmation: string;
    };
    SignXmlDocumentByHealthProfessional(request: { doc: { buffer: Buffer } }): { buffer: Buffer };
  };
  NcziDiag: {
    Version(request: Nothing): { version: string };
    Restart(request: Nothing): Nothing;
    UnlockFileUpdate(request: Nothing): Nothing;
    Reboot(request: Nothing): Nothing;
  };
}

type Callback = (error: ServiceError | null, answer: never) => void;
type Stub = Client & {
  [method: string]: (request: object, options: { deadline?: number }, callback: Callback) => void;
};
type Stubs = { [service in keyof Services]: Stub };

/** A page of long records is larger than the 4 MB that gRPC takes. */
export const channelOptions = {
  "grpc.max_receive_message_length": 256 * 1024 * 1024,
  "grpc.max_send_message_length": 256 * 1024 * 1024,
  "grpc.initial_reconnect_backoff_ms": 500,
  "grpc.max_reconnect_backoff_ms": 1000,
};

/** A gateway that has just come back is found within this time, in milliseconds; only then it counts as gone. */
const RECONNECTION = 1500;

/** The service definitions as gRPC objects; names stay as they are, or fields of these names would go out empty. */
export async function loadServices() {
  const [grpc, { loadSync }] = await Promise.all([import("@grpc/grpc-js"), import("@grpc/proto-loader")]);
  const definition = loadSync(join(import.meta.dirname, "gateway.proto"), {
    keepCase: true,
    enums: String,
    defaults: true,
  });
  // biome-ignore lint/suspicious/noExplicitAny: the loader knows no types
  const { dadeduzu_zivozaz: services } = grpc.loadPackageDefinition(definition) as any;
  return { grpc, services };
}

/** Speaks to the e-health gateway at one address. */
export class Gateway {
  readonly #address: string;
  #stubs: Promise<Stubs> | undefined;

  constructor(address: string) {
    this.#address = address;
  }

  async #connect(): Promise<Stubs> {
    const { grpc, services } = await loadServices();
    const stub = (name: keyof Services): Stub =>
      new services[name](this.#address, grpc.credentials.createInsecure(), channelOptions);
    return {
      NcziExchange: stub("NcziExchange"),
      NcziCrypto: stub("NcziCrypto"),
      NcziDiag: stub("NcziDiag"),
    };
  }

  /** Fails with gRPC's own error, whose `code` is the status. `patience`: milliseconds; without it the call waits. */
  async call<S extends keyof Services, M extends keyof Services[S] & string>(
    service: S,
    method: M,
    request: Services[S][M] extends (request: infer R) => unknown ? R : never,
    patience = Number.POSITIVE_INFINITY,
  ): Promise<Services[S][M] extends (request: never) => infer A ? A : never> {
    const deadline = Date.now() + patience;
    // gRPC costs a fifth of a second to load: the start of the server does without it.
    this.#stubs ??= this.#connect();
    const stub = (await this.#stubs)[service];
    await new Promise<void>((resolve) => {
      stub.waitForReady(Math.min(Date.now() + RECONNECTION, deadline), () => resolve());
    });
    return new Promise((resolve, reject) => {
      const options = Number.isFinite(deadline) ? { deadline } : {};
      stub[method]?.(request as object, options, (error, answer) =>
        error ? reject(error) : resolve(answer),
      );
    });
  }
}
