import { ChipHr } from "./hr.ts";

/** When the next preventive check is due. */
export class ChipPp extends ChipHr {}
