import { type Component, markRaw, shallowRef } from "vue";
import type { CurrentRoute } from "../reducers/app.ts";
import { fallbackRoute, type RouteConfig, routerConfig } from "./router-config.ts";

export interface RouteParams {
  [name: string]: string | undefined;
}

/** The page that is shown. */
export interface ActiveRoute extends CurrentRoute {
  params: RouteParams;
  component: Component;
}

export interface PendingRoute {
  config: RouteConfig;
  params: RouteParams;
  previous: ActiveRoute | undefined;
}

/** Runs before a page is shown. False refuses it; another route leads there instead. */
export type RouteStep = (
  pending: PendingRoute,
) => undefined | boolean | { route: string; params?: RouteParams } | Promise<boolean | undefined>;

export class NavigationRefused extends Error {}

function matchPattern(pattern: string, parts: readonly string[]): RouteParams | undefined {
  const steps = pattern === "" ? [] : pattern.split("/");
  if (parts.length > steps.length) return undefined;
  const params: RouteParams = {};
  for (const [index, step] of steps.entries()) {
    const part = parts[index];
    const name = /^:(\w+)\?$/.exec(step)?.[1];
    if (!name && step !== part) return undefined;
    if (name && part) params[name] = part;
  }
  return params;
}

const decode = (part: string): string => {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
};

export function resolveRoute(address: string): { config: RouteConfig; params: RouteParams } {
  const parts = address
    .replace(/^#?\/?/, "")
    .split("/")
    .filter(Boolean)
    .map(decode);
  for (const config of routerConfig) {
    for (const pattern of config.route) {
      const params = matchPattern(pattern, parts);
      if (params) return { config, params };
    }
  }
  return resolveRoute(fallbackRoute);
}

/** The address of a route, as links need it. */
export function routeHref(name: string, params: RouteParams = {}): string {
  const config = routerConfig.find((route) => route.name === name);
  if (!config) throw new Error(`router: unknown route "${name}"`);
  const steps = (config.route[0] || name).split("/").map((step) => {
    const param = /^:(\w+)\?$/.exec(step)?.[1];
    return param ? params[param] : step;
  });
  const last = steps.indexOf(undefined);
  return `#/${steps
    .slice(0, last < 0 ? steps.length : last)
    .map((step) => encodeURIComponent(step as string))
    .join("/")}`;
}

/** Milliseconds; when the browser takes longer to go back, there was nowhere to go. */
const longestReturn = 1000;

/** Shows the page of the address after "#". One navigation runs at a time; a newer one replaces it. */
class Router {
  readonly current = shallowRef<ActiveRoute>();
  private readonly steps: RouteStep[] = [];
  private readonly navigated = new Set<(route: ActiveRoute) => void>();
  private running = 0;
  private returning: Promise<void> | undefined;
  /** Another page was asked for while the browser was going back. */
  private isOvertaken = false;

  /** With `isFirst` it may refuse before the others have prepared the next page, as one who leaves a page must. */
  addStep(step: RouteStep, { isFirst = false } = {}): () => void {
    this.steps[isFirst ? "unshift" : "push"](step);
    return () => this.steps.splice(this.steps.indexOf(step), 1);
  }

  onNavigated(listener: (route: ActiveRoute) => void): () => void {
    this.navigated.add(listener);
    return () => this.navigated.delete(listener);
  }

  start(): void {
    window.addEventListener("hashchange", () => {
      if (this.isOvertaken || location.hash === this.href()) return;
      void this.show(location.hash).catch(() => this.restoreAddress());
    });
  }

  /** Resolves when the page is shown; a refused or failed navigation leaves the old one and rejects. */
  async navigate(name: string, params: RouteParams = {}): Promise<void> {
    const address = routeHref(name, params);
    if (!this.returning) return this.show(address);
    this.isOvertaken = true;
    await this.returning;
    try {
      await this.show(address);
    } catch (error) {
      await this.show(location.hash);
      throw error;
    }
  }

  /** Nobody waits for the page that is on its way. */
  stay(): never {
    this.running++;
    throw new NavigationRefused("the user has given it up");
  }

  /** The browser goes back in its own time; a page that is opened meanwhile is shown in place of the earlier one. */
  back(): void {
    // The earlier page is being prepared already: once more would lead to the one before it.
    if (location.hash !== this.href()) return;
    this.returning ??= new Promise<void>((resolve) => {
      const end = (): void => {
        this.returning = undefined;
        this.isOvertaken = false;
        resolve();
      };
      const timer = setTimeout(end, longestReturn);
      const listener = (): void => {
        clearTimeout(timer);
        end();
      };
      window.addEventListener("hashchange", listener, { once: true });
      history.back();
    });
  }

  private href(): string | undefined {
    const route = this.current.value;
    return route && routeHref(route.name, route.params);
  }

  private restoreAddress(): void {
    const href = this.href();
    if (href) history.replaceState(null, "", href);
  }

  private async show(address: string): Promise<void> {
    const turn = ++this.running;
    const { config, params } = resolveRoute(address);
    // First, so that nothing has changed on the old page when the new one can't be loaded.
    const { default: component } = await config.page();
    if (turn !== this.running) return;
    for (const step of [...this.steps]) {
      const answer = await step({ config, params, previous: this.current.value });
      if (turn !== this.running) return;
      if (typeof answer === "object") {
        // An address that leads elsewhere would stop whoever goes further back each time.
        if (location.hash === address) history.replaceState(null, "", routeHref(answer.route, answer.params));
        return this.navigate(answer.route, answer.params);
      }
      if (answer === false) throw new NavigationRefused(`navigation to "${config.name}" was refused`);
    }
    if (turn !== this.running) return;
    const route: ActiveRoute = {
      name: config.name,
      title: config.title,
      route: config.route[0] as string,
      params,
      component: markRaw(component),
    };
    this.current.value = route;
    const href = routeHref(config.name, params);
    const isReplacing = config.isPassing && resolveRoute(location.hash).config === config;
    if (isReplacing) history.replaceState(null, "", href);
    else if (location.hash !== href) history.pushState(null, "", href);
    for (const listener of [...this.navigated]) listener(route);
  }
}

export const router = new Router();
