/*
 * Makes one plugin of `vszp` and the shared `recovery`.
 */
import { recovery } from "../_zp/recovery.ts";
import { vszp } from "../_zp/vszp/index.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(vszp, recovery);
