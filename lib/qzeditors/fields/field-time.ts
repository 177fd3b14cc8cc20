import { FieldDateTime } from "./field-date-time.ts";

/** A time of day, with the day on which it was typed beside it. */
export class FieldTime extends FieldDateTime {
  static override _our = "FieldTime";
  override _noun = "Čas";
  override format = "HH:mm";
  override preferTime = true;

  /** A time is quicker typed than chosen. */
  override _openCustomEditor(): void {}
}
