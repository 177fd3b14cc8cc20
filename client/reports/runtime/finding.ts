/** Pieces of findings and protocols: the doctor's texts flow between the labels of the official paper. */
import { html, type Insertable, type Markup } from "./html.ts";
import type { SectionReader } from "./record.ts";

export { default as findingStyles } from "./finding.css?inline";

/** What the doctor wrote, with its paragraphs. */
export const written = (...texts: Insertable[]): Markup => html`<div class="written">${texts}</div>`;

/** As forms name what was measured; what nobody measured stays empty. */
export function measurements(zfp: SectionReader<"zfp">) {
  const measured = (field: "height" | "weight", unit: string): string => {
    const value = zfp.text(field);
    return value && value + unit;
  };
  const [upper, lower] = [zfp.text("sys"), zfp.text("diast")];
  return {
    height: measured("height", "cm"),
    weight: measured("weight", "kg"),
    pressure: upper && lower && `${upper} / ${lower}`,
    bmi: zfp.text("bmi"),
    pulse: zfp.text("pulse"),
  };
}
