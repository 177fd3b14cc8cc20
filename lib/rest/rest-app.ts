import type { RequestListener } from "node:http";
import multipart from "@fastify/multipart";
import Fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from "fastify";
import type { Connector } from "../db/types.ts";
import { createLogger } from "../logger.ts";
import { maskUrl } from "../mask-url.ts";
import { type Accounts, type Caller, checkIdentity, type Guard, guardOf } from "./access.ts";
import { type Arg, type Args, readArgs } from "./args.ts";
import { errorAnswer, RestError } from "./errors.ts";
import { FileAnswer, sendFile } from "./file-answer.ts";
import { genericMethods, relationMethods } from "./generic.ts";
import { jsonBytes } from "./json.ts";
import { addModel } from "./model.ts";
import { Once } from "./once.ts";
import { parseQuery } from "./query.ts";
import type { AnyModelDefinition, CallOptions, Model, RemoteMethod, Request, ServerApp } from "./types.ts";
import { defaultUploadLimit, receiveForm } from "./uploads.ts";

export interface RestAppOptions {
  connector: Connector;
  models: AnyModelDefinition[];
  /** Gives who resolves access tokens: a model, so it is asked once the models stand. Without it every caller is a stranger. */
  accounts?(): Accounts;
}

export interface RestApp {
  /** Further routes (static content) can be added until the first request. */
  fastify: FastifyInstance;
  /** Answers the requests of any HTTP server. */
  handler: RequestListener;
  /** From now on access rules and identities are checked. */
  enableAccessControl(): void;
}

// An imported patient brings everything that a practice knows about him.
const BODY_LIMIT = 256 * 1024 * 1024;
const STRANGERS_BODY_LIMIT = 1024 * 1024;

const headerOf = (request: FastifyRequest, name: string): string | undefined => {
  const value = request.headers[name];
  return (Array.isArray(value) ? value[0] : value) || undefined;
};

/** The token of a call: header `authorization` (with or without "Bearer"), or the query `access_token`. */
function tokenOf(request: FastifyRequest, query: { [key: string]: unknown }): string | undefined {
  const header = headerOf(request, "authorization")?.replace(/^Bearer\s+/i, "");
  const inQuery = query["access_token"];
  return header || (typeof inQuery === "string" && inQuery ? inQuery : undefined);
}

/** What the checks before the body leave for the method. */
interface Prepared {
  query: { [key: string]: unknown };
  options: CallOptions;
}

const takesFiles = (method: RemoteMethod): boolean =>
  Object.values<Arg<unknown>>(method.accepts ?? {}).some(({ source }) => source === "files");

/** Makes the models, puts them into `app.models` and serves them below "/api". */
export function createRestApp(app: ServerApp, { connector, models, ...options }: RestAppOptions): RestApp {
  const log = createLogger("rest");
  let isGuarded = false;

  const fastify = Fastify({
    exposeHeadRoutes: false,
    routerOptions: {
      ignoreTrailingSlash: true,
      // File names and ids of summaries are longer than the 100 characters that are usual.
      maxParamLength: 8192,
      querystringParser: parseQuery,
    },
  });
  // The program's own child processes send the arguments of a GET in its body.
  fastify.addHttpMethod("GET", { hasBody: true, overrideExisting: true });
  // Callers send the JSON content type with an empty body too.
  const parseJson = fastify.getDefaultJsonParser("remove", "ignore");
  fastify.removeContentTypeParser("application/json");
  fastify.addContentTypeParser("application/json", { parseAs: "string" }, (request, body, done) => {
    if (body === "") done(null, undefined);
    else void parseJson(request, body as string, done);
  });
  fastify.register(multipart);

  fastify.setErrorHandler((error, request, reply) => {
    const answer = errorAnswer(error);
    if (answer.statusCode >= 500) log.error({ err: error }, "%s %s", request.method, maskUrl(request.url));
    reply.code(answer.statusCode).send({ error: answer });
  });
  fastify.setNotFoundHandler((request, reply) => {
    const path = request.url.split("?")[0];
    const error = new RestError(
      404,
      `There is no method to handle ${request.method} ${path}`,
      "NotFoundError",
    );
    reply.code(404).send({ error: errorAnswer(error) });
  });

  const prepared = new WeakMap<FastifyRequest, Prepared>();
  const once = new Once();

  async function prepare(request: FastifyRequest, guard: Guard, method: RemoteMethod): Promise<void> {
    const query = request.query as Prepared["query"];
    const token = accounts && tokenOf(request, query);
    const caller: Caller | undefined = token ? await accounts.findCaller(token) : undefined;
    const identity = method.ignoresIdentity ? undefined : headerOf(request, "identity");
    if (isGuarded && accounts) {
      await guard(caller, (request.params as { id?: string }).id, accounts);
      if (identity) await checkIdentity(caller, identity, accounts);
    }
    const sparkId = headerOf(request, "spark");
    const ifMatch = headerOf(request, "if-match");
    prepared.set(request, {
      query,
      options: {
        ...(identity && { identity }),
        ...(sparkId && { sparkId }),
        ...(ifMatch && { ifMatch }),
        ...(caller && { accessToken: { id: caller.token, userId: caller.userId } }),
      },
    });
  }

  async function call(
    model: AnyModelDefinition,
    name: string,
    method: RemoteMethod,
    request: FastifyRequest,
    reply: FastifyReply,
  ): Promise<void> {
    const { query, options } = prepared.get(request) as Prepared;
    const params = request.params as { [key: string]: string };
    const isForm = request.isMultipart();
    if (isForm && !takesFiles(method))
      throw new RestError(415, `${name} takes no files`, "UnsupportedMediaType");
    const form = isForm ? await receiveForm(request, method.uploadLimit ?? defaultUploadLimit) : undefined;
    const body = form ? form.fields : request.body;
    const req: Request = Object.assign(request.raw, { query, params, body });
    if (options.accessToken) req.accessToken = options.accessToken;
    const res = reply.raw;

    const work = async (): Promise<unknown> => {
      try {
        const args = readArgs((method.accepts ?? {}) as Args, {
          params,
          query,
          body,
          files: form?.files ?? [],
        });
        const ctx = { app, method: name, req, res, args, options, state: {}, result: undefined as unknown };
        await model.remoteHooks?.before?.[name]?.(ctx);
        ctx.result = await method.handler(ctx.args, { app, options, req, res });
        await model.remoteHooks?.after?.[name]?.(ctx);
        return ctx.result;
      } finally {
        await form?.remove();
      }
    };
    const requestId = request.method === "POST" && headerOf(request, "request-id");
    const key = requestId && [requestId, options.accessToken?.id, request.url].join(" ");
    // The form came whole a second time, and nobody will use it.
    if (key && once.has(key)) await form?.remove();
    const working = key ? once.run(key, work) : work();
    const result = await within(method.timeout, working, () => log.warn("%s.%s timed out", model.name, name));
    await answer(model, reply, result);
  }

  async function answer(model: AnyModelDefinition, reply: FastifyReply, result: unknown): Promise<void> {
    if (reply.raw.headersSent) {
      // The method wrote the answer itself.
      reply.hijack();
    } else if (result instanceof FileAnswer) {
      reply.hijack();
      try {
        await sendFile(reply.raw, result);
      } catch (error) {
        if (reply.raw.headersSent || reply.raw.destroyed) {
          reply.raw.destroy();
          log.warn({ err: error }, "%s: a file was not sent whole", model.name);
          return;
        }
        const { statusCode, ...rest } = errorAnswer(error);
        reply.raw.writeHead(statusCode, { "content-type": "application/json; charset=utf-8" });
        reply.raw.end(JSON.stringify({ error: { statusCode, ...rest } }));
      }
    } else if (result === undefined) {
      await reply.code(204).send();
    } else {
      const { hidden } = model;
      // Lists of records are long: they are written once, without a second walk through them.
      const json = hidden?.length
        ? jsonBytes(result, (key, value) => ((hidden as string[]).includes(key) ? undefined : value))
        : jsonBytes(result);
      await reply.type("application/json; charset=utf-8").send(json);
    }
  }

  function addRoutes(definition: AnyModelDefinition, model: Model<unknown>): void {
    const { plural } = definition;
    if (!plural) return;
    const own: { [name: string]: RemoteMethod } = definition.methods ?? {};
    const generic: { [name: string]: RemoteMethod } = {};
    if (definition.database) {
      Object.assign(generic, genericMethods(model as Model<{ [key: string]: unknown }>));
      for (const relation of Object.keys(definition.relations ?? {})) {
        Object.assign(generic, relationMethods(model as Model<{ [key: string]: unknown }>, relation));
      }
      for (const name of Object.keys(generic)) {
        if (definition.generic && !definition.generic.includes(name)) delete generic[name];
      }
    }
    const taken = new Set<string>();
    for (const [name, method] of [...Object.entries(own), ...Object.entries(generic)]) {
      const guard = guardOf(definition, name, method);
      for (const route of [method.route].flat()) {
        const [verb = "", path = ""] = route.split(" ");
        // A declared method replaces the generic one of the same verb and path, whatever its parameters are called.
        const key = `${verb} ${path.replace(/:\w+/g, ":")}`;
        if (taken.has(key)) {
          if (name in own) throw new Error(`${definition.name}: two methods share the route ${route}`);
          continue;
        }
        taken.add(key);
        fastify.route({
          method: verb as "GET",
          bodyLimit: method.access === "$everyone" ? STRANGERS_BODY_LIMIT : BODY_LIMIT,
          url: `/api/${plural}${path}`,
          onRequest: (request) => prepare(request, guard, method),
          handler: (request, reply) => call(definition, name, method, request, reply),
        });
      }
    }
  }

  const made = models.map((definition) => [definition, addModel(app, connector, definition)] as const);
  const accounts = options.accounts?.();
  for (const [definition, model] of made) addRoutes(definition, model);

  return {
    fastify,
    handler: (req, res) => {
      fastify.ready().then(
        () => fastify.routing(req, res),
        (error) => {
          log.error({ err: error }, "the REST layer can't start");
          res.writeHead(500).end();
        },
      );
    },
    enableAccessControl: () => {
      if (!accounts) throw new Error("access control needs accounts");
      isGuarded = true;
    },
  };
}

/** The caller of a slow method gets 408 in time; the work goes on, and what it gives later is dropped. */
async function within<T>(ms: number | undefined, work: Promise<T>, late: () => void): Promise<T> {
  if (ms === undefined) return work;
  let timer: NodeJS.Timeout | undefined;
  const timeout = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => {
      late();
      reject(new RestError(408, "Request Timeout", "RequestTimeout"));
    }, ms);
  });
  try {
    return await Promise.race([work, timeout]);
  } finally {
    clearTimeout(timer);
  }
}
