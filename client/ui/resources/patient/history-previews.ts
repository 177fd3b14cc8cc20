/**
 * The rendered records below the lines of the history. The worker renders them as they come near the view; only a
 * mask that hides records has to know them all.
 */
import { applySectionMask, type SectionMask } from "../../../../lib/qzeditors/data/masks.ts";
import { sectionAt } from "../../../../lib/qzeditors/editor-multi/record-dom.ts";
import { focusedPlace } from "../../libs/focus.ts";
import { addResponseListener, dispatchTask } from "../../libs/worker-helpers.ts";
import type { HistoryEntry } from "./history-entries.ts";
import { focusSection } from "./history-keys.ts";

interface Preview {
  /** The record's place in the list. */
  element: HTMLElement;
  entry: HistoryEntry;
  /** The content that was asked for last. */
  asked?: HistoryEntry;
  isThere: boolean;
}

export interface HistoryMask {
  mask: { readonly [code: string]: unknown };
  defaults: { readonly [name: string]: unknown };
  /** "notEmpty" and "withCommentOrPriority" hide whole records. */
  mode: string;
}

/** So far outside the view a record is rendered, so that scrolling never meets an empty one. */
const margin = "1200px 0px";

const hiding = ["notEmpty", "withCommentOrPriority"];

export class HistoryPreviews {
  private readonly previews = new Map<string, Preview>();
  private readonly observer: IntersectionObserver;
  private readonly stopListening: () => void;
  private mask: HistoryMask | undefined;
  /** Hears of records that the mask hides or shows again. */
  private readonly onHidden: (storeKey: string, isHidden: boolean) => void;

  constructor(scroller: HTMLElement, onHidden: HistoryPreviews["onHidden"]) {
    this.onHidden = onHidden;
    this.observer = new IntersectionObserver((changes) => this.onMoved(changes), {
      root: scroller,
      rootMargin: margin,
    });
    this.stopListening = addResponseListener("history", ({ refId, rep, res }) => {
      const preview = this.previews.get(refId ?? "");
      if (preview) this.show(preview, res, rep === true);
    });
  }

  destroy(): void {
    this.stopListening();
    this.observer.disconnect();
    this.previews.clear();
  }

  private onMoved(changes: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of changes) {
      const preview = this.previews.get((target as HTMLElement).dataset["key"] ?? "");
      if (isIntersecting && preview) this.render(preview);
    }
  }

  /** An unfolded record. */
  add(element: HTMLElement, entry: HistoryEntry): void {
    const preview: Preview = { element, entry, isThere: false };
    this.previews.set(entry._storeKey, preview);
    if (this.hidesRecords) this.render(preview);
    else this.observer.observe(element);
  }

  /** The record says something else now. */
  update(entry: HistoryEntry): void {
    const preview = this.previews.get(entry._storeKey);
    if (!preview) return;
    preview.entry = entry;
    if (preview.asked) this.render(preview);
  }

  remove(storeKey: string): void {
    const preview = this.previews.get(storeKey);
    if (!preview) return;
    this.observer.unobserve(preview.element);
    this.previews.delete(storeKey);
    this.onHidden(storeKey, false);
  }

  private render(preview: Preview): void {
    const { entry, element } = preview;
    this.observer.unobserve(element);
    if (preview.asked === entry) return;
    preview.asked = entry;
    const { _storeKey: refId, slice, rep } = entry;
    dispatchTask("json2html", { refId, type: slice.type, json: slice.data ?? {} });
    if (rep) dispatchTask("json2html", { refId, type: rep.type, json: rep.data ?? {}, rep: true });
  }

  private show(preview: Preview, html: string, isReporting: boolean): void {
    const place = preview.element.querySelector(isReporting ? ".preview-reporting" : ".preview-record");
    if (!place) return;
    const held = focusedPlace();
    const section = place.contains(held) ? sectionAt(held)?.dataset["xId"] : undefined;
    place.innerHTML = html;
    // Whoever was in a section of it goes on there.
    if (section) focusSection(place, section);
    place.classList.add("rendered");
    if (isReporting) return;
    preview.isThere = true;
    if (this.mask) this.applyTo(preview, this.mask);
  }

  private get hidesRecords(): boolean {
    return this.mask !== undefined && hiding.includes(this.mask.mode);
  }

  /** Nothing: no mask was ever used here. */
  applyMask(mask: HistoryMask | undefined): void {
    this.mask = mask;
    if (!mask) return;
    for (const preview of this.previews.values()) {
      if (preview.isThere) this.applyTo(preview, mask);
      else if (this.hidesRecords) this.render(preview);
    }
  }

  private applyTo({ element, entry }: Preview, { mask, defaults, mode }: HistoryMask): void {
    const record = element.querySelector<HTMLElement>(".preview-record");
    if (!record) return;
    applySectionMask(record as never, mask as SectionMask, defaults);
    const isHidden =
      (mode === "notEmpty" && record.classList.contains("empty")) ||
      (mode === "withCommentOrPriority" && !record.classList.contains("comment-or-priority"));
    this.onHidden(entry._storeKey, isHidden);
  }
}
