import { defineModel } from "../../../lib/rest/index.ts";
import { infoForClient } from "./methods.ts";

/** What every window asks first: who is the server, and who am I. */
export const hello = defineModel({ name: "hello", plural: "hello", methods: { infoForClient } });
