import { ChipHypertenzia } from "./hypertenzia.ts";

/** Clotting tests in the surgery. */
export class ChipPoctInt extends ChipHypertenzia {}
