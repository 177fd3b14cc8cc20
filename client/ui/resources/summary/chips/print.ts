import { ChipLast } from "./last.ts";

/** A moment: of the last print of the record card. */
export class ChipPrint extends ChipLast {}
