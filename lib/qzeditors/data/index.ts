/** Record content, record HTML, and the ways between them. */
export * from "./content.ts";
export * from "./default-catalogue.ts";
export * from "./masks.ts";
export {
  dataNameToPropName,
  flattenObject,
  propNameToDataName,
  quoteattr,
  unflattenObject,
} from "./names.ts";
export * from "./read.ts";
export * from "./render.ts";
