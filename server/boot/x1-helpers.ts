/**
 * Needs `hxToUI`, at the time of the calls.
 * Provides the switches of bulk work and the small functions that models reach through the application.
 */
import type { IncomingMessage } from "node:http";
import type { ServerApp } from "../../lib/application.ts";
import { Notifier } from "../../lib/notifier.ts";
import { type DeliveryMode, deliverTo, sendMessageToUi } from "../../lib/utils.ts";
import { hrTypes, unifiedDekurzTypes } from "../../shared/cs.ts";

type WithHeaders = Pick<IncomingMessage, "headers">;

declare module "../../lib/application.ts" {
  interface Settings {
    buildNotifier(messageId: string, req?: WithHeaders, mode?: DeliveryMode): Notifier;
    sendMessageToUi(payload: object, mode?: DeliveryMode, req?: WithHeaders): void;
    /** The kind under which a record enters the claims; nothing for accounting documents. */
    qzUnifyDekurzType(record?: { type?: string } | null): string | undefined;
  }
}

export default async function (app: ServerApp): Promise<void> {
  app.set("importMode", false);
  app.set("hoooked", true);
  app.set("dbgState", null);
  app.set(
    "buildNotifier",
    (messageId, req, mode = deliverTo.onlyForEmitter) => new Notifier(app, messageId, req, mode),
  );
  app.set("sendMessageToUi", (payload, mode, req) => sendMessageToUi(payload, mode, req, app));
  app.set("qzUnifyDekurzType", (record) =>
    record?.type === hrTypes.accountingDocument ? undefined : unifiedDekurzTypes.DO_DAVKY,
  );
}
