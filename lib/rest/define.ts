import type { Args } from "./args.ts";
import type { ModelDefinition, RemoteMethod } from "./types.ts";

/** Declares a stored model; `Operations` are its own functions inside the process. */
// biome-ignore lint/complexity/noBannedTypes: a model without operations of its own
export function defineModel<T, Operations = {}>(
  definition: ModelDefinition<T, Operations>,
): ModelDefinition<T, Operations> {
  return definition;
}

/** Declares a remote method; the types of the handler's arguments follow from `accepts`. */
// biome-ignore lint/complexity/noBannedTypes: a method without arguments
export function method<A extends Args = {}>(declaration: RemoteMethod<A>): RemoteMethod<A> {
  return declaration;
}
