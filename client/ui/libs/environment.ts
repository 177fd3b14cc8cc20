/** What the build knows about itself. Node (tests) has no build, so both fall back. */
interface BuildEnvironment {
  DEV?: boolean;
  VITE_VERSION?: string;
}

const build: BuildEnvironment = (import.meta as { env?: BuildEnvironment }).env ?? {};

export const environment = {
  /** Debug builds log workflow markers and offer developer commands. Tests may switch it. */
  debug: build.DEV === true,
  version: build.VITE_VERSION ?? "0.0.0",
};

/** The page runs inside the desktop host, which installs this bridge before any script of ours. */
export interface DesktopBridge {
  send(channel: string, payload?: unknown): void;
  sendSync(channel: string, payload?: unknown): unknown;
  on(channel: string, listener: (payload: unknown) => void): () => void;
}

export const desktop = (): DesktopBridge | undefined =>
  (globalThis as { olvaDesktop?: DesktopBridge }).olvaDesktop;
