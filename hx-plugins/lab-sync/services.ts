/** Which laboratories deliver to the practice, and how. */
import { spawnSync } from "node:child_process";
import type { Logger } from "../../lib/logger.ts";
import type { PluginConfig } from "../../server/hxplugins/types.ts";
import { isPlainName } from "./folders.ts";

/** A laboratory's server as the configuration describes it: `config.lab-sync.<label>` of an identity. */
export interface LabServiceDef {
  label?: string;
  enable?: unknown;
  host: string;
  /** That of the protocol without it. */
  port?: number;
  protocol?: "ftp" | "ftps" | "sftp";
  user: string;
  pass?: string;
  /** The folder on the server that is fetched with all below it. */
  remoteDir?: string;
  /** Transfers with the program `lftp`. */
  useExternal?: boolean;
  /** Deletes each file on the server once it lies here. */
  removeFromFtp?: boolean;
  /** The password of the laboratory's archives. */
  decrypt?: string;
  /** False trusts any certificate. */
  verifyCertificate?: boolean;
  /** False imports values again that were delivered before. */
  dedup?: boolean;
  /** The day to which results belong: that of the sample, or of the report. */
  useDate?: "dateTaken" | "dateReceived";
}

export interface ServiceSettings {
  /** In place of what the identities have. */
  services?: LabServiceDef[] | null;
  /** "auto" prefers `lftp` where it is installed. */
  useExternal?: unknown;
}

/** The services as the configuration has them now; none where results of a real practice must not be fetched. */
export function collectServices(config: PluginConfig<ServiceSettings>, log: Logger): LabServiceDef[] {
  let isExternalAvailable = false;
  if (config.useExternal === "auto") {
    isExternalAvailable = !spawnSync("lftp", ["-v"], { windowsHide: true }).error;
    log.info(`is external lab download available: ${isExternalAvailable}`);
  }
  const found = "services" in config ? (config.services ?? []) : ofIdentities(config, isExternalAvailable);
  if (!config.hxIsProduction) return [];
  return found.filter(({ label, host, user }) => {
    const canName = [host, user].every((name) => typeof name === "string" && isPlainName(name));
    if (!canName) log.error(`lab ${label ?? host}: its host and user can't name folders`);
    return canName;
  });
}

function ofIdentities({ userConfigs }: PluginConfig, isExternalAvailable: boolean): LabServiceDef[] {
  const labs = Object.values(userConfigs()) as ({ [label: string]: LabServiceDef } | null)[];
  return labs
    .flatMap((one) => Object.entries(one ?? {}))
    .filter(([, service]) => service?.enable)
    .map(([label, service]) => ({
      ...(isExternalAvailable && { useExternal: true }),
      ...service,
      label: service.label || label,
    }));
}
