/**
 * The expression language of price lists, plugin conditions and visit templates: paths into a context, operators,
 * lists and transforms written as a pipe, `p|historia('vv')|ma("kod == '160'")`.
 *
 * The parser is jexl's. The evaluation is our own, because expressions come from downloaded files: it sees own
 * properties of plain data only, so there is no way from a value to JavaScript's objects and functions.
 */
import jexl from "jexl";
import type Ast from "jexl/Ast";
import { asText, sameText } from "./scalar.ts";

export type Context = object;
/**
 * Gets the value left of the pipe and the arguments; may answer with a promise. `this` is the context of the
 * expression that it stands in.
 */
// biome-ignore lint/suspicious/noExplicitAny: each transform states what it takes, as a promise to rule writers
export type Transform = (this: any, value: any, ...args: any[]) => unknown;
// biome-ignore lint/suspicious/noExplicitAny: as above
export type BinaryOperator = (left: any, right: any) => unknown;

/** A symbol, as no expression can name one. */
const OUTER = Symbol("outer context");

/**
 * Variables that stand before those of another context. For whoever needs thousands of contexts: a copy takes some
 * twenty times as long. The variables become the context.
 */
export function nested<Variables extends object>(outer: Context, variables: Variables): Variables {
  (variables as { [OUTER]?: Context })[OUTER] = outer;
  return variables;
}

/** The context behind all such variables. */
export function outermost(context: Context): Context {
  let home: { [OUTER]?: Context } = context;
  while (home[OUTER]) home = home[OUTER];
  return home;
}

function variable(context: Context, name: string): unknown {
  let home: { [OUTER]?: Context } | undefined = context;
  while (home && !Object.hasOwn(home, name)) home = home[OUTER];
  return ownProperty(home, name);
}

function ownProperty(subject: unknown, name: unknown): unknown {
  if (subject === null || subject === undefined) return undefined;
  const key = name as PropertyKey;
  return Object.hasOwn(subject, key) ? (subject as { [key: PropertyKey]: unknown })[key] : undefined;
}

/** Codes are numbers in some records and texts in others: a list finds them as `==` does. */
function isIn(value: unknown, list: unknown): boolean {
  if (typeof list === "string") return list.includes(String(value));
  return Array.isArray(list) && list.some((item) => sameText(item, value));
}

const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof (value as PromiseLike<unknown> | null | undefined)?.then === "function";

function then<T>(value: T | PromiseLike<T>, next: (value: T) => unknown): unknown {
  return isPromise(value) ? value.then(next as (value: unknown) => unknown) : next(value as T);
}

const all = (values: unknown[]): unknown[] | Promise<unknown[]> =>
  values.some(isPromise) ? Promise.all(values) : values;

interface Scope {
  context: Context;
  /** What a path with a leading dot starts from: the element that a filter looks at. */
  element: unknown;
}

/** The parser takes names of Western letters only, but "výška" and "dĺžka" are what doctors call their variables. */
const OTHER_LETTERS = /"(?:\\"|[^"])*"|'(?:\\'|[^'])*'|[\u0100-\u017f]/g;
const encodeNames = (expression: string): string =>
  expression.replace(OTHER_LETTERS, (found) =>
    found.length > 1 ? found : `$${found.charCodeAt(0).toString(16)}$`,
  );

function decodeNames(node: Ast): void {
  if (node.type === "Identifier") {
    node.value = node.value.replace(/\$(1[0-7][0-9a-f])\$/g, (_, code: string) =>
      String.fromCharCode(Number.parseInt(code, 16)),
    );
  }
  for (const inner of Object.values(node)) if (typeof inner === "object" && inner) decodeNames(inner as Ast);
}

export class ExpressionLanguage {
  readonly #parser = new jexl.Jexl();
  readonly #transforms = new Map<string, Transform>();
  readonly #compiled = new Map<string, Ast | null>();

  constructor() {
    const { elements } = this.#parser._grammar;
    // A variable may be called "constructor" without the parser taking it for an operator.
    Object.setPrototypeOf(elements, null);
    // The parser would read `a || b && c` from left to right.
    const and = elements["&&"];
    if (and?.type === "binaryOp") and.precedence = 11;
    this.addBinaryOp("in", 20, isIn);
  }

  /** A transform of the same name is replaced. */
  addTransforms(transforms: { [name: string]: Transform }): void {
    for (const [name, transform] of Object.entries(transforms)) this.#transforms.set(name, transform);
  }

  /** Comparisons have precedence 20, sums 30. */
  addBinaryOp(operator: string, precedence: number, evaluate: BinaryOperator): void {
    this.#parser.addBinaryOp(operator, precedence, evaluate);
    this.#compiled.clear();
  }

  /** Fails for a wrong expression or a failing transform. An empty expression has no value. */
  async evaluate(expression: string, context: Context = {}): Promise<unknown> {
    let ast = this.#compiled.get(expression);
    if (ast === undefined) {
      // Price lists leave a condition out or write it as a number.
      ast = this.#parser.compile(encodeNames(asText(expression)))._getAst() as Ast | null;
      if (ast) decodeNames(ast);
      this.#compiled.set(expression, ast);
    }
    return ast ? this.#value(ast, { context, element: context }) : undefined;
  }

  /** An expression that fails counts as false and is told in the error log. */
  async evaluateOrFalse(expression: string, context?: Context): Promise<unknown> {
    try {
      return await this.evaluate(expression, context);
    } catch (error) {
      console.error(`expression failed: ${expression}`, error);
      return false;
    }
  }

  #values(nodes: Ast[], scope: Scope): unknown[] | Promise<unknown[]> {
    return all(nodes.map((node) => this.#value(node, scope)));
  }

  /** Answers with a promise only where a transform does: rules are evaluated by the hundred thousand. */
  #value(node: Ast, scope: Scope): unknown {
    switch (node.type) {
      case "Literal":
        return node.value;
      case "ArrayLiteral":
        return this.#values(node.value, scope);
      case "ObjectLiteral":
        return then(this.#values(Object.values(node.value), scope), (items) =>
          Object.fromEntries(Object.keys(node.value).map((key, index) => [key, items[index]])),
        );
      case "Identifier":
        if (!node.from) {
          return node.relative ? ownProperty(scope.element, node.value) : variable(scope.context, node.value);
        }
        return then(this.#value(node.from, scope), (from) =>
          ownProperty(Array.isArray(from) ? from[0] : from, node.value),
        );
      case "UnaryExpression":
        return then(this.#value(node.right, scope), (right) => !right);
      case "BinaryExpression":
        return then(this.#value(node.left, scope), (left) => {
          if (node.operator === "&&") return left && this.#value(node.right, scope);
          if (node.operator === "||") return left || this.#value(node.right, scope);
          const operator = this.#parser._grammar.elements[node.operator];
          return then(
            this.#value(node.right, scope),
            (right) => operator?.type === "binaryOp" && operator.eval?.(left, right),
          );
        });
      case "ConditionalExpression":
        return then(this.#value(node.test, scope), (test) => {
          if (!test) return this.#value(node.alternate, scope);
          return node.consequent ? this.#value(node.consequent, scope) : test;
        });
      case "FilterExpression":
        return then(this.#value(node.subject, scope), (subject) => {
          if (node.relative) {
            const list = Array.isArray(subject) ? subject : subject === undefined ? [] : [subject];
            return then(
              all(list.map((item) => this.#value(node.expr, { ...scope, element: item }))),
              (passed) => list.filter((_item, index) => passed[index]),
            );
          }
          return then(this.#value(node.expr, scope), (key) => {
            if (typeof key === "boolean") return key ? subject : undefined;
            return ownProperty(subject, key);
          });
        });
      case "FunctionCall": {
        const transform = node.pool === "transforms" && this.#transforms.get(node.name);
        if (!transform) throw new Error(`unknown transform or function "${node.name}"`);
        return then(this.#values(node.args, scope), ([subject, ...args]) =>
          transform.call(scope.context, subject, ...args),
        );
      }
    }
  }
}

/** The one language of the process; everybody adds transforms and operators to it. */
export const expressions = new ExpressionLanguage();
