import { receptStatuses } from "../../../shared/cs.ts";
import { asNumber, asText, sameText } from "../../../shared/scalar.ts";
import type { StoredField } from "../../../shared/types/record.ts";
import { parseValue } from "../data/index.ts";
import { type DomElement, findFieldElement } from "../dom.ts";
import { csLiekoveFormyJednotkyDavkVazba, liekToERecept } from "../erecept-ciselniky.ts";
import { type FieldInput, FieldSearch } from "../fields/index.ts";
import { hasText, plainText } from "./rules.ts";

/** On an emptied field: what stood there before. */
const FORMER = "data-ignore-former";

const isSameItem = (a: StoredField, b: StoredField): boolean =>
  ["id", "idClassid"].every((name) => sameText(a.props?.[name], b.props?.[name]));

/** Whether a dosage of the former drug says something wrong of the new one. Amounts are never converted. */
function isForeignDosage(unit: string, former: StoredField | undefined, chosen: StoredField): boolean {
  const drug = liekToERecept(chosen);
  const before = former && liekToERecept(former);
  if (before && before.sposobPodania.code !== drug.sposobPodania.code) return true;
  // A free text has no unit, but may name one: "½ tbl".
  if (!unit) return before !== undefined && before.forma.code !== drug.forma.code;
  const units = csLiekoveFormyJednotkyDavkVazba.filter(
    ({ kodZakladnaLiekovaForma }) => kodZakladnaLiekovaForma === drug.forma.code,
  );
  return units.length > 0 && !units.some(({ kodJednotkaDavkovania }) => kodJednotkaDavkovania === unit);
}

/** The drug or aid of a prescription. Another one takes nothing along from the former: neither barcode nor dosage. */
export class FieldPrescribed extends FieldSearch {
  #stored(node: DomElement): StoredField | undefined {
    const stored = parseValue(node.outerHTML, false)[this.name];
    return stored?.value ? stored : undefined;
  }

  override setValue(value: FieldInput, defaultValue = false): this {
    const { node, editor } = this;
    const section = node && editor?.getParentSection(node);
    if (!section || defaultValue) return super.setValue(value, defaultValue);
    const remembered = node.getAttribute(FORMER);
    const former = this.#stored(node) ?? (remembered ? (JSON.parse(remembered) as StoredField) : undefined);
    super.setValue(value);
    const chosen = this.#stored(node);
    if (chosen) node.removeAttribute(FORMER);
    else if (former) node.setAttribute(FORMER, JSON.stringify(former));
    if (chosen && !(former && isSameItem(former, chosen))) this.#leaveBehind(section, former, chosen);
    this.node = node;
    return this;
  }

  #leaveBehind(section: DomElement, former: StoredField | undefined, chosen: StoredField): void {
    const data = parseValue(section.innerHTML);
    const renew = (name: string, value?: FieldInput) => {
      const field = this.parent?.fields.find((one) => one.name === name);
      const element = field && findFieldElement(section, name);
      if (!field || !element?.textContent) return;
      field.node = element;
      field.setValue(value ?? field.newValue());
    };
    // One that waits for its insurer is sent as it stands by then: with another status it would go out twice.
    const isWaiting = asNumber(plainText(data, "status")) === receptStatuses.zpError.val;
    if (!isWaiting || hasText("barcode")(data))
      for (const name of ["barcode", "note_zp", "status"]) renew(name);
    // The checks of the new one were never seen.
    if (former) for (const name of ["force", "forceReason"]) renew(name);
    const unit = asText((data["schedule"]?.props?.["unit"] as { id?: unknown } | undefined)?.id);
    if (isForeignDosage(unit, former, chosen)) renew("schedule", { value: "", props: {} });
  }
}
