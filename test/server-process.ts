import { join } from "node:path";
import { startServer, type TestServer, type TestServerOptions } from "./server.ts";
import { connectWindow, type TestWindow } from "./window.ts";

/** A window of the user interface as the server sees it: logged in, connected and announced. */
export interface UserWindow extends TestWindow {
  /** The `user` of the handshake. */
  user: { id: string; userName: string; ci: string; identities: { [identity: string]: unknown } };
  token: string;
  /** A call of the REST API as this window, `path` below "/api". Fails when it is refused. */
  // biome-ignore lint/suspicious/noExplicitAny: tests look at whatever came
  call(method: string, path: string, body?: unknown): Promise<any>;
}

export interface ServerProcess extends TestServer {
  openWindow(username: string, identity?: string): Promise<UserWindow>;
  /** Ends it as a power cut would. */
  kill(): Promise<void>;
}

export interface ServerProcessOptions extends TestServerOptions {
  /** Settings of plugins by key, as in the plugin registry. Their folders may lie in `test/plugins`. */
  plugins?: { [key: string]: object };
}

/**
 * A data server with the demo practice as a process of its own. After `stop` or `kill` another one with its `root`
 * goes on with its data.
 */
export async function startServerProcess({
  plugins = {},
  settings,
  ...options
}: ServerProcessOptions = {}): Promise<ServerProcess> {
  const server = await startServer({
    demo: options.root === undefined,
    ...options,
    settings: {
      hxplugins: { plugins },
      ...settings,
      qz: { pluginFolder: join(import.meta.dirname, "plugins"), ...settings?.qz },
    },
  });

  const openWindow = async (username: string, identity?: string): Promise<UserWindow> => {
    const { id: token } = await server.login(username);
    const headers: { [name: string]: string } = { authorization: token, "content-type": "application/json" };
    const call: UserWindow["call"] = async (method, path, body) => {
      const answer = await fetch(`${server.url}/api${path}`, {
        method,
        headers,
        ...(body !== undefined && { body: JSON.stringify(body) }),
      });
      const text = await answer.text();
      if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${text}`);
      return text ? JSON.parse(text) : undefined;
    };
    const { user } = await call("GET", `/hello${identity ? `?ci=${encodeURIComponent(identity)}` : ""}`);
    const window = await connectWindow(server.url, token);
    Object.assign(headers, { identity: user.ci, spark: window.spark });
    window.send("LOGIN_INFO_OPEN", user, user.ci);
    window.send("LOGIN_INFO", user, user.ci);
    await window.settled();
    return { ...window, user, token, call };
  };

  return { ...server, openWindow, kill: () => server.stop("SIGKILL") };
}
