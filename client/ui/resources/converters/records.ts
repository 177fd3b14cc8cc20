/*
 * Gives the icon or title for the state or type of a record, read from the shared configurations.
 * A missing or unknown key falls back to "default", and no record at all gives an empty text.
 */
import { sessionStateConfig } from "../../configs/session-state-config.ts";
import { sessionTypeConfig } from "../../configs/session-type-config.ts";

type Property = "icon" | "title";

export const sessionStates = (
  record: { state?: number | undefined } | null | undefined,
  property: Property,
): string =>
  record ? (sessionStateConfig[record.state ?? "default"] ?? sessionStateConfig["default"])![property] : "";

export const sessionTypes = (
  record: { type?: string | undefined } | null | undefined,
  property: Property,
): string =>
  record ? (sessionTypeConfig[record.type ?? "default"] ?? sessionTypeConfig["default"])![property] : "";

const noType = { icon: "not_interested", title: "žiaden" };

/**
 * Unlike a record, a template may have no type, which has its own title; an unknown type gives
 * undefined and not the default.
 */
export const templateTypes = (
  template: { type?: string | null | undefined } | null | undefined,
  property: Property,
): string | undefined => (template?.type ? sessionTypeConfig[template.type] : noType)?.[property];
