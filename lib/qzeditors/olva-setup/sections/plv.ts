/*
 * Builds a planned-procedure section holding nothing but one search over the vykon class.
 */
import { FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const plv = () =>
  new Section("plv", "Plánovaný výkon", "", [new FieldSearch("id", "", "", ["vykon"], "@vykon ")]);
