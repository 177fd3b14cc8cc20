/*
 * Shows a day, while the stored instant may still carry an hour.
 */
import { FieldDateTime } from "./field-date-time.ts";

/** A day. */
export class FieldDate extends FieldDateTime {
  static override _our = "FieldDate";
  override _noun = "Dátum";
  override format = "DD.MM.YYYY";
}
