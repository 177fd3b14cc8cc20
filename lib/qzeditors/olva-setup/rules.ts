/** Conditions, dates and readings that the definitions of several sections share. */
import { htmlToText } from "../../../shared/html-text.ts";
import { asNumber, sameText } from "../../../shared/scalar.ts";
import type { SectionData } from "../data/index.ts";
import type { ListItem } from "../fields/index.ts";

type FieldRule = (data: SectionData) => boolean;

export function plainText(data: SectionData, fieldName: string): string {
  return htmlToText(data[fieldName]?.value).trim();
}

/** The machine value of a list, date or real-number field. */
export function propValue(data: SectionData, fieldName: string): unknown {
  return data[fieldName]?.props?.["value"];
}

export function isChosen(data: SectionData, fieldName: string, id: string | number): boolean {
  return sameText(propValue(data, fieldName), id);
}

/** Holds while a list or switch has one of these items. */
export function chosen(fieldName: string, ...ids: (string | number)[]): FieldRule {
  return (data) => ids.some((id) => isChosen(data, fieldName, id));
}

export function hasText(fieldName: string): FieldRule {
  return (data) => plainText(data, fieldName) !== "";
}

export function shownNumber(data: SectionData, fieldName: string): number {
  return asNumber(plainText(data, fieldName));
}

/**
 * The midnight of the day on which a section is made, moved on: windows stay open overnight. A day that a month lacks
 * runs over into the next one.
 */
export const today =
  (later: { years?: number; days?: number } = {}) =>
  (): Date => {
    const now = new Date();
    return new Date(
      now.getFullYear() + (later.years ?? 0),
      now.getMonth(),
      now.getDate() + (later.days ?? 0),
    );
  };

/** Items that are stored as they are shown. */
export function sameIdAndLabel(...labels: string[]): ListItem[] {
  return labels.map((label) => ({ id: label, label }));
}
