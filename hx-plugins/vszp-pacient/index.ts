/*
 * Makes one plugin of `vszp` and `pacient`, without health cards.
 */
import { pacient } from "../_zp/pacient/index.ts";
import { vszp } from "../_zp/vszp/index.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(vszp, pacient({ hasHealthCard: false }));
