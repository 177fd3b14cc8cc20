/*
 * Default-exports the plugin that pluginOf builds from blo and predpis itself.
 */
import { blo } from "../_zp/blo/index.ts";
import { predpis } from "../_zp/predpis/index.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(blo, predpis);
