/*
 * Labels kinds of vaccinations by name and code; the rest is inherited.
 */
import { CodeList } from "../code-list.ts";
import { nameAndCode } from "../rendering.ts";

/** Kinds of vaccinations. */
export class Ockovanie extends CodeList {
  protected override readonly options = nameAndCode("Očkovanie");
}
