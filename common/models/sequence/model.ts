import type { IncomingMessage } from "node:http";
import type { Callback } from "../../../lib/db/client.ts";
import { defineModel, type Instance, type Model } from "../../../lib/rest/index.ts";
import * as methods from "./methods.ts";
import { numbering } from "./numbering.ts";

/** One numbering sequence: the book from which documents get their numbers. */
export interface Sequence {
  /** Who counts: a provider, or the first six characters of its code for the whole company. */
  pzsId: string;
  name?: string;
  /** Its definition: the quoted name and the pattern. */
  pattern: string;
  /** The last number issued. */
  n: number;
  /** Current values of the pattern's editable parts. */
  vars?: { [part: string]: string };
}

export type SequenceNumbers = string[] & {
  _sequenceInstance: Instance<Sequence>;
  /** The written parts of the last number; the counter under "@N". */
  _partResults: { [part: string]: string };
};

export interface TypedNumber {
  /** The number in the form of the pattern. */
  result: string;
  /** What the next document will get. */
  next: string;
  /** What it would get if the sequence went on from the typed number, which it doesn't: it stands before the last one. */
  behindTyped?: string;
}

type When = Date | string | null | undefined;

export interface SequenceOperations {
  /** The record that counts for a definition, made when it is missing so that the first number is `start`. */
  enforceSequenceInstanceByDef(
    pzsId: string,
    definition: string,
    start?: number,
    perIco?: boolean,
    byDefOnly?: boolean,
  ): Promise<Instance<Sequence>>;
  /**
   * The next numbers; a negative count moves the counter back by as much and gives one. Nothing is reserved without
   * `commit`, nor with `fake`, which fills the counter's place with that text ("X" for true).
   */
  getNextSequence(
    pzsId: string,
    definition: string,
    date?: When,
    start?: number,
    count?: number,
    commit?: boolean,
    perIco?: boolean,
    fake?: boolean | string,
  ): Promise<SequenceNumbers>;
  /**
   * Sets the last number issued. With a name the sequence must exist; by definition a missing one is left alone.
   * Without a provider the company of the request's identity counts.
   */
  resetSequence(
    pzsId: string | null | undefined,
    name: string | null | undefined,
    definition?: string | null,
    start?: number,
    req?: Pick<IncomingMessage, "headers">,
    cb?: Callback<Instance<Sequence> | undefined>,
  ): Promise<Instance<Sequence> | undefined>;
  /**
   * Goes on from a number that a user typed, but not back: others have those behind an old one on paper. Only who is sure
   * begins a block with lower numbers.
   */
  followNumber(
    pzsId: string,
    definition: string,
    number: string,
    options?: { date?: Date | string | undefined; isSure?: boolean },
  ): Promise<TypedNumber>;
}

declare module "../../../lib/application.ts" {
  interface Models {
    sequence: Model<Sequence> & SequenceOperations;
  }
}

export const sequence = defineModel<Sequence, SequenceOperations>({
  name: "sequence",
  plural: "sequences",
  database: "amb-info",
  tag: "sequence",
  required: ["pzsId", "pattern"],
  // Counters change only in their turn.
  generic: [],
  methods,
  operations: numbering,
});
