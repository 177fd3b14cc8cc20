export { EditorMultiCtl } from "./editor-multi.ts";
export type * from "./types.ts";
