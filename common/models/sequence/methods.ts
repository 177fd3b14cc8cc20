/*
 * Turns REST requests into calls of the sequence model: it settles whose sequence is meant and by
 * which definition, and leaves the counting to the model. The provider comes from the identity
 * header, except where a request may name one itself. Preview and issue share their arguments and
 * differ in whether the counter moves, so a preview holds only until somebody else draws a number.
 */
import { arg, badRequest, type CallOptions, method, RestError } from "../../../lib/rest/index.ts";
import { parsePzsKodFromIdentity } from "../../../lib/utils.ts";
import { buildSequenceDef, parseSequenceParts } from "../../../shared/clever-sequence.ts";
import { companyOf } from "./settings.ts";

function callersProvider({ identity }: CallOptions): string {
  const pzsId = parsePzsKodFromIdentity(identity);
  if (!pzsId) throw badRequest("the header identity must say whose sequence is meant");
  return pzsId;
}

/** Name and pattern arrive apart or as one definition; a name that stands apart wins. */
function definitionOf(name: string | undefined, pattern: string | undefined): string {
  if (!name && !pattern) throw badRequest("sequenceName or sequencePattern is a required argument");
  if (!name) return pattern as string;
  // What follows the first comma is put back behind the rebuilt definition: the name "samoplatca"
  // with "S{RR}{NNN},5" keeps its ",5".
  const ending = pattern?.includes(",") ? pattern.slice(pattern.indexOf(",")) : "";
  return buildSequenceDef({ name, pattern: parseSequenceParts(pattern ?? "").pattern }) + ending;
}

/**
 * A start of 0 counts as none: the model then looks for one in the definition and in the
 * practice's settings.
 */
const asked = {
  sequenceName: arg.string().optional(),
  sequencePattern: arg.string().optional(),
  date: arg.date().optional(),
  start: arg.number().default(0),
  perIco: arg.boolean().default(false),
};

export const listSequences = method({
  route: "GET /",
  accepts: { pzsId: arg.string().optional() },
  handler: async ({ pzsId }, { app, options }) => {
    const provider = pzsId || callersProvider(options);
    // Records shared by a company are held under the first six characters of the code, so both
    // keys are needed.
    return app.models.sequence.find({ where: { pzsId: [provider, companyOf(provider)] } });
  },
});

export const nextSequence = method({
  route: "GET /sequence",
  accepts: asked,
  handler: async ({ sequenceName, sequencePattern, date, start, perIco }, { app, options }) => {
    const definition = definitionOf(sequenceName, sequencePattern);
    const provider = callersProvider(options);
    const numbers = await app.models.sequence.getNextSequence(
      provider,
      definition,
      date,
      start,
      1,
      false,
      perIco,
    );
    // Just one number was asked for, and the answer is its text, not a list as when numbers are
    // issued.
    return numbers[0];
  },
});

export const nextSequenceCommit = method({
  route: "POST /sequence",
  accepts: { ...asked, count: arg.number().default(1) },
  handler: ({ sequenceName, sequencePattern, date, start, count, perIco }, { app, options }) => {
    const definition = definitionOf(sequenceName, sequencePattern);
    const provider = callersProvider(options);
    return app.models.sequence.getNextSequence(provider, definition, date, start, count, true, perIco);
  },
});

export const changeVars = method({
  route: "PATCH /",
  accepts: {
    sequenceName: arg.string().optional(),
    pattern: arg.string().optional(),
    sequenceResult: arg.string(),
    date: arg.date().optional(),
    isSure: arg.boolean().default(false),
  },
  handler: ({ sequenceName, pattern, sequenceResult, date, isSure }, { app, options }) => {
    const definition = definitionOf(sequenceName, pattern);
    const how = { date, isSure };
    return app.models.sequence.followNumber(callersProvider(options), definition, sequenceResult, how);
  },
});

export const resetSequence = method({
  route: "PATCH /setN",
  accepts: {
    pzsId: arg.string().optional(),
    sequenceName: arg.string().optional(),
    pattern: arg.string().optional(),
    // Taken as 0 when it is missing, every number would be issued once more.
    start: arg.number(),
  },
  handler: ({ pzsId, sequenceName, pattern, start }, { app, options, req }) => {
    // Providers of one company may set each other's counters. Without pzsId this check is passed
    // over, and the model takes the company from the request's own identity.
    if (pzsId && companyOf(pzsId) !== companyOf(callersProvider(options)))
      throw new RestError(403, `The sequences of ${pzsId} are another company's`, "AccessDenied");
    return app.models.sequence.resetSequence(pzsId, sequenceName, pattern, start, req);
  },
});
