/** The sections and fields of an edited record, read from its elements. Nothing here changes them. */

export function sectionsOf(root: Element): HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>("section")];
}

/** The section that a node stands in, or is. */
export function sectionAt(node: Node | null | undefined): HTMLElement | undefined {
  const element = node instanceof Element ? node : node?.parentElement;
  return element?.closest<HTMLElement>("section[data-type]") ?? undefined;
}

export function codeOf(section: Element): string {
  return section.getAttribute("data-type") ?? "";
}

export function idOf(section: Element): string {
  return section.getAttribute("data-x-id") ?? "";
}

export function findSectionById(root: Element, id: string): HTMLElement | undefined {
  return sectionsOf(root).find((section) => idOf(section) === id);
}

export function isField(node: Node | null | undefined): node is HTMLDivElement {
  return node instanceof HTMLDivElement && node.hasAttribute("data-name");
}

/** The field that a node stands in, or is. */
export function fieldAt(node: Node | null | undefined): HTMLElement | undefined {
  const element = node instanceof Element ? node : node?.parentElement;
  return element?.closest<HTMLElement>("div[data-name]") ?? undefined;
}

export function isDisplayed(element: Element): boolean {
  return element.getClientRects().length > 0;
}

/** Empty minor fields are passed over. */
function takesFocus(field: HTMLElement): boolean {
  return !(field.classList.contains("minor") && !field.hasChildNodes()) && isDisplayed(field);
}

export function fieldsOf(section: Element): HTMLElement[] {
  return [...section.querySelectorAll<HTMLElement>("div[data-name]")];
}

export function fieldByName(section: Element, name: string): HTMLElement | undefined {
  return fieldsOf(section).find((field) => field.getAttribute("data-name") === name);
}

export function firstFocusTarget(section: Element): HTMLElement | undefined {
  return fieldsOf(section).find(takesFocus);
}

export function lastFocusTarget(section: Element): HTMLElement | undefined {
  return fieldsOf(section).findLast(takesFocus);
}

/** The next or previous field in the same section that takes the caret. */
export function neighbourField(field: HTMLElement, step: 1 | -1): HTMLElement | undefined {
  const section = sectionAt(field);
  const fields = section ? fieldsOf(section) : [];
  for (let at = fields.indexOf(field) + step; fields[at]; at += step) {
    if (takesFocus(fields[at]!)) return fields[at];
  }
  return undefined;
}

/** The nearest section before or behind it that is not hidden. */
export function neighbourSection(section: Element, step: 1 | -1): HTMLElement | undefined {
  const next = (element: Element) => (step > 0 ? element.nextElementSibling : element.previousElementSibling);
  let other = next(section);
  while (other && (other.tagName !== "SECTION" || other.classList.contains("hidden"))) other = next(other);
  return (other as HTMLElement | null) ?? undefined;
}

export function isCollapsedGroup(section: Element): boolean {
  return section.classList.contains("group-parent") && section.classList.contains("collapsed");
}

/** The members of the group that the section heads, as the document marks them. */
export function membersOf(root: Element, group: Element): HTMLElement[] {
  const id = idOf(group);
  return sectionsOf(root).filter((section) => section.getAttribute("data-parent") === id);
}

const INLINE = new Set(["BR", "B", "I", "U", "SPAN"]);

/** Whether markup holds more than formatted text, as a selection does that reaches across fields. */
export function containsHtml(html: string): boolean {
  if (!html.includes("<")) return false;
  const content = new DOMParser().parseFromString(html, "text/html").body;
  return [...content.querySelectorAll("*")].some((element) => !INLINE.has(element.tagName));
}
