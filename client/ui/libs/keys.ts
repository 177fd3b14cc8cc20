/** The user interface and the record editor match keys with the same notation. */
export * from "../../../shared/keys.ts";
