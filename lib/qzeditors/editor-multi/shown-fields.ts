/** Longer than anybody takes between the clicks of a double click. */
const PATIENCE = 400;

/**
 * A record may hide its empty fields but for one section: that in which the doctor worked last. Lines move when it
 * changes. After a click they do so a moment later, or the second click of a double click would miss its word.
 */
export class ShownFields {
  #section: HTMLElement | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #pressedAt = Number.NEGATIVE_INFINITY;

  press(): void {
    this.#pressedAt = performance.now();
  }

  of(section: HTMLElement | undefined): void {
    clearTimeout(this.#timer);
    const wait = this.#pressedAt + PATIENCE - performance.now();
    if (wait > 0) this.#timer = setTimeout(() => this.#change(section), wait);
    else this.#change(section);
  }

  #change(section: HTMLElement | undefined): void {
    if (section !== this.#section) this.#section?.classList.remove("_shown");
    this.#section = section;
    section?.classList.add("_shown");
  }
}
