/**
 * Needs `rest`.
 * Provides access control: from now on every call is judged by its model's access rules and the caller's token.
 */
import type { ServerApp } from "../../lib/application.ts";

export default async function (app: ServerApp): Promise<void> {
  app.get("rest").enableAccessControl();
}
