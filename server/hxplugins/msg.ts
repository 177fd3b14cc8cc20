import { deliverTo } from "../../lib/utils.ts";
import type { UiMessageDownload, UiMessagePayload } from "../../shared/types/ui-message.ts";

/** Fills a message for the user; every method changes the payload in place and returns the builder. */
export class Msg {
  readonly #payload: UiMessagePayload;

  constructor(payload: UiMessagePayload) {
    this.#payload = payload;
  }

  #set(changes: UiMessagePayload): this {
    Object.assign(this.#payload, changes);
    return this;
  }

  /** The whole id, without the plugin's name before it. */
  key(id: string): this {
    return this.#set({ id });
  }

  text(text: string | true): this {
    return this.#set({ text });
  }

  /** Removes the message of this id from the user's list. */
  remove(id?: string | false): this {
    return this.#set({ ...(id && { id }), text: true });
  }

  advice(): this {
    return this.#set({ severity: 1 });
  }

  warn(): this {
    return this.#set({ severity: 5 });
  }

  important(): this {
    return this.#set({ severity: 10 });
  }

  /**
   * For what keeps its visit open: whoever has gone on to the next patient still has to see it, and whose it is. The
   * window that asked may have a new connection by then.
   */
  untilClosed(patientName: string): this {
    const limitTo = deliverTo.toIdentity;
    return this.#set({ stays: true, untilClosed: true, patientName, limitTo });
  }

  html(html: string): this {
    return this.#set({ html });
  }

  view(view: string): this {
    return this.#set({ view });
  }

  browser(browser: string): this {
    return this.#set({ browser });
  }

  download(download: UiMessageDownload): this {
    return this.#set({ download });
  }

  pdf(download: UiMessageDownload): this {
    download.pdf = true;
    return this.download(download);
  }

  data(data: unknown): this {
    return this.#set({ data });
  }

  search(search: string): this {
    return this.#set({ search });
  }

  grid(grid: NonNullable<UiMessagePayload["grid"]>): this {
    return this.#set({ grid });
  }

  /** Opening the message leads to this field of the open record. */
  forField(field: string, section: { id: string }, session: string | false = false): this {
    return this.#set({ ...(session && { session }), section: section.id, field });
  }

  /** One more choice; picking it sends the code and the payload back to the plugins. */
  action(code: string, title: string, payload?: { [key: string]: unknown }): this {
    this.#payload.actions ??= [];
    this.#payload.actions.push({ code, title, ...(payload && { payload }) });
    return this;
  }

  dialog(properties: Exclude<UiMessagePayload["dialog"], undefined> | false = {}): this {
    return properties === false ? this : this.#set({ dialog: properties });
  }

  autoOpen(autoOpen = true): this {
    return this.#set({ autoOpen });
  }

  autoRemove(milliseconds: number | false | null = 10_000): this {
    if (milliseconds) return this.#set({ autoremove: milliseconds });
    delete this.#payload.autoremove;
    return this;
  }

  toAll(): this {
    return this.#set({ limitTo: deliverTo.toAll });
  }

  /** A user may sit at several windows, so all of them get it. */
  toUser(_user?: unknown): this {
    return this.toAll();
  }

  clearPatient(): this {
    delete this.#payload.patient;
    return this;
  }

  debug(_value?: unknown): this {
    return this;
  }
}
