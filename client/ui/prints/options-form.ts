import { sectionsToJSON } from "../../../lib/qzeditors/data/index.ts";
import type { Section } from "../../../lib/qzeditors/sections/index.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";

/** The form with a print's options. Its sections stay as they are, only their values are changed. */
export const optionsForm = (title: string, sections: Section[]): ConfiguratorForm => ({
  title,
  sections,
  disableInsertSection: true,
  disableRemoveSection: true,
  disableMoveSection: true,
  value: sectionsToJSON(sections),
});
