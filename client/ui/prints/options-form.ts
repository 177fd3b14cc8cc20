import { sectionsToJSON } from "../../../lib/qzeditors/data/index.ts";
import type { Section } from "../../../lib/qzeditors/sections/index.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";

/** These fields open with their defaults, whatever was saved: the same again would change what is stored once more. */
export const askAnew = (form: ConfiguratorForm, ...names: string[]): ConfiguratorForm => ({
  ...form,
  modifyValue(value) {
    for (const { code } of form.sections ?? []) {
      const [defaults, fields] = [form.value, value].map((all) => all?.[code]?.[0]?.value);
      for (const name of names) if (fields && defaults?.[name]) fields[name] = defaults[name];
    }
    return value;
  },
});

/** The form with a print's options. Its sections stay as they are, only their values are changed. */
export const optionsForm = (title: string, sections: Section[]): ConfiguratorForm => ({
  title,
  sections,
  disableInsertSection: true,
  disableRemoveSection: true,
  disableMoveSection: true,
  value: sectionsToJSON(sections),
});
