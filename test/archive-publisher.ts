/*
 * Builds a local peer-to-peer network on which tests can publish archives. Start the network
 * first, then create archives, each with its own temporary store, key and swarm. Stopping the
 * network doesn't stop its archives: each publisher needs its own stop, best called before that of
 * the network.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Corestore from "corestore";
import DHT from "hyperdht";
import createTestnet from "hyperdht/testnet.js";
import Hyperdrive from "hyperdrive";
import Hyperswarm from "hyperswarm";
import Localdrive from "localdrive";
import type { ArchiveNetwork } from "../lib/archive-client.ts";

export interface ArchivePublisher {
  key: string;
  publish(folder: string): Promise<void>;
  stop(): Promise<void>;
}

/** A peer-to-peer network on the loopback alone. */
export interface ArchiveTestNetwork {
  network: ArchiveNetwork;
  newArchive(): Promise<ArchivePublisher>;
  stop(): Promise<void>;
}

export async function startArchiveNetwork(): Promise<ArchiveTestNetwork> {
  const host = "127.0.0.1";
  const nodes = await createTestnet(3, { host });
  const network = { host, bootstrap: nodes.bootstrap.map(({ host, port }) => `${host}:${port}`) };
  return {
    network,
    async newArchive() {
      const folder = mkdtempSync(join(tmpdir(), "olva-archive-"));
      const store = new Corestore(folder);
      const drive = new Hyperdrive(store);
      await drive.ready();
      // As a server that everybody can reach. Two that only call out need up to a minute to meet on one computer.
      const swarm = new Hyperswarm({ dht: new DHT({ ...network, firewalled: false }) });
      swarm.on("connection", (connection) => store.replicate(connection));
      // Waits until the drive is announced, so that a client looking for the key right afterwards
      // can find this peer.
      await swarm.join(drive.discoveryKey).flushed();
      return {
        key: Buffer.from(drive.key).toString("hex"),
        publish: (source) => new Localdrive(source).mirror(drive).done(),
        // The order matters: connections end before the drive they replicate closes, and the
        // folder goes last, once nothing uses its files.
        async stop() {
          await swarm.destroy();
          await drive.close();
          rmSync(folder, { recursive: true });
        },
      };
    },
    stop: () => nodes.destroy(),
  };
}
