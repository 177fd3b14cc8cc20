/*
 * Makes one plugin of `union` and the shared `recovery`.
 */
import { recovery } from "../_zp/recovery.ts";
import { union } from "../_zp/union/index.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(union, recovery);
