/** A whole visit record on paper. Its style is `recordStyles`. */
import { hasStrangers } from "../../../shared/dekurz-to-text.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import type { PrintPatient } from "../../../shared/types/print.ts";
import type { DekurzHTML, DekurzJSON } from "../../../shared/types/record.ts";
import { patientNumber } from "./format.ts";
import { html, Markup } from "./html.ts";
import { findLabTables, setLabTable } from "./lab-table.ts";

export { default as recordStyles } from "./record-print.css?inline";

const fieldsOf = (section: string, ...names: string[]): string[] =>
  names.flatMap((name) =>
    ["label[data-for", "div[data-name"].map((element) => `${section} > ${element}="${name}"]`),
  );

/** What is for the screen, for the insurer or for the calendar. */
const NOT_FOR_PAPER = [
  "section > aside",
  ".hidden, .invisible, ._dh",
  'section[data-type="vv"]',
  ...fieldsOf("section", "payoff"),
  ...fieldsOf('section[data-type="obj"]', "duration", "display", "style"),
];

/** The editor marks with `_noval` what counts as not filled in. */
const isBlank = (element: Element): boolean =>
  element.classList.contains("_noval") || (!element.querySelector("img") && !element.textContent?.trim());

/** The rendered record without its empty fields, without these sections, and without what else has no place on paper. */
export function recordBody(content: DekurzHTML = "", hidden: readonly string[] = []): Markup {
  // Between fields the editor has signs without width, where the caret can stand and a line may end.
  const { body } = new DOMParser().parseFromString(content.replaceAll("\u200b", " "), "text/html");
  for (const element of body.querySelectorAll(NOT_FOR_PAPER.join())) element.remove();
  for (const section of body.querySelectorAll<HTMLElement>("section")) {
    if (hidden.includes(section.dataset["type"] ?? "")) section.remove();
  }
  for (const label of body.querySelectorAll("label")) {
    const value = label.nextElementSibling;
    if (value?.localName !== "div" || !isBlank(value)) continue;
    value.remove();
    label.remove();
  }
  // A text that was only entered has no label.
  for (const value of body.querySelectorAll("section > div._noval")) value.remove();
  // The line end with which an editable field closes would leave an empty line.
  for (const end of body.querySelectorAll("section > div > br:last-child"))
    if (!end.nextSibling) end.remove();
  // A text that is drawn over others, or beyond the paper's edge, can't be read.
  for (const element of body.querySelectorAll<HTMLElement>("[style]")) {
    const { style } = element;
    for (const name of [...style].filter((name) => style.getPropertyValue(name).startsWith("-")))
      if (name.startsWith("margin")) style.setProperty(name, "0");
    // Lists of a word processor hang into a margin of their own.
    const room = !style.width && Number.parseFloat(style.marginLeft) ? style.marginLeft : "0px";
    if (style.textIndent.startsWith("-")) style.textIndent = `max(${style.textIndent}, -1 * ${room})`;
    // Tables grow by themselves.
    if (!style.height || element.matches("img, table, table *")) continue;
    style.minHeight = style.height;
    style.height = "";
  }
  for (const table of findLabTables(body)) setLabTable(table);
  return html`<div class="dekurz">${new Markup(body.innerHTML)}</div>`;
}

/** From the second page on, the lower margin says whose record it is. A printer profile may leave no room above. */
export function nameOnFurtherPages(p: PrintPatient): Markup {
  const text = [p.firstName, p.lastName, patientNumber(p)].filter(Boolean).join(" ");
  const content = text.replace(/[^\p{L}\d ,./-]/gu, (sign) => `\\${sign.codePointAt(0)?.toString(16)} `);
  return new Markup(`<style>
    @page { @bottom-right { content: "${content}"; font-size: 0.8rem; vertical-align: top; } }
    @page :first { @bottom-right { content: ""; } }
  </style>`);
}

/** Lines end behind a comma: of "K57.3" each part is another diagnosis. */
export const codeList = (codes: readonly string[]): Markup =>
  html`${codes.map((code, place) => html`${place > 0 && ","}<wbr>${code}`)}`;

/** "pn, usg" as its settings hold it. The heading that names somebody else stays with his results. */
export function hiddenSections(list = "", data: DekurzJSON = {}): string[] {
  const codes = list
    .split(",")
    .map((code) => code.trim())
    .filter(Boolean);
  const isNeeded = !codes.includes("lv") && hasStrangers(data);
  return isNeeded ? codes.filter((code) => code !== "b-lv") : codes;
}

/** The usual one. */
export const consentText = html`<b>Informovaný súhlas pacienta podľa zákona 576/2004 §6</b> Svojím podpisom potvrdzujem, že ma
  zdravotnícky pracovník osobne, zrozumiteľne, ohľaduplne a bez nátlaku, s možnosťou a dostatočným časom slobodne sa
  rozhodnúť informoval o účele, povahe, následkoch a rizikách odmietnutia poskytnutia zdravotnej starostlivosti s
  prihliadnutím na moju rozumovú a vôľovú vyspelosť ako aj zdravotný stav.`;

/** The practice's own text, or the usual one, beside the place for the patient's signature. */
export const consent = (own: DekurzHTML = ""): Markup =>
  html`<div class="informovanySuhlas">
    <div class="FieldHtml">${htmlToText(own).trim() ? recordBody(own) : consentText}</div>
    <div class="podpis"><div>podpis pacienta</div></div>
  </div>`;
