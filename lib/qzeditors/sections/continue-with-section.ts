import type { Section } from "./section.ts";

/** Says which section the editor adds when the doctor moves on from the last field of the record. */
export class ContinueWithSectionBuilder {
  _section: Section;
  _code: string | (() => string) | undefined;
  /** Sections of one chain, the first one included; 0 or less means no limit. */
  _maxRepeats = -1;
  /** An unchanged section: false continues, true removes it and stops, a code removes it and goes on with that kind. */
  _onEmpty: boolean | string = true;
  /** The next computation takes the section for changed. */
  _forceSectionHasChanges = false;

  constructor(section: Section) {
    this._section = section;
  }

  code(code: string | (() => string)): this {
    this._code = code;
    return this;
  }

  maxRepeats(count: number): this {
    this._maxRepeats = count;
    return this;
  }

  onEmpty(value: boolean | string): this {
    this._onEmpty = value;
    return this;
  }

  forceSectionHasChanges(value = true): this {
    this._forceSectionHasChanges = value;
    return this;
  }

  /** Asked when the doctor leaves the record's last field. It may remove the section that he left unchanged. */
  getCode(): string | false {
    const { editor } = this._section;
    const isChanged = this._forceSectionHasChanges;
    this._forceSectionHasChanges = false;
    if (this._onEmpty && !isChanged && !editor?.sectionHasChanges()) {
      editor?.removeSection();
      this._section.repeats = 0;
      return typeof this._onEmpty === "string" ? this._onEmpty : false;
    }
    if (this._maxRepeats > 0 && this._section.repeats >= this._maxRepeats - 1) {
      this._section.repeats = 0;
      return false;
    }
    this._section.repeats++;
    return (typeof this._code === "function" ? this._code() : this._code) ?? false;
  }
}
