/*
 * Makes one plugin of `vszp` and the shared `poskytovatel`.
 */
import { poskytovatel } from "../_zp/poskytovatel.ts";
import { vszp } from "../_zp/vszp/index.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(vszp, poskytovatel);
