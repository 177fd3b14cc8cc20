/** The language of visit templates. */
export {
  type HistoryEntry,
  patientContext,
  type TemplateContext,
  type TemplatePatient,
} from "./context.ts";
export { offeringCondition, unescapeHtml } from "./markers.ts";
export {
  type Template,
  TemplateParser,
  type TemplateServices,
  type Variables,
} from "./parser.ts";
