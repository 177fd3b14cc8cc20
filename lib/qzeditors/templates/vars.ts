/** Between tags, and between the variables of a template as they are typed: "dose=2|drug=var.drug". */
export const VAR_TAG_SEPARATOR = "|";

/** The typed variables; without "=" there is no value. */
export const splitVars = (text: string): [name: string, value?: string][] =>
  text
    .split(VAR_TAG_SEPARATOR)
    .map((item) => item.split("=").map((part) => part.trim()) as [string, string?])
    .filter(([name]) => name);
