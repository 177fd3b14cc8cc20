import type { EzdravieClient } from "../../lib/ezdravie/client.ts";
import type { Logger } from "../../lib/logger.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import type { PluginAnswer } from "../../shared/types/plugin.ts";
import type { Memoize } from "./memoize.ts";
import type { Response } from "./response.ts";

/** What the registry says about a plugin; settings that the host does not know are the plugin's own. */
export interface PluginSettings {
  /** Anything false keeps the plugin out. */
  load?: boolean;
  memoize?: boolean | { expireAfter?: number };
  /** Dot paths into the settings of identities, for `userConfigs()`. */
  users?: string[];
  subscribeTo?: { [msg: string]: SubscriptionSettings | null };
  /** The members of a message that the plugin gets. */
  data?: string[];
  /** Conditions over the message, of which all must hold. */
  where?: string[];
  /** Settings that the identity must have; the plugin gets them whole, passwords included. */
  identityConfig?: string[];
  /** Who closes or cancels a record waits for this plugin's answer. */
  waitForMe?: boolean;
  [setting: string]: unknown;
}

export interface SubscriptionSettings {
  where?: string[];
  data?: string[];
}

export interface PluginRegistryConfig {
  plugins: { [key: string]: PluginSettings };
  /** Settings that several plugins share. */
  configs: { plugins: string[]; config: PluginSettings }[];
  disablePlugins?: boolean;
}

/** What every plugin gets besides its own settings. */
export interface PluginServices {
  hxIsProduction: boolean;
  olvaPath(name?: string, ...more: string[]): string;
  /** The client of the national e-health system; nothing when it is switched off. */
  eZdravie: EzdravieClient | null | undefined;
  /** The login for the server's own REST API; null when there is none. */
  hxLogin(): { login: string; password: string; url: string } | null;
  /** By identity, what stands at the plugin's `users` paths. */
  userConfigs(): { [identity: string]: unknown };
}
export type PluginConfig<Settings = unknown> = PluginServices & PluginSettings & Settings;

/** The part of a message that the plugin's `data` list names, as plain JSON, and the sender's identity. */
export interface PluginMessageData {
  identity?: SafeIdentity;
  /** Who pays for the patient's care. */
  healthInsurance?: string;
  uiInfo?: UiInfo;
  uiId?: string;
  forSession?: string;
  forPatient?: string;
  // biome-ignore lint/suspicious/noExplicitAny: each message has its own members
  [member: string]: any;
}

/**
 * Takes a message. With a true answer the plugin ends the response itself, with a false one it is done. An
 * asynchronous handler always counts as true.
 */
export type PluginHandler = (msg: string, data: PluginMessageData, response: Response) => unknown;

/** The default export of a plugin's folder, called once. A false result keeps the plugin out. */
export type PluginFactory<Settings = unknown> = (
  config: PluginConfig<Settings>,
  /** For messages that no job caused: it reaches all windows or none. */
  response: Response,
  logger: Logger,
  memoize?: Memoize,
) => PluginHandler | false | null | undefined | Promise<PluginHandler | false | null | undefined>;

export interface LoadedPlugin {
  config: PluginSettings;
  fn: PluginHandler;
}

export interface Subscription {
  key: string;
  config: SubscriptionSettings;
}

export interface LoadedPlugins {
  plugins: { [key: string]: LoadedPlugin };
  subscriptions: { [msg: string]: Subscription[] };
}

/** The window that caused a message: its connection, and the user that it announced. */
export interface UiInfo {
  uiId?: string;
  ci?: string;
  [member: string]: unknown;
}

export interface HxMessage {
  msg: string;
  /** The identity in which the sender works. */
  identity?: string;
  payload?: unknown;
}

/** What of a job its answers need. */
export interface JobParams {
  uiInfo?: UiInfo;
  uiId?: string;
  forSession?: string;
  forPatient?: string;
  /** By then, the window may show him no longer. */
  patientName?: string;
}

/**
 * Hands a message to the plugins that subscribed to it. A callback is called once, with the answers of the plugins
 * marked `waitForMe`, or with false when none of them takes the message.
 */
export type MsgToHx = (
  message: HxMessage,
  info: UiInfo,
  callback?: ((answers: PluginAnswer[] | false) => void) | false,
) => Promise<void>;

declare module "../../lib/application.ts" {
  interface Settings {
    msgToHx: MsgToHx;
    /** The loaded plugins; before they are loaded, the configuration's changes to their registry. */
    hxplugins: LoadedPlugins;
  }
}
