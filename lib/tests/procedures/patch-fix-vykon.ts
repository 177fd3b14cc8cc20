/*
 * Adds "body" and "cena" for a record's insurer to those of its services that lack a price. They
 * are read from the code list and merged into the properties that the section has. Services
 * without a code or a listed price stay as they are, and a record that gained nothing is neither
 * reported nor written.
 */
import { billto2ZP } from "../../../shared/clever-utils.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import type { RawProps } from "../../../shared/types/record.ts";
import type { ServerApp } from "../../application.ts";
import { createLogger } from "../../logger.ts";
import type { Procedure } from "../types.ts";

const log = createLogger("tests");

/** Services without a price for the record's insurer get it from the code list. */
export function patchFixVykon(app: ServerApp): Procedure {
  const services = app.get("qzSources").getSourceCtlBySourceId("vykon");
  services.cleanupCache();

  // For insurer 24, "p24body" and "p24cena" in the list become "propP24body" and "propP24cena".
  const readPrice = async (code: string, insurer: string): Promise<RawProps | undefined> => {
    try {
      const props = (await services.getItemByIdCached(code))?.payloadSlim.props ?? {};
      // Newer lists write "p25_cena" for "p25cena".
      const priceOf = (name: string) => props[`p${insurer}${name}`] ?? props[`p${insurer}_${name}`];
      const [body, cena] = [priceOf("body"), priceOf("cena")];
      // cena alone decides; body may be undefined.
      return cena === undefined
        ? undefined
        : { [`propP${insurer}body`]: body, [`propP${insurer}cena`]: cena };
    } catch (error) {
      // A failed lookup costs this service its price but doesn't end the run.
      log.warn({ err: error }, "service %s was passed over", code);
      return undefined;
    }
  };

  return {
    headers: ["hrId", "VV before", "VV after"],
    async testProc(record, queue) {
      const insurer = billto2ZP(record.billTo);
      if (!insurer) return;
      const before: string[] = [];
      const after: string[] = [];
      for (const section of record.data?.vv ?? []) {
        const code = services.getCodeFromSectionIdValue("vv", section);
        const field = section.value?.id;
        // A price for another insurer doesn't count, as the name holds the insurer's number.
        if (!code || !field || field.props?.[`propP${insurer}cena`] !== undefined) continue;
        const price = await readPrice(code, insurer);
        if (!price) continue;
        // A function, because it is called once before the price is merged and once after.
        const shown = () => {
          const [body, cena] = ["body", "cena"].map((name) => field.props?.[`propP${insurer}${name}`]);
          return `${escapeHtml(code)}: ${escapeHtml(body)} x ${escapeHtml(cena)}`;
        };
        before.push(shown());
        field.props = { ...field.props, ...price };
        after.push(shown());
      }
      if (after.length === 0) return;
      queue.addMessage([record._id, before.join("<br/>"), after.join("<br/>")]);
      queue.update(record);
    },
    cleanupFunction: () => services.cleanupCache(),
  };
}
