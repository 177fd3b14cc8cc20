import { CodeList } from "../code-list.ts";
import { nameAndCode } from "../rendering.ts";

/** Professional focuses, the national list. */
export class Zameranie extends CodeList {
  protected override readonly options = nameAndCode("Odborné zameranie");
}
