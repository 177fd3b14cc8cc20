import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { resolveConfigPath } from "../lib/config-path.ts";
import { loadConfiguration, loader } from "./configuration.ts";

let home: string;
let program: string;

const write = (folder: string, text: string) => {
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "olva-hx.config"), text);
};

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "olva-home-"));
  program = join(home, "programdata");
  vi.stubEnv("HOME", home);
  vi.stubEnv("programdata", program);
});
afterEach(() => vi.unstubAllEnvs());

it("without files the data root is the program's folder", () => {
  const configuration = loader();
  expect(configuration.qz.olvaPathMap.root).toBe(join(program, "olva"));
  expect(configuration.olvaPublicPath).toBe(join(program, "olva/public"));
  expect(resolveConfigPath(configuration, "tmp", "cenniky")).toBe(join(program, "olva/tmp/cenniky"));
});

it("the user's file lies over the program's, overrides over both; lists join by position", () => {
  write(
    join(program, "olva"),
    "{ port: 1, qz: { server_name: 'A', list: [{ a: 1, b: 1 }, 2, 3], olvaPathMap: { root: '~/x', log: '~/logs' } } }",
  );
  write(join(home, ".olva"), "{ port: 2, /* mine */ qz: { list: [{ b: 2 }, 9], server_name: 'B' } }");
  const configuration = loader({ port: 3, qz: { server_name: undefined } });
  expect(configuration).toMatchObject({
    port: 3,
    olvaPublicPath: join(home, "x/public"),
    qz: { server_name: "B", list: [{ a: 1, b: 2 }, 9, 3] },
  });
  expect(resolveConfigPath(configuration, "log")).toBe(join(home, "logs"));
  expect(resolveConfigPath(configuration)).toBe(join(home, "x"));
});

it("a broken file ends the start and says which it is", () => {
  write(join(home, ".olva"), "{ port: ");
  expect(() => loader()).toThrow(/\.olva.olva-hx\.config/);
});

it("production takes address, name and data root from the environment, whatever the files say", async () => {
  write(join(program, "olva"), "{ port: 1, qz: { olvaPathMap: { root: '~/x' } } }");
  vi.stubEnv("NODE_ENV", "production");
  vi.stubEnv("OLVA_LOG_QUERY_PERF", "0");
  vi.stubEnv("OLVA_PATH_ROOT", undefined);
  const configuration = await loadConfiguration(import.meta.dirname);
  expect(configuration).toMatchObject({
    host: "0.0.0.0",
    port: 3000,
    olvaPublicPath: join(home, "x/public"),
    qz: { olvaPathMap: { root: "~/.olva" }, logQueryPerf: "0" },
  });
});

it("a production server without files keeps everything under the root that its environment names", async () => {
  vi.stubEnv("NODE_ENV", "production");
  vi.stubEnv("OLVA_PATH_ROOT", join(home, "data"));
  const configuration = await loadConfiguration(import.meta.dirname);
  expect(configuration.olvaPublicPath).toBe(join(home, "data/public"));
  // The log is begun before anything else.
  expect(existsSync(join(home, "data/log"))).toBe(true);
  expect(existsSync(program)).toBe(false);
});
