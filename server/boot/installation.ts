/**
 * Needs the settings `qz.installation`.
 * Provides the practice's own addresses of what lies outside, for this process and its windows.
 */
import type { ServerApp } from "../../lib/application.ts";
import { setInstallation } from "../../shared/installation.ts";

export default async function (app: ServerApp): Promise<void> {
  setInstallation(app.get("qz")["installation"]);
}
