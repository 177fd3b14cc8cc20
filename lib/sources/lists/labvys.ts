import { CodeList } from "../code-list.ts";
import { nameAndCode } from "../rendering.ts";

/** Laboratory tests, under the codes of imported results. */
export class Labvys extends CodeList {
  protected override readonly options = nameAndCode("Laboratórne vyšetrenie", {
    displaySubtitle: "jednotka",
  });
}
