import { CodeList } from "../code-list.ts";
import { nameAndCode } from "../rendering.ts";

/** Specialisations of doctors, the national list. */
export class Odbornost extends CodeList {
  protected override readonly options = nameAndCode("Odbornosť");
}
