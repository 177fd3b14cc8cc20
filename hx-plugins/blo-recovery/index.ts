/*
 * Default-exports the plugin that pluginOf builds from blo and recovery itself.
 */
import { blo } from "../_zp/blo/index.ts";
import { recovery } from "../_zp/recovery.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(blo, recovery);
