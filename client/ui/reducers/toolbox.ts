/*
 * Holds whether the toolbox is shown and with which files and context. Showing builds the state
 * anew, while setting files changes the present one. The request to clean an editor's files shares
 * the actions here but has no case in this reducer.
 */
import { Map as ImmutableMap, type MapOf } from "immutable";
import type { Gallery } from "../../../lib/qzeditors/fields/index.ts";
import { createAction } from "./create-action.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";

export interface ToolboxConfig {
  files: Gallery | false;
  context?: string;
}
type ToolboxShape = { show: boolean; config: ToolboxConfig };
export type ToolboxState = MapOf<ToolboxShape>;

export const toolboxShow = createAction<Partial<ToolboxConfig> | false>("TOOLBOX_SHOW");
export const toolboxSetFiles = createAction<Gallery | false>("TOOLBOX_SET_FILES");
/** With the editor's HTML: the attachments removed from its galleries are deleted on the server. */
export const toolboxCleanEditorFiles = createAction<string>("TOOLBOX_CLEAN_EDITOR_FILES");

const initial: ToolboxState = ImmutableMap<ToolboxShape>({ show: false, config: { files: false } });

export const toolbox = createReducer<ToolboxState>(initial, (on) => {
  // Nothing of the former config survives: without `files` they are false again, and an old
  // `context` is gone. Even an empty object shows the toolbox; false hides it.
  on(toolboxShow, (_, config) =>
    config ? ImmutableMap<ToolboxShape>({ show: true, config: { files: false, ...config } }) : initial,
  );
  on(toolboxSetFiles, (state, files) => state.update("config", (config) => ({ ...config, files })));
});

export const selToolboxShow = (state: RootState) => state.get("toolbox").get("show");
export const selToolboxConfig = (state: RootState) => state.get("toolbox").get("config");
export const selToolboxFiles = (state: RootState) => selToolboxConfig(state).files;
