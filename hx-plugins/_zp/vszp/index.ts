/*
 * Describes one insurer to `ZpWs`: the shared `b2bFiles` descriptions and his own names for the
 * operation and output member of announcements.
 */
import { b2bFiles } from "../b2b.ts";
import { sharedBy, ZpWs } from "../zp-ws.ts";

class Vszp extends ZpWs {
  readonly key = "vszp";
  readonly zpCode = "VšZP";
  protected readonly folder = import.meta.dirname;
  protected readonly files = b2bFiles;
  protected override readonly announcements = { operation: "DajOznamyZP", member: "OznamZP" };
}

export const vszp = sharedBy(Vszp);
