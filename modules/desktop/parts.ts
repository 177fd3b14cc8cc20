/** What the host loads while its browser starts. */
export { messages } from "../shell/messages.ts";
export { connectChannels } from "./channels.ts";
export { startMenu } from "./menu.ts";
export { startModules } from "./modules.ts";
export { closeUnseen } from "./reports.ts";
export { openMain } from "./servers.ts";
