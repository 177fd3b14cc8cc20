/** Finds the data servers that announce themselves on the local network, until the browser that comes back is stopped. */
import { isIPv4 } from "node:net";
import { Bonjour, type Service } from "bonjour-service";
import type { Logger } from "../shell/log.ts";

/** A server that was cut off can't say so: its announcement lapses. */
const checkEvery = 60_000;

const addressOf = ({ type, addresses, port }: Service): string | undefined => {
  const host = addresses?.find((address) => isIPv4(address));
  return host && `${type}://${host}:${port}`;
};

export default function findHx(
  logger: Logger,
  up: (isFound: true, url: string, name: string) => void,
  down: (isFound: true, url: string) => void,
  /** May name the network interface, as the server's setting `mdns` does. */
  options?: ConstructorParameters<typeof Bonjour>[0],
): { stop(): void } {
  const warn = (error: unknown): void => logger.warn("mDNS: %s", error);
  const bonjour = new Bonjour(options, warn);
  // Its type hides the layer below, whose errors nobody else would catch.
  const { mdns } = (bonjour as unknown as { server: { mdns: NodeJS.EventEmitter } }).server;
  mdns.on("error", warn).on("warning", warn);

  const add = (service: Service): void => {
    const url = addressOf(service);
    if (!service.name.startsWith("olva-hx@") || !url) return;
    logger.info("Found olva-hx service: %s %s", service.name, url);
    up(true, url, service.name);
  };
  const remove = (service: Service): void => {
    const url = addressOf(service);
    if (!service.name.startsWith("olva-hx@") || !url) return;
    logger.info("olva-hx service removed: %s", service.name);
    down(true, url);
  };
  const browser = bonjour.find({ type: "http" });
  browser.on("up", add).on("down", remove);
  // The same server, started again on another port.
  browser.on("srv-update", (service: Service, former: Service) => {
    remove(former);
    add(service);
  });
  const timer = setInterval(() => {
    browser.expire();
    browser.update();
  }, checkEvery);
  return {
    stop() {
      clearInterval(timer);
      browser.stop();
      bonjour.destroy();
    },
  };
}
