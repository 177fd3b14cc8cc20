import { escapeHtml } from "../../../../shared/html-text.ts";
import { icons } from "../icons.ts";

const sizes: { readonly [name: string]: number } = { tiny: 16, small: 20, medium: 28 };

/** An icon for places that take markup; templates have `ui-icon`. Without a name, an empty place of its size. */
export function iconHtml(name?: string | null, cssClass = "tiny", title = ""): string {
  const size = sizes[cssClass.split(" ")[0] ?? ""] ?? 16;
  const path = name ? `<path fill="currentColor" d="${icons[name] ?? icons["comment"]}" />` : "";
  const tooltip = title && ` title="${escapeHtml(title)}"`;
  return `<i class="icon ${escapeHtml(cssClass)}${name ? "" : " dummy"}"${tooltip}><svg width="${size}" height="${size}" viewBox="0 0 24 24" aria-hidden="true">${path}</svg></i>`;
}
