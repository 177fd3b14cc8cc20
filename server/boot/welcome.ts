/**
 * Needs the event `started` and the setting `url`.
 * Provides the server's entry on the local network, by which workstations find it.
 */
import type { Server } from "node:http";
import type { AddressInfo } from "node:net";
import { hostname } from "node:os";
import { Bonjour } from "bonjour-service";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";

const allAddresses = new Set(["0.0.0.0", "::"]);

export default async function (app: ServerApp): Promise<void> {
  if (process.env["NODE_ENV"] === "test") return;
  const log = createLogger("welcome");
  try {
    // `mdns` may name the network interface, such as { interface: "127.0.0.1", bind: "0.0.0.0" }.
    const options = app.get("mdns") as ConstructorParameters<typeof Bonjour>[0];
    const responder = new Bonjour(options, (error: unknown) => log.warn({ err: error }, "mDNS"));
    app.once("started", (server: Server) => {
      const { address, port } = server.address() as AddressInfo;
      // The address by which a server on all addresses reaches itself is of no use to other computers.
      const host = allAddresses.has(address) ? `${hostname()}.local` : new URL(app.get("url")).hostname;
      // The computer's own name makes the service's unique. A look whether it is taken would find echoes of itself.
      responder.publish({ name: `olva-hx@${hostname()}`, type: "http", host, port, probe: false });
    });

    const withdraw = (done: () => void) => {
      log.info("withdrawing the server from the local network");
      responder.unpublishAll(done);
      setTimeout(done, 500);
    };
    for (const [signal, code] of [
      ["SIGINT", 130],
      ["SIGTERM", 143],
    ] as const)
      process.once(signal, () => withdraw(() => process.exit(code)));
  } catch (error) {
    log.warn({ err: error }, "the server can't be published on the local network");
  }
}
