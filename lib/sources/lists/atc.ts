/*
 * Labels drug groups by name and code; the rest is inherited.
 */
import { CodeList } from "../code-list.ts";
import { nameAndCode } from "../rendering.ts";

/** Groups of drugs. */
export class Atc extends CodeList {
  protected override readonly options = nameAndCode("ATC skupina");
}
