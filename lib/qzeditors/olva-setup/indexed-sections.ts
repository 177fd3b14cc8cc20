/*
 * Builds the lookup by code on the first request and keeps it, so a section added to the list
 * afterwards is not found.
 */
import type { Section } from "../sections/index.ts";

/** Finds the sections of a list by their codes. */
export class IndexedSections {
  readonly #sections: Section[];
  #index: { [code: string]: Section } | undefined;

  constructor(sections: Section[]) {
    this.#sections = sections;
  }

  byCode(): { [code: string]: Section };
  byCode(code: string): Section | undefined;
  byCode(code?: string): { [code: string]: Section } | Section | undefined {
    // Of two sections with one code, the later wins.
    this.#index ??= Object.fromEntries(this.#sections.map((section) => [section.code, section]));
    if (code === undefined) return this.#index;
    // Own keys only: "constructor" would otherwise yield an inherited function.
    return Object.hasOwn(this.#index, code) ? this.#index[code] : undefined;
  }
}
