export * from "./continue-with-section.ts";
export * from "./groups.ts";
export * from "./new-document.ts";
export * from "./priorities.ts";
export * from "./section.ts";
