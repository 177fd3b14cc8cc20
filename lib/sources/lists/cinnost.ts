import { CodeList } from "../code-list.ts";
import { nameAndCode } from "../rendering.ts";

/** Kinds of specialised departments, the national list. */
export class Cinnost extends CodeList {
  protected override readonly options = nameAndCode("Činnosť");
}
