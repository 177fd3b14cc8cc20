/*
 * Default-exports the plugin that pluginOf builds from blo and pacient()'s result.
 */
import { blo } from "../_zp/blo/index.ts";
import { pacient } from "../_zp/pacient/index.ts";
import { pluginOf } from "../_zp/zp-ws.ts";

export default pluginOf(blo, pacient());
