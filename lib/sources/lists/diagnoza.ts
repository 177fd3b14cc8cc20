import { CodeList } from "../code-list.ts";
import { nameAndCode } from "../rendering.ts";

/** Diagnoses; their codes keep the dot. */
export class Diagnoza extends CodeList {
  protected override readonly options = nameAndCode("Diagnóza");
}
