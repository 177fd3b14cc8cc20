/*
 * Two procedures that correct who owns a record, both led by one settings file: the first goes by
 * the moment of the record, the second by the ending of the owner's identity. The settings are
 * read once when a procedure is made, not for each record.
 */
import { existsSync, readFileSync } from "node:fs";
import JSON5 from "json5";
import { escapeHtml } from "../../../shared/html-text.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { ServerApp } from "../../application.ts";
import { formatDateTime } from "../../qzeditors/date-time.ts";
import type { Procedure, StoredHr } from "../types.ts";

interface Reallocation {
  /** Records between the two moments belong to this owner. */
  windows?: { from: string; until: string; owner: string; ownerId: string }[];
  /** Endings of owner identities. */
  providers?: { from: string; to: string }[];
}

function readSettings(app: ServerApp): Reallocation {
  const path = app.olvaPath("config-pzs", "_reallocate-owners.json");
  // Without the file both lists stay empty, and no record is changed.
  return existsSync(path) ? JSON5.parse(readFileSync(path, "utf8")) : {};
}

const headers = ["time", "time local", "patientId", "hrId", "new ownerId"];

const row = ({ time, patientId, _id }: StoredHr, localTime: string, owner: string): string[] =>
  [time, localTime, patientId, _id, owner].map(escapeHtml);

/** Records that were written under somebody else's identity. */
export function patchFixReallocateOwner(app: ServerApp): Procedure {
  const { windows = [] } = readSettings(app);
  return {
    headers,
    testProc(record, queue) {
      const time = toDate(record.time);
      // Both ends are exclusive, and the first window that fits wins.
      const window = windows.find(({ from, until }) => time > toDate(from) && time < toDate(until));
      // A second run with the same settings stops here, so ownerIdBak is not overwritten with the
      // new owner.
      if (!window || window.ownerId === record.ownerId) return;
      const { owner, ownerId } = window;
      queue.update({ ...record, ownerIdBak: record.ownerId, owner, ownerId });
      queue.addMessage(row(record, formatDateTime(time, "HH:mm"), ownerId));
    },
  };
}

/** The provider got another code. */
export function patchFixReallocateOwnerNO(app: ServerApp): Procedure {
  const { providers = [] } = readSettings(app);
  return {
    headers,
    testProc(record, queue) {
      const old = record.ownerId ?? "";
      // An empty ending would fit all owners, and slice(0, -0) below would then leave nothing of
      // the old identity.
      const provider = providers.find(({ from }) => from && old.endsWith(from));
      if (!provider) return;
      const ownerId = old.slice(0, -provider.from.length) + provider.to;
      queue.update({ ...record, ownerId });
      queue.addMessage(row(record, "", `${old} -> ${ownerId}`));
    },
  };
}
