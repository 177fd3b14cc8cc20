/*
 * Turns short section drafts into the JSON of a form, grouped by section code, with each draft's
 * place in the list as its `order`.
 */
import { sectionsToJSON } from "../lib/qzeditors/data/index.ts";
import type { Field } from "../lib/qzeditors/fields/index.ts";
import { Section } from "../lib/qzeditors/sections/index.ts";
import type { DekurzJSON } from "../shared/types/record.ts";

export interface SettingsDraft {
  code: string;
  fields?: Field[];
  parent?: number;
}

/** A settings form as the window sends it; "g-" sections begin a group. */
export function settingsForm(sections: SettingsDraft[]): DekurzJSON {
  const content: DekurzJSON = {};
  for (const [order, { code, fields = [], parent }] of sections.entries()) {
    const json = sectionsToJSON([new Section(code, code, "", fields)], [[code, order + 1]]);
    const entry = { ...json[code]![0]!, order };
    if (parent) entry.props.parent = parent;
    // A repeated code gathers its entries in one array: drafts a, b, a give `a` the orders 0 and
    // 2, `b` the order 1.
    content[code] = [...(content[code] ?? []), entry];
  }
  return content;
}
