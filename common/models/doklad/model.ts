/*
 * Keeps the accounting documents of the monthly closing and works out their initial form, file
 * names and numbers. Creating, naming and numbering are separate steps: a new invoice has no
 * number, and none of the operations here saves a document or writes a number into it. Numbers
 * come from the sequence model, to which a pattern goes split into its definition and an optional
 * start.
 */
import type { ServerApp } from "../../../lib/application.ts";
import { defineModel, type Model } from "../../../lib/rest/index.ts";
import { makeHxError } from "../../../lib/utils.ts";

/** An accounting document of the monthly closing. */
export interface Doklad {
  /** "fa0": an invoice. */
  type: string;
  date?: string | null;
  ref: {
    context: string | null;
    /** "YYYY/MM" */
    month: string | null;
    zp?: string;
    charakterDavky?: string;
    /** Company's part of the provider codes; set when insurer and batch character fit several invoices. */
    pzsIcoPart?: string;
    [key: string]: unknown;
  };
  header: {
    date?: string | Date;
    from: { [key: string]: unknown };
    to: { [key: string]: unknown };
    /**
     * Null in a new invoice; `initDoc` takes no number from a sequence.
     */
    cisloFa: string | null;
    message: string | null;
    pzsCodes?: string[];
    [key: string]: unknown;
  };
  rows: { [key: string]: unknown }[];
  [key: string]: unknown;
}

export interface DokladOperations {
  /** A new invoice; what `data` holds replaces the members of that name whole. */
  initDoc(data?: Partial<Doklad>): Doklad;
  /** Where the closing puts the document. */
  getPathInfo(doklad: Pick<Doklad, "ref" | "header">): { fn: string; folder: string };
  /** The next number of a sequence definition, such as "FA{YYYY}{N}" or, beginning with 100, "FA{YYYY}{N},100". */
  getNextSequence(
    pzsId: string,
    sequencePattern: string | null | undefined,
    refDate: Date | string,
    perIco?: boolean,
    fakeIt?: boolean | string,
  ): Promise<string>;
  resetCiselnyRad(pzsId: string, pattern: string): Promise<void>;
}

declare module "../../../lib/application.ts" {
  interface Models {
    doklad: Model<Doklad> & DokladOperations;
  }
}

export const doklad = defineModel<Doklad, DokladOperations>({
  name: "doklad",
  plural: "doklads",
  database: "amb-info",
  tag: "doklad",
  hooks: {
    beforeSave: ({ instance }) => {
      // Fills in only a missing type, so another kind of document keeps its own; a save without an
      // instance is left alone.
      if (instance) instance.type ??= "fa0";
    },
  },
  operations: ({ app }) => ({
    initDoc,
    getPathInfo,
    getNextSequence: (...args) => getNextSequence(app, ...args),
    resetCiselnyRad: async (pzsId, pattern) => {
      // Split as for the next number, so a pattern with a start resets the same definition; the
      // start itself plays no part here.
      await app.models.sequence.resetSequence(pzsId, null, splitPattern(pattern).definition, 0);
    },
  }),
});

function initDoc(data: Partial<Doklad> = {}): Doklad {
  return {
    loopbackModel: "doklad",
    type: "fa0",
    ref: { context: null, month: null },
    header: { date: new Date(), from: {}, to: {}, cisloFa: null, message: null },
    rows: [],
    ...data,
  };
}

function getPathInfo({ ref, header }: Pick<Doklad, "ref" | "header">): { fn: string; folder: string } {
  // This name holds neither insurer nor provider codes, so all such documents share one name and
  // folder.
  if (ref.context === "davka-soc-poist") return { fn: `fa-${ref.context}.json`, folder: "sp" };
  const codes = (header.pzsCodes ?? []).map((code) => code.slice(-3));
  // Insurer "25", character "N" and codes ending in 001 and 002 give "fa-25-N-001-002.json"; the
  // company's part "P22222" goes before the codes. The codes keep their given order, so another
  // order makes another name.
  const parts = ["fa", ref.zp, ref.charakterDavky, ...(ref.pzsIcoPart ? [ref.pzsIcoPart] : []), ...codes];
  return { fn: `${parts.join("-")}.json`, folder: String(ref.zp) };
}

function splitPattern(pattern: string | null | undefined): { definition: string; start: number | undefined } {
  if (!pattern) throw makeHxError("unknown sequence pattern");
  // The first comma separates the two: "FA{YYYY}{N},100" gives the definition "FA{YYYY}{N}" and
  // the start 100. What doesn't begin with a number after the comma counts as no start.
  const comma = pattern.indexOf(",");
  if (comma < 0) return { definition: pattern, start: undefined };
  const start = Number.parseInt(pattern.slice(comma + 1), 10);
  return { definition: pattern.slice(0, comma), start: Number.isNaN(start) ? undefined : start };
}

async function getNextSequence(
  app: ServerApp,
  pzsId: string,
  sequencePattern: string | null | undefined,
  refDate: Date | string,
  perIco = false,
  fakeIt: boolean | string = false,
): Promise<string> {
  // Throws on a missing pattern before the sequence model is called, so no number is asked for;
  // the caller sees a rejected promise.
  const { definition, start } = splitPattern(sequencePattern);
  const numbers = await app.models.sequence.getNextSequence(
    pzsId,
    definition,
    refDate,
    start,
    1,
    true,
    perIco,
    fakeIt,
  );
  // The sequence model answers with a list, of which the first number is the result.
  return numbers[0];
}
