import type { DesktopBridge } from "../../../shared/types/desktop.ts";

/** What the build knows about itself. Node (tests) has no build, so both fall back. */
interface BuildEnvironment {
  DEV?: boolean;
  VITE_VERSION?: string;
  VITE_REPORT_PAGES?: string;
}

const build: BuildEnvironment = (import.meta as { env?: BuildEnvironment }).env ?? {};

export const environment = {
  /** Debug builds log workflow markers and offer developer commands. Tests may switch it. */
  debug: build.DEV === true,
  version: build.VITE_VERSION ?? "0.0.0",
  /** The report pages that this build has, by name. */
  reportPages: (build.VITE_REPORT_PAGES ?? "").split(" ").filter(Boolean),
};

/** Nothing in a browser. */
export const desktop = (): DesktopBridge | undefined =>
  (globalThis as { olvaDesktop?: DesktopBridge }).olvaDesktop;
