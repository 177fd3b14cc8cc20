/*
 * Makes one plugin of `vszp` and `lieky` without options.
 */
import { lieky } from "../_zp/lieky/index.ts";
import { vszp } from "../_zp/vszp/index.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(vszp, lieky());
