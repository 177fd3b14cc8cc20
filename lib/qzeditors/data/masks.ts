/*
 * Turns a mask, display settings kept by section code, into CSS classes on the sections of
 * rendered records. For a section, applySectionMask asks settingsFor for the effective settings:
 * defaults and the mask's entry are merged, settings with an unmet condition are reset, and "*"
 * inverts the outcome. Helpers then write the classes for empty fields, style and priority. A
 * hidden section is left as soon as its "_dh" is set, so its other classes keep their last state
 * until a later call shows it.
 */
import { deepMerge } from "../deep-merge.ts";
import { type DomElement, elementsIn } from "../dom.ts";
import { readValue } from "./names.ts";
import { lvTypeFromSection } from "./read.ts";

export interface MaskSettings {
  hide?: boolean;
  hideEmpty?: boolean;
  collapse?: boolean;
  /** The section gets the class "_s" and this. */
  style?: string | null;
  /** Positive stands out, negative steps back. */
  priority?: number;
  /** A setting holds only for the sections that meet its condition. */
  cond?: { [setting: string]: { [condition: string]: unknown } };
}

/** Settings by section code; those of "*" invert the settings of every section. */
export type SectionMask = { [code: string]: MaskSettings };

const CONDITIONS: { [code: string]: { [condition: string]: (section: DomElement) => unknown } } = {
  lv: { typ: lvTypeFromSection },
};

function meets(section: DomElement, code: string, condition: { [name: string]: unknown }): boolean {
  // A condition that has no reader for this code counts as met, so one on `typ` holds nothing back
  // outside "lv" sections.
  return Object.entries(condition).every(([name, expected]) => {
    const read = CONDITIONS[code]?.[name];
    return !read || read(section) === expected;
  });
}

function settingsFor(section: DomElement, mask: SectionMask, defaults: MaskSettings): Required<MaskSettings> {
  const code = String(readValue(section.getAttribute("data-type") ?? ""));
  // The own-member test keeps a code such as "constructor" from finding an inherited member.
  const own = code !== "*" && Object.hasOwn(mask, code) ? mask[code] : undefined;
  const settings: MaskSettings = deepMerge(deepMerge({}, defaults), own);
  for (const [name, condition] of Object.entries(settings.cond ?? {})) {
    if (name === "cond" || meets(section, code, condition)) continue;
    // An unmet condition resets the setting to its neutral value, not to the default, which is
    // already merged in.
    if (name === "style") settings.style = null;
    else if (name === "priority") settings.priority = 0;
    else settings[name as "hide"] = false;
  }
  // The comparisons below act as an exclusive or: with `hide` set for "*" and "r" alone, "r"
  // sections show and the others hide. For priority just the sign flips, 2 to -2.
  const all = mask["*"] ?? {};
  const priority = settings.priority ?? 0;
  return {
    hide: Boolean(settings.hide) !== Boolean(all.hide),
    hideEmpty: Boolean(settings.hideEmpty) !== Boolean(all.hideEmpty),
    collapse: Boolean(settings.collapse) !== Boolean(all.collapse),
    style: settings.style ?? null,
    priority: all.priority ? -priority : priority,
    cond: {},
  };
}

function hideEmptyFields(section: DomElement, hideEmpty: boolean): void {
  const labels = elementsIn(section, "label");
  for (const div of elementsIn(section, "div")) {
    // Toggling with false also takes back the class that an earlier mask has set.
    const hide = hideEmpty && !div.textContent?.trim();
    div.classList.toggle("_dh", hide);
    const name = div.getAttribute("data-name");
    if (!name) continue;
    for (const label of labels) {
      if (label.getAttribute("data-for") === name) label.classList.toggle("_dh", hide);
    }
  }
}

function replaceClass(section: DomElement, prefix: string, name: string): void {
  // Every class with the prefix goes, so no unrelated class of a section may begin with "_s" or
  // "_p".
  const names = section.className.split(/\s+/).filter((one) => one && !one.startsWith(prefix));
  section.className = [...names, name].filter(Boolean).join(" ");
}

function priorityClass(priority: number): string {
  if (!priority) return "";
  const strength = Math.abs(priority);
  // 1 gives "_ph", 3 gives "_ph3" and -2 gives "_pl2".
  return `_p${priority > 0 ? "h" : "l"}${strength > 1 ? strength : ""}`;
}

/** Shows the sections of rendered records as a mask says. Changes classes only, so it can be repeated. */
export function applySectionMask(
  element: DomElement,
  mask: SectionMask = {},
  defaults: MaskSettings = {},
): void {
  const sections = element.tagName === "SECTION" ? [element] : elementsIn(element, "section");
  let anyVisible = false;
  let anyMarked = false;
  for (const section of sections) {
    const { hide, hideEmpty, collapse, style, priority } = settingsFor(section, mask, defaults);
    section.classList.toggle("_dh", hide);
    if (hide) continue;
    anyVisible = true;
    anyMarked ||= Boolean(section.getAttribute("data-comment") || section.getAttribute("data-priority"));
    hideEmptyFields(section, hideEmpty);
    if (!section.classList.contains("group-parent")) {
      section.classList.toggle("collapsed", collapse && section.classList.contains("can-collapse"));
    }
    replaceClass(section, "_s", style ? `_s${style}` : "");
    replaceClass(section, "_p", priorityClass(priority));
  }
  // An element without any sections counts as empty too.
  element.classList.toggle("empty", !anyVisible);
  element.classList.toggle("comment-or-priority", anyMarked);
}
