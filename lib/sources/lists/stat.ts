import { CodeList } from "../code-list.ts";

/** Countries; nothing more is known of them than a result shows. */
export class Stat extends CodeList {}
