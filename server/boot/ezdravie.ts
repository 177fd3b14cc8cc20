/**
 * Needs the section `ezdravie`, the installation's identifier and `qzcache`.
 * Provides `eZdravie`, the client of the national e-health system: null when switched off, unset without an identifier.
 */
import type { ServerApp } from "../../lib/application.ts";
import { EzdravieClient } from "../../lib/ezdravie/client.ts";
import { createLogger } from "../../lib/logger.ts";

export default async function (app: ServerApp): Promise<void> {
  const log = createLogger("ezdravie");
  const section = app.get("ezdravie");
  if (!section) throw new Error("The configuration has no section 'ezdravie'");
  if (section.disable) {
    app.set("eZdravie", null);
    log.warn("eZdravie client disabled in configuration");
    return;
  }
  const installId = String(app.get("qz").installId ?? "");
  if (/^0*$/.test(installId)) {
    log.warn("no installation identifier: the eZdravie client stays off");
    return;
  }
  const client = new EzdravieClient(installId, section, log);
  client.setCache(app.get("qzcache"));
  await client.connect();
  app.set("eZdravie", client);
}
