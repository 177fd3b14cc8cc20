import { htmlToText, textToValue } from "../../../shared/html-text.ts";
import { Field, type FieldInput, type FormattedValue } from "./field.ts";

export interface AddressParts {
  street?: string | null;
  city?: string | null;
  zip?: string | null;
  country?: string | null;
  countryCode?: string | null;
  state?: string | null;
}

/** An address typed on one line, "street, city, zip", and kept also as its parts. */
export class FieldAddress extends Field {
  /** Nothing to open, but the element shows that the field is a special one. */
  override _openCustomEditor(): void {}

  _parseAddressString(text: string): AddressParts {
    const [street = null, city = null, zip = null] = text.split(",").map((part) => part.trim() || null);
    return { street, city, zip, country: null, countryCode: null, state: null };
  }

  _dataToString({ street, city, zip }: AddressParts): string {
    return [street, city, zip].filter(Boolean).join(", ");
  }

  override _formatValue(value: FieldInput): FormattedValue {
    if (typeof value === "object" && value !== null) {
      const parts = (value.props ?? value) as AddressParts;
      // A text that was stored without its parts is still the address.
      const text = textToValue(this._dataToString(parts));
      return { value: text || (value.value ?? ""), props: { ...parts } };
    }
    const text = String(value ?? "");
    return { value: text, props: { ...this._parseAddressString(htmlToText(text)) } };
  }
}
