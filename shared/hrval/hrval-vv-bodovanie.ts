/*
 * Checks that each filled procedure has points and a price for the record's insurer, and that the
 * record earns any points at all. A procedure that lacks either is reported and left out of the
 * total.
 */
import { billto2ZP } from "../clever-utils.ts";
import { escapeHtml } from "../html-text.ts";
import { fieldNumber, insurerNumber } from "../rule-helper.ts";
import { codeOf, hasItem, sectionsOf } from "./sections.ts";
import { failWithAll, type Validator } from "./validator.ts";

/** Points and price of a procedure are stored with it for every insurer. */
export const validateVvBodovanie: Validator = async (_patient, hr, hrHelper) => {
  const zp = billto2ZP(hr.billTo);
  const insurer = escapeHtml(hr.billTo);
  const errors: string[] = [];
  let total = 0;
  // With an insurer that billto2ZP doesn't know the loop is empty, so the message about nothing
  // being paid is the only one.
  for (const vv of zp ? sectionsOf(hrHelper, "vv").filter(hasItem) : []) {
    const code = escapeHtml(codeOf(vv));
    const props = vv.data.value["id"]?.props;
    const points = insurerNumber(props, zp, "body");
    if (!points) {
      errors.push(`neznáme bodovanie výkonu ${code} pre ZP ${insurer}`);
      continue;
    }
    if (!insurerNumber(props, zp, "cena")) {
      errors.push(`neznáme ocenenie výkonu ${code} pre ZP ${insurer}`);
      continue;
    }
    const count = fieldNumber(vv.data, "count");
    if (count > 1) errors.push(`neočakávaný počet výkonov pre vykon '${code}', počet: ${count}`);
    // A count above 1 is reported yet still added: 210 points twice make 420.
    total += points * count;
  }
  if (!total) errors.push("žiadne výkony nebudú uhradené");
  failWithAll(errors);
};
