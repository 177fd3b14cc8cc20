/** Expands the templates of visits: what was written once becomes the record of this patient. */
import { textWithTags } from "../../../shared/clean-html.ts";
import type { LabConfig } from "../../../shared/dekurz-to-text.ts";
import { expressions } from "../../../shared/expression.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { extended } from "../../../shared/lazily.ts";
import { asText } from "../../../shared/scalar.ts";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { dekurzToJSON } from "../data/index.ts";
import { deepMerge } from "../deep-merge.ts";
import { elementsIn, parseHtml } from "../dom.ts";
import type { UiMessage } from "../editor-interface.ts";
import { SectionText } from "../sections/index.ts";
import { chooseTexts, keepSections } from "./conditions.ts";
import type { HistoryEntry, TemplateContext } from "./context.ts";
import { selectHistory } from "./history.ts";
import { markerAlone, markersIn, unescapeHtml } from "./markers.ts";
import { readPath } from "./read-path.ts";
import { addTemplateTransforms } from "./transforms.ts";
import { fillIn, sectionsToHtml } from "./values.ts";
import { readVariable } from "./variables.ts";
import { splitVars } from "./vars.ts";

export type Variables = { readonly [name: string]: unknown };

export interface Template {
  title?: string;
  /** The shared collection that it comes from. */
  source?: string;
  /** Values of its variables, before those that it declares. */
  vars?: Variables;
  data?: DekurzJSON;
  /** Section markup, the older form. */
  content?: string;
}

/** What the language asks of the window in which it runs. */
export interface TemplateServices {
  templatesApi: {
    /** The practice's own ones first; of one collection when `source` names it. */
    getByTitle(title: string, source: string | false): Promise<{ doc: Template }[]>;
  };
  /** Of the patient who is open; nothing when nobody is. */
  getCurrentPatientContext(): TemplateContext | undefined;
  templateToHtml(template: Template, opts: unknown): Promise<string>;
  /** Looks up code-list values again that may have changed since. */
  patchHistorySections(sections: SectionEntry[]): Promise<SectionEntry[]>;
  selConfigLabDef(): LabConfig | false;
  qzDispatchUiMessage(message: UiMessage): void;
}

const sectionsOf = (html: string): string[] =>
  elementsIn(parseHtml(html), "section").map((section) => section.outerHTML);

const codeOf = (section: string): string | undefined =>
  /^<section\b[^>]*?\sdata-type="([^"]*)"/.exec(section)?.[1];

const hasText = (html: string): boolean => unescapeHtml(html).trim() !== "";

function textSection(html: string): string {
  const section = new SectionText();
  section.byName("t").setValue(html);
  return section.toHtml();
}

/** The variables for an inserted template; a value that begins with "var." is one of the template around it. */
function readInsertVariables(text: string, context: TemplateContext): Variables {
  const variables: { [name: string]: unknown } = {};
  for (const [name, value = `var.${name}`] of splitVars(text)) {
    const given = value.startsWith("var.") ? readPath(context, value) : value;
    if (given !== undefined) variables[name] = given;
  }
  return variables;
}

/** One template at work. Those inserted into it have their own variables and know what was inserted so far. */
class Expansion {
  readonly #services: TemplateServices;
  readonly #patient: Partial<TemplateContext>;
  readonly #opts: unknown;
  readonly #inserted: Template[];
  readonly #variables: { [name: string]: unknown } = Object.create(null);
  readonly #context: TemplateContext;

  constructor(
    services: TemplateServices,
    patient: Partial<TemplateContext>,
    opts: unknown,
    inserted: Template[],
  ) {
    this.#services = services;
    this.#patient = patient;
    this.#opts = opts;
    this.#inserted = inserted;
    this.#context = extended(patient, { var: this.#variables }) as TemplateContext;
  }

  readonly #evaluate = (expression: string): Promise<unknown> =>
    expressions.evaluateOrFalse(expression, this.#context);

  readonly #holds = async (expression: string): Promise<boolean> => Boolean(await this.#evaluate(expression));

  readonly #render = async (entries: readonly HistoryEntry[]): Promise<string[]> => {
    const selected = selectHistory(entries, this.#context.sessions);
    return selected.length ? sectionsToHtml(await this.#services.patchHistorySections(selected)) : [];
  };

  async run(html: string, template: Template): Promise<string[]> {
    const declared = this.#takeVariables(sectionsOf(html), template.vars ?? {});
    const complete = await this.#insertTemplates(declared);
    const withHistory = await this.#historyOrDefault(complete);
    const kept = await keepSections(withHistory, this.#holds);
    const result: string[] = [];
    for (const section of kept) result.push(...(await this.parseSection(section)));
    return result;
  }

  /** In the order of the sections, so that each expression sees the variables before it. */
  #takeVariables(sections: readonly string[], given: Variables): string[] {
    return sections.filter((section) => {
      if (codeOf(section) !== "premenna") return true;
      const variable = readVariable(section, this.#context, given);
      if (variable) this.#variables[variable[0]] = variable[1];
      return false;
    });
  }

  /** Of the branches of a condition only one stays: what was inserted into another may come again. */
  async #insertTemplates(sections: readonly string[]): Promise<string[]> {
    const result: string[] = [];
    const inserted = this.#inserted;
    const ofOtherBranches: Template[] = [];
    let start = inserted.length;
    let hasCondition = false;
    for (const section of sections) {
      if (codeOf(section) === "vlozit") {
        result.push(...(await this.#insert(section)));
        continue;
      }
      result.push(section);
      const marker = markerAlone(section);
      if (marker?.sign === ":") {
        if (hasCondition) ofOtherBranches.push(...inserted.splice(start));
        // What stands before a branch that has no condition before it stays beside it.
        else start = inserted.length;
      }
      if (marker?.sign === "?") start = inserted.push(...ofOtherBranches.splice(0));
      if (marker?.sign === "?" || marker?.sign === ":") hasCondition = marker.expression !== "";
    }
    inserted.push(...ofOtherBranches);
    return result;
  }

  async #insert(section: string): Promise<string[]> {
    const fields = dekurzToJSON(section)["vlozit"]?.[0]?.value;
    const read = (name: string) => unescapeHtml(fields?.[name]?.value).trim();
    const title = read("title");
    const { templatesApi, templateToHtml, qzDispatchUiMessage } = this.#services;
    const found = title ? (await templatesApi.getByTitle(title, read("source") || false))[0]?.doc : undefined;
    if (!found) return [];
    if (this.#inserted.some((one) => one.title === found.title && one.source === found.source)) {
      qzDispatchUiMessage({
        id: "template_include_stack_exists",
        severity: 5,
        text: `Nemôžete vložiť vzor '${escapeHtml(found.title)}' viac ako raz`,
      });
      return [];
    }
    this.#inserted.push(found);
    const vars = deepMerge(found.vars ?? {}, readInsertVariables(read("vars"), this.#context));
    const template = { ...found, vars };
    const inner = new Expansion(this.#services, this.#patient, this.#opts, this.#inserted);
    return inner.run(await templateToHtml(template, this.#opts), template);
  }

  /** Where a section begins with `{{<? e }}`, past sections stand for those that follow it, or these when there are none. */
  async #historyOrDefault(sections: readonly string[]): Promise<string[]> {
    const result: string[] = [];
    let isShown = true;
    for (const section of sections) {
      const marker = markersIn(section)[0];
      if (marker?.sign !== "<?") {
        if (isShown) result.push(section);
        continue;
      }
      const value = marker.expression && (await this.#evaluate(marker.expression));
      const isFound = Array.isArray(value) ? value.length > 0 : Boolean(value);
      // What a marker before this one found stands for this, too.
      if (isFound && isShown) {
        result.push(
          ...(Array.isArray(value) ? await this.#render(value) : [textSection(textWithTags(asText(value)))]),
        );
      }
      isShown = !isFound;
    }
    return result;
  }

  async parseSection(section: string): Promise<string[]> {
    if (!hasText(section)) return [section];
    const chosen = await chooseTexts(section, this.#holds);
    return (await fillIn(chosen, this.#evaluate, this.#render)).filter(hasText);
  }
}

/** Expressions see the patient who is open when the expansion begins, whatever the doctor does meanwhile. */
export class TemplateParser {
  readonly #services: TemplateServices;

  constructor(services: TemplateServices) {
    this.#services = services;
    addTemplateTransforms(expressions, services.selConfigLabDef);
  }

  /** `opts` goes to `templateToHtml` for the templates that are inserted: the editor that asks. */
  async parse(html: string, template: Template, opts?: unknown): Promise<string> {
    const patient = this.#services.getCurrentPatientContext() ?? {};
    // The page shows that it is busy before it is.
    await new Promise((resolve) => setTimeout(resolve));
    const sections = await new Expansion(this.#services, patient, opts, [template]).run(html, template);
    return sections.join("");
  }

  /** Whether a template with this condition is offered; each condition is asked of the same patient. */
  async isOffered(condition: string | undefined, patient: TemplateContext): Promise<boolean> {
    return !condition || Boolean(await expressions.evaluateOrFalse(condition, patient));
  }
}
