/** Makes a page 120 KB larger: only pages that print barcodes import it. */
import { code128, drawingSVG, type RenderOptions } from "bwip-js/browser";
import { html, Markup } from "./html.ts";

/** The narrowest bar that an ordinary printer prints and a reader at the counter still reads. */
const BAR = 0.25;
/** By its last signs a pharmacist finds the prescription when the reader fails. */
const BOLD = 11;

/** The number of an electronic prescription, in bars and below them in digits. */
export function prescriptionBarcode(number: string): Markup {
  // The package's types know only what all codes have in common.
  const options = { text: number, scale: 1 } as unknown as RenderOptions;
  const svg = code128(options, drawingSVG());
  const bars = Number(/viewBox="0 0 (\d+)/.exec(svg)?.[1]);
  return html`<div class="barcode">
    <div class="bars" style="width: ${bars * BAR}mm">${new Markup(svg.replace("<svg", '<svg preserveAspectRatio="none"'))}</div>
    ${number.slice(0, -BOLD)}&nbsp;<b>${number.slice(-BOLD)}</b>
  </div>`;
}
