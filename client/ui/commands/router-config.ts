/*
 * Declares the client's pages, each with address patterns, a title, menu data and a loader for its
 * component. The router tries the entries from top to bottom and takes the first pattern that
 * fits, while links are built from an entry's first pattern. A component is imported when its page
 * is asked for.
 */
import type { Component } from "vue";
import type { RootState } from "../reducers/index.ts";
import { selCurrentPatientId } from "../reducers/patient.ts";

export interface RouteSettings {
  icon?: string;
  size?: "small" | "medium" | "big";
  /** Space above the menu entry. */
  separator?: boolean;
  heading?: string;
  /**
   * The router doesn't ask this, so by itself it doesn't keep an address from opening the page.
   */
  isAvailable?: (state: RootState) => boolean;
}

export interface RouteConfig {
  name: string;
  /** Alternatives; ":name?" takes one part of the address, or none. */
  route: readonly string[];
  title: string;
  /** Stands in the side menu, in this order. */
  nav?: boolean;
  settings?: RouteSettings;
  /** Nobody comes back to such a page: the next one of its kind takes its place in the browser's history. */
  isPassing?: boolean;
  /**
   * Awaited before the steps of the router run, so a failed import leaves the old page in place.
   */
  page: () => Promise<{ default: Component }>;
}

/**
 * Must fit one of the patterns below: `resolveRoute` calls itself with it when nothing matches and
 * would otherwise never end.
 */
export const fallbackRoute = "stack";

export const routerConfig: readonly RouteConfig[] = [
  {
    name: "patient",
    route: ["patient/:mode?"],
    title: "Pacient",
    nav: true,
    settings: { icon: "perm_identity", isAvailable: (state) => selCurrentPatientId(state) !== null },
    page: () => import("../pages/patient.vue"),
  },
  {
    name: "stack",
    route: ["stack/:focusReasonOn?"],
    title: "Čakáreň",
    nav: true,
    settings: { icon: "schedule" },
    page: () => import("../pages/stack.vue"),
  },
  {
    name: "calendar",
    route: ["calendar"],
    title: "Kalendár",
    nav: true,
    settings: { icon: "work" },
    page: () => import("../pages/calendar.vue"),
  },
  {
    name: "config",
    route: ["config"],
    title: "Nastavenia",
    nav: true,
    settings: { icon: "settings" },
    page: () => import("../pages/config.vue"),
  },
  {
    name: "support",
    route: ["support"],
    title: "Podpora",
    nav: true,
    settings: { icon: "phone", size: "small", separator: true },
    page: () => import("../pages/support.vue"),
  },
  {
    name: "help",
    route: ["", "index", "help"],
    title: "Nápoveda",
    nav: true,
    settings: { icon: "help_outline", size: "small" },
    // The empty pattern opens this page for an address without parts. It can't serve as a link, so
    // `routeHref` takes the name instead and gives `#/help`.
    page: () => import("../pages/help.vue"),
  },
  {
    name: "template",
    route: ["template/:id?/:title?"],
    title: "Vzory",
    page: () => import("../pages/template.vue"),
  },
  { name: "mask", route: ["mask/:id?/:title?"], title: "Masky", page: () => import("../pages/mask.vue") },
  {
    name: "editor",
    route: ["editor/:id?"],
    title: "Editor",
    isPassing: true,
    page: () => import("../pages/editor.vue"),
  },
];
export default routerConfig;
