/**
 * Fetches the present service descriptions of VšZP into `test` and `prod` of a folder; the server never runs it.
 *
 *     OLVA_VSZP_LOGIN=user:password node --import tsx hx-plugins/_zp/vszp/refresh-wsdl.ts <test address> <production address> <folder>
 *
 * An address is that under which the services lie, such as "https://host/path". The folder is `config-pzs/wsdl/vszp` of
 * the practice's data folder.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

const services = [
  ...["System", "Poistenec", "Lieky", "ERecept", "Poskytovatel"].flatMap((name) => [
    `V01.${name}`,
    `V02.${name}`,
  ]),
  "V03.ERecept",
].map((name) => `ESB.Service.WS.B2B.${name}`);

/** The services name themselves as their own network does: test by plain HTTP, production by an inner host. */
const correct = {
  test: (address: URL) => {
    address.protocol = "https:";
  },
  prod: (address: URL, base: URL) => {
    address.protocol = base.protocol;
    address.host = base.host;
  },
};
export type WsdlSet = keyof typeof correct;

export const withRightAddresses = (wsdl: string, set: WsdlSet, base: URL): string =>
  wsdl.replace(
    /(<(?:[\w.-]+:)?address\b[^>]*\blocation=")([^"]+)/g,
    (_, before: string, location: string) => {
      const address = new URL(location);
      correct[set](address, base);
      return before + address.href;
    },
  );

/** Gives the services that could not be fetched; their old files stay. */
export async function refresh(set: WsdlSet, base: URL, login: string, folder: string): Promise<string[]> {
  mkdirSync(folder, { recursive: true });
  const headers = { authorization: `Basic ${Buffer.from(login).toString("base64")}` };
  const missing: string[] = [];
  for (const service of services) {
    const address = `${base.href.replace(/\/$/, "")}/${service}.CLS?WSDL=1`;
    const answer = await fetch(address, { headers, signal: AbortSignal.timeout(30_000) }).catch(
      () => undefined,
    );
    const wsdl = answer?.ok ? await answer.text() : "";
    if (wsdl.includes("definitions>"))
      writeFileSync(join(folder, `${service}.wsdl`), withRightAddresses(wsdl, set, base));
    else missing.push(service);
  }
  return missing;
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  const [test, prod, folder] = process.argv.slice(2);
  const login = process.env["OLVA_VSZP_LOGIN"];
  if (!test || !prod || !folder || !login) {
    console.error(
      "OLVA_VSZP_LOGIN=user:password refresh-wsdl.ts <test address> <production address> <folder>",
    );
    process.exit(1);
  }
  for (const [set, base] of Object.entries({ test, prod }) as [WsdlSet, string][]) {
    const missing = await refresh(set, new URL(base), login, join(folder, set));
    console.log(`${set}: ${missing.length ? `could not be fetched: ${missing.join(", ")}` : "all fetched"}`);
  }
}
