/** All field classes, and the constants that they share with the editor. */
export * from "./constants.ts";
export * from "./field.ts";
export * from "./field-action.ts";
export * from "./field-address.ts";
export * from "./field-files.ts";
export * from "./field-html.ts";
export * from "./field-label.ts";
export * from "./field-list.ts";
export * from "./field-modal-dialog.ts";
export * from "./field-n.ts";
export * from "./field-password.ts";
export * from "./field-r.ts";
export * from "./field-switch.ts";
export * from "./month-list.ts";
