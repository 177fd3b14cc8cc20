import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import { patientText } from "../../shared/same-person.ts";
import type { PluginAnswer, PluginResult } from "../../shared/types/plugin.ts";
import { openJobQueue } from "./job-queue.ts";
import { type Preparation, paramsOf, prepare } from "./messages.ts";
import { Response } from "./response.ts";
import type {
  HxMessage,
  JobParams,
  LoadedPlugins,
  MsgToHx,
  PluginMessageData,
  Subscription,
  UiInfo,
} from "./types.ts";

/** A message for one plugin. */
interface PluginQueueJob {
  pluginKey: string;
  msg: string;
  data: PluginMessageData;
  params: JobParams;
}

export interface PluginHostOptions {
  app: ServerApp;
  loaded: LoadedPlugins;
  /** Where the jobs lie. */
  folder: string;
  readPatient: Preparation["readPatient"];
  isTrue: Preparation["isTrue"];
  /** How long a caller waits for one plugin. */
  patience?: number;
}

const log = createLogger("plugins");

/** Hands messages to the loaded plugins, each through a job that survives the end of the process. */
export function startPluginHost(options: PluginHostOptions): { msgToHx: MsgToHx; close(): void } {
  const { app, loaded, folder, readPatient, isTrue, patience = 35_000 } = options;
  /** Callers by job. A job of an earlier run has an id of its own and finds none. */
  const waiting = new Map<number, (answer: PluginAnswer) => void>();

  async function work(
    { pluginKey, msg, data, params }: PluginQueueJob,
    id: number,
    isLeftOver: boolean,
  ): Promise<void> {
    const answer = (one: PluginAnswer) => waiting.get(id)?.(one);
    const plugin = loaded.plugins[pluginKey];
    if (!plugin) {
      log.info(`removing job because plugin ${pluginKey} is not loaded`);
      answer({ error: "removed because plugin not loaded" });
      return;
    }
    try {
      const patientName = patientText(data["patient"] ?? {});
      const response = new Response(pluginKey, app, { ...params, patientName }, log, isLeftOver);
      const taken = plugin.fn(msg, data, response);
      answer(
        taken
          ? await endOf(response, taken)
          : { error: `removed because plugin not interested [${pluginKey}]` },
      );
    } catch (error) {
      // The job is done; its caller learns it by the end of his patience.
      log.error({ err: error }, `plugin ${pluginKey} failed with ${msg}`);
    }
  }

  const queue = openJobQueue(folder, work, (error) => log.error({ err: error }, "the queue of plugin jobs"));

  /** Ends with the plugin's answer, or with nothing when nobody waits for it. */
  async function handOver(
    subscription: Subscription,
    preparation: Preparation,
    isWaited: boolean,
  ): Promise<PluginAnswer | undefined> {
    const { key } = subscription;
    const plugin = loaded.plugins[key];
    if (!plugin) return undefined;
    const waits = isWaited && Boolean(plugin.config.waitForMe);
    let data: PluginMessageData | undefined;
    try {
      data = await prepare(subscription, plugin, preparation);
    } catch (error) {
      log.error({ err: error }, `message ${preparation.message.msg} can't be prepared for plugin ${key}`);
      // Without an answer a record would close as if nobody had to hear of it.
      return waits ? { error } : undefined;
    }
    if (!data) return undefined;
    const job = { pluginKey: key, msg: preparation.message.msg, data, params: preparation.params };
    const id = push(job);
    return waits ? answerOf(id, key) : undefined;
  }

  function push(job: PluginQueueJob): number | undefined {
    try {
      return queue.push(job);
    } catch (error) {
      log.error({ err: error }, "Error pushing work into the queue");
      return undefined;
    }
  }

  /** The first answer counts: the plugin's, or that the time is up. */
  function answerOf(id = -1, key: string): Promise<PluginAnswer> {
    return new Promise((resolve) => {
      const answer = (one: PluginAnswer) => {
        clearTimeout(timer);
        waiting.delete(id);
        resolve(one);
      };
      const timer = setTimeout(() => {
        log.error(`timeout in plugin ${key}`);
        answer({ error: `timeout in ${key}` });
      }, patience);
      if (id > 0) waiting.set(id, answer);
    });
  }

  async function handToAll(message: HxMessage, info: UiInfo, isWaited: boolean): Promise<PluginAnswer[]> {
    const { msg } = message;
    const subscriptions = Object.hasOwn(loaded.subscriptions, msg) ? loaded.subscriptions[msg] : undefined;
    if (!subscriptions) return [];
    let patient: Promise<unknown> | undefined;
    const preparation: Preparation = {
      app,
      message,
      params: paramsOf(message, info),
      readPatient: (id) => {
        patient ??= readPatient(id);
        return patient;
      },
      isTrue,
    };
    const answers = await Promise.all(
      subscriptions.map((subscription) => handOver(subscription, preparation, isWaited)),
    );
    return answers.filter((answer) => answer !== undefined);
  }

  const msgToHx: MsgToHx = async (message, info, callback = false) => {
    const answers = await handToAll(message, info, Boolean(callback)).catch((error): PluginAnswer[] => {
      log.error({ err: error }, `message ${message.msg} can't be handed over`);
      return [{ error }];
    });
    if (!callback) return;
    try {
      callback(answers.length ? answers : false);
    } catch (error) {
      log.error({ err: error }, `the answers to ${message.msg}`);
    }
  };

  return { msgToHx, close: () => queue.close() };
}

/** Waits for the response's end, or until the handler fails before it. */
function endOf(response: Response, taken: unknown): Promise<PluginResult> {
  return new Promise((resolve, reject) => {
    let hasEnded = false;
    void response.then((result) => {
      hasEnded = true;
      resolve(result);
    });
    Promise.resolve(taken).catch((error: unknown) => {
      if (hasEnded) log.error({ err: error }, `plugin ${response.name} failed after its end`);
      else reject(error);
    });
  });
}
