import { appendFileSync } from "node:fs";
import type { PluginFactory } from "../../../server/hxplugins/types.ts";

/** Messages of any kind for tests: sends those that "HELLO" brings, and writes every other word down in "spravy.log". */
const spravy: PluginFactory =
  ({ olvaPath }) =>
  (msg, data, response) => {
    if (msg !== "HELLO") appendFileSync(olvaPath("spravy.log"), `${JSON.stringify([msg, data])}\n`);
    for (const message of data["messages"] ?? []) response.hxToUI("MESSAGE", { from: "spravy", ...message });
    response.end();
    return true;
  };

export default spravy;
