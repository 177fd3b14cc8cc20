import { appendFileSync } from "node:fs";
import type { PluginFactory } from "../../../server/hxplugins/types.ts";

/**
 * A plugin for tests: writes down every message that it gets and answers with its text and, to a caller who waits, with
 * `result`. With `stall` it takes a message and never ends.
 */
const ozvena: PluginFactory<{ stall?: boolean; result?: unknown }> = ({ stall, result, olvaPath }) => {
  return (msg, data, response) => {
    appendFileSync(olvaPath("ozvena.log"), `${JSON.stringify([msg, data])}\n`);
    if (stall) return true;
    response.start("Ozvena", "ozvena_1");
    response.send(`${data["text"]} ${data["text"]}`, "answer").end(result, false);
    return true;
  };
};

export default ozvena;
