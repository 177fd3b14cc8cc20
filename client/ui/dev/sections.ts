/** Every kind of section, new in an editor and filled in as the history shows it. Not part of the built interface. */
import "../../../lib/qzeditors/styles/editor.css";
import "./sections.css";
import { JSONToDekurz } from "../../../lib/qzeditors/data/index.ts";
import { filledRecord } from "../../../lib/qzeditors/olva-setup/filled-record.cases.ts";
import {
  getOlvaSections,
  getOlvaSectionsForAccountingDocument,
  getOlvaSectionsForTemplates,
} from "../../../lib/qzeditors/olva-setup/index.ts";
import type { Section } from "../../../lib/qzeditors/sections/index.ts";

/**
 * Draws one section twice, side by side: on the left editable and freshly reset, on the right the
 * read-only view of an invented record. The record is filled and rendered with this section alone,
 * so the pair doesn't depend on the others.
 */
function show(section: Section): void {
  const heading = document.createElement("h2");
  heading.textContent = `${section.code} ${section.title().text}`;
  const created = document.createElement("div");
  created.className = "dekurz";
  created.contentEditable = "true";
  created.spellcheck = false;
  created.innerHTML = section.reset().toHtml(1);
  // The fields are evaluated on elements, so the HTML has to be parsed into the page's nodes
  // first.
  for (const element of created.querySelectorAll("section")) section.evaluateFields(element);
  const filled = document.createElement("div");
  filled.className = "dekurz";
  filled.innerHTML = JSONToDekurz(filledRecord([section]), [section], "view");
  const pair = document.createElement("div");
  pair.className = "pair";
  pair.append(created, filled);
  document.body.append(heading, pair);
}

const templatesOnly = getOlvaSectionsForTemplates([]);
/**
 * The first of the accounting sections is left out.
 */
const accountingOnly = getOlvaSectionsForAccountingDocument().slice(1);
for (const section of [...getOlvaSections(), ...accountingOnly, ...templatesOnly]) show(section);
