/*
 * Default-exports the plugin that pluginOf builds from blo and poskytovatel itself.
 */
import { blo } from "../_zp/blo/index.ts";
import { poskytovatel } from "../_zp/poskytovatel.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(blo, poskytovatel);
