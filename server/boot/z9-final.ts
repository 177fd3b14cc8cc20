/**
 * Needs `pzsConfig`, `qzSources` and the plugins.
 * Once the server listens, it tells what the practice lacks to write, prescribe and close a month. Price lists may have
 * to come over the network: nobody waits for that.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import type { PracticeSettings } from "../../lib/practice/types.ts";
import { asText } from "../../shared/scalar.ts";
import { isInProduction } from "../hxplugins/load.ts";
import type { PluginSettings } from "../hxplugins/types.ts";

/** Of the plugins that prescribe. */
interface InsurerSettings extends PluginSettings {
  wsdlPath?: string;
  soap?: { endpoint?: string };
}

const log = createLogger("practice");

export default async function (app: ServerApp): Promise<void> {
  if (!app.get("pzsConfig")) return;
  app.once("started", async () => {
    for (const find of [doctors, unknownToInsurers, prescriptions, emptyCodeLists, missingPriceLists]) {
      try {
        for (const shortage of await find(app)) {
          app.forUI(shortage);
          log.warn(shortage);
        }
      } catch (error) {
        log.error({ err: error }, "what the practice lacks can't be told");
      }
    }
  });
}

/** Without them there are no roles either: whoever logs in can do nothing. */
const doctors = (app: ServerApp): string[] =>
  doctorsOf(app).length > 0 ? [] : ["Prax nemá žiadneho lekára: jeho súbor chýba v config-pzs"];

const prescribing = ["blo", "vszp", "union"];
const isEnabled = (config: PracticeSettings | undefined, insurer: string): boolean =>
  Boolean(Number((config?.[insurer] as { enable?: unknown } | undefined)?.enable));

/** They prescribe as always, and nobody learns of it. */
function unknownToInsurers(app: ServerApp): string[] {
  const names = doctorsOf(app).flatMap(([key, { name, config }]) =>
    prescribing.some((insurer) => isEnabled(config, insurer)) ? [] : [name || key],
  );
  return names.length > 0
    ? [`Recepty sa neposielajú, žiadna poisťovňa nie je zapnutá: ${names.join(", ")}`]
    : [];
}

/** Of each insurer at whom a doctor has a login. The played ones of the demo practice have an address of their own. */
function prescriptions(app: ServerApp): string[] {
  const { plugins } = app.get("hxplugins");
  const used = prescribing.flatMap((insurer) => {
    const settings = plugins[`${insurer}-predpis`]?.config as InsurerSettings | undefined;
    const hasLogin = doctorsOf(app).some(([, { config }]) => isEnabled(config, insurer));
    return settings && hasLogin && !settings.soap?.endpoint ? [{ insurer, settings }] : [];
  });
  const undescribed = used.filter(({ insurer, settings: { wsdlPath = "prod" } }) => {
    const ours = join(import.meta.dirname, "../../hx-plugins/_zp", insurer, "wsdl", wsdlPath);
    const isOwn = (file: string) => existsSync(app.olvaPath("config-pzs", "wsdl", insurer, wsdlPath, file));
    // Those that came with the program lead nowhere. Some practices have put the real ones in their places.
    const leadsNowhere = (file: string) => readFileSync(join(ours, file), "utf8").includes(".olva.example/");
    return existsSync(ours) && readdirSync(ours).some((file) => !isOwn(file) && leadsNowhere(file));
  });
  return [
    // On Linux a practice has to say that it is a real one: a copy on a developer's computer must not prescribe.
    ...(used.some(({ settings }) => !isInProduction(settings))
      ? ["Recepty idú iba na skúšobné služby poisťovní: v nastavení pluginov chýba hxIsProduction: true"]
      : []),
    ...(undescribed.length > 0
      ? [
          `Opisy služieb poisťovní chýbajú v config-pzs/wsdl: ${undescribed.map(({ insurer }) => insurer).join(", ")}`,
        ]
      : []),
  ];
}

async function emptyCodeLists(app: ServerApp): Promise<string[]> {
  const empty: string[] = [];
  for (const list of app.get("qzSources").codeLists()) if (await list.isEmpty()) empty.push(list.id);
  return empty.length > 0 ? [`Prázdne číselníky: ${empty.join(", ")}`] : [];
}

/** Each reason once, with the payers whose lists are missing. */
async function missingPriceLists(app: ServerApp): Promise<string[]> {
  const missing = new Map<string, Set<string>>();
  const add = (reason: string, whose: string) =>
    missing.set(reason, (missing.get(reason) ?? new Set()).add(whose));
  for (const [key, { config }] of doctorsOf(app)) {
    if (Object.keys(config?.cenniky ?? {}).length === 0) add("v nastavení nie sú žiadne (cenniky)", key);
    const { _info } = await app.get("pzsConfig").getPriceBuilders(key);
    for (const { zp, msg } of _info) add(msg instanceof Error ? msg.message : asText(msg), zp);
  }
  return [...missing].map(([reason, whose]) => `Cenníky ${[...whose].join(", ")}: ${reason}`);
}

const doctorsOf = (app: ServerApp) => Object.entries(app.get("configHelper").getAllLekarIdentities());
