/*
 * Default-exports the plugin that pluginOf builds from blo and lieky()'s result.
 */
import { blo } from "../_zp/blo/index.ts";
import { lieky } from "../_zp/lieky/index.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(blo, lieky());
