/** All field classes, and the constants that they share with the editor. */
export * from "./constants.ts";
export * from "./field.ts";
