import { resolve } from "node:path";
import type { ServerApp } from "./application.ts";
import { expandHome } from "./config-path.ts";

/** The folder that a setting names, "~" being the user's own, else one of the data folder. */
export const targetFolder = (
  { olvaPath }: Pick<ServerApp, "olvaPath">,
  path: string | undefined,
  usual: string,
): string => (path ? resolve(olvaPath(), expandHome(path)) : olvaPath(usual));
