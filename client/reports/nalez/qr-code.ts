import { drawingSVG, qrcode, type RenderOptions } from "bwip-js/browser";
import { html, Markup } from "../runtime/html.ts";

/** A QR code that outlasts a crease; its text is not printed. */
export function qrCode(text: string, size: string): Markup {
  // The package's types know only what all codes have in common.
  const options = { text, eclevel: "M" } as unknown as RenderOptions;
  const svg = qrcode(options, drawingSVG());
  return html`<div class="qr-code" style="width: ${size}; height: ${size}">${new Markup(svg)}</div>`;
}
