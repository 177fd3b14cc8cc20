import type { Client, ISecurity } from "soap";
import { arrange, type Shape } from "./arguments.ts";
import { SoapError } from "./soap-error.ts";
import { type Passage, Transport, type TransportOptions } from "./transport.ts";

export interface SoapClientOptions extends Partial<TransportOptions> {
  /** In place of the address in the description. */
  endpoint?: string | undefined;
  /** A SOCKS5 proxy on the way. */
  socksHost?: string | undefined;
  socksPort?: number | undefined;
}

export interface Credentials {
  username: string;
  password: string;
}

/** Loads something when it is first needed; what could not be loaded is tried again at the next use. */
export function whenNeeded<Loaded>(load: () => Promise<Loaded>): () => Promise<Loaded> {
  let loading: Promise<Loaded> | undefined;
  return () => {
    loading ??= load().catch((error: Error) => {
      loading = undefined;
      throw error;
    });
    return loading;
  };
}

/** Dates and amounts stay as they were sent: they are shown, compared and sent back, not reckoned with. */
const asSent = (text: string) => text;

/** A service as its description (a WSDL file) tells: names, order, namespaces and addresses come from there alone. */
export class SoapClient {
  readonly #client: Client;
  readonly #soap: typeof import("soap");
  readonly #shapes: { [operation: string]: { input: Shape } } = {};
  readonly #transport: Transport;
  readonly address: string;

  private constructor(
    client: Client,
    transport: Transport,
    soap: typeof import("soap"),
    endpoint: string | undefined,
  ) {
    this.#client = client;
    this.#transport = transport;
    this.#soap = soap;
    for (const ports of Object.values(client.describe()))
      for (const operations of Object.values(ports as object)) Object.assign(this.#shapes, operations);
    const services = Object.values(client.wsdl.definitions.services);
    this.address = endpoint ?? Object.values(services[0]?.ports ?? {})[0]?.location ?? "";
  }

  /** Loads the description, and what it imports from elsewhere. */
  static async create(file: string, options: SoapClientOptions = {}): Promise<SoapClient> {
    // Both take long to load, and many a practice never calls a service.
    const soap = await import("soap");
    const { endpoint, socksHost, socksPort = 9191, agent, ...given } = options;
    const way = socksHost ? await proxyAgent(socksHost, socksPort) : agent;
    const transport = new Transport({ rejectUnauthorized: true, timeLimit: 30_000, ...given, agent: way });
    const client = await soap.createClientAsync(file, {
      ...(endpoint && { endpoint }),
      httpClient: transport,
      customDeserializer: { date: asSent, dateTime: asSent, decimal: asSent },
      // Each client has credentials and options of its own.
      disableCache: true,
    });
    return new SoapClient(client, transport, soap, endpoint);
  }

  offers(operation: string): boolean {
    return Object.hasOwn(this.#shapes, operation);
  }

  /** Whether anybody answers at the service's address, whatever he says. */
  answers(): Promise<boolean> {
    return this.#transport.isAnswered(this.address);
  }

  /**
   * Calls an operation; fails with a `SoapError`. The credentials go with this call alone: several people may work with
   * the service at the same time.
   */
  async call<Result = unknown>(
    operation: string,
    args: object,
    security: ISecurity,
    passage: Passage = { hasLeft: false },
  ): Promise<Result> {
    if (!this.offers(operation)) throw new SoapError(`Služba neponúka ${operation}`, { isHeldBack: true });
    try {
      return await new Promise((resolve, reject) => {
        // In one go, without a pause: the client puts the credentials into the request before this returns.
        this.#client.setSecurity(security);
        this.#client[operation](
          arrange(args, this.#shapes[operation]?.input),
          (error: unknown, result: Result, answer: unknown) => {
            if (error) reject(error);
            else if (isSoap(answer)) resolve(result);
            else reject(new SoapError("Nezrozumiteľná odpoveď", { isTechnical: true }));
          },
          { passage },
        );
      });
    } catch (error) {
      throw SoapError.of(error, passage);
    }
  }

  /** A user-name token in the request. */
  token({ username, password }: Credentials): ISecurity {
    return new this.#soap.WSSecurity(username, password);
  }

  /** HTTP's basic authentication. */
  basic({ username, password }: Credentials): ISecurity {
    return new this.#soap.BasicAuthSecurity(username, password);
  }
}

/**
 * The SOAP client takes whatever else came without an error's status for an empty result, such as an answer that only
 * leads to another page: a cancellation would count as done.
 */
const isSoap = (answer: unknown): boolean => /<(?:[\w.-]+:)?Envelope[\s>]/.test(String(answer));

async function proxyAgent(host: string, port: number) {
  const { SocksProxyAgent } = await import("socks-proxy-agent");
  // The proxy looks the name up: it may stand in another network.
  return new SocksProxyAgent(`socks5h://${host}:${port}`);
}
