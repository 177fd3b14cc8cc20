// Plain Node: runs on a fresh clone, before any package is installed.
import { spawn, spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { join, relative } from "node:path";
import { fileURLToPath } from "node:url";

export const root = fileURLToPath(new URL("..", import.meta.url));
const isRoot = process.getuid?.() === 0;

const say = (text) => console.log(`· ${text}`);
const stop = (text) => {
  console.error(`\n${text}\n`);
  process.exit(1);
};

const has = (program) =>
  program.startsWith("/")
    ? existsSync(program)
    : spawnSync("sh", ["-c", `PATH="$PATH:/usr/sbin" command -v ${program}`]).status === 0;

/** Installs Debian packages as root; otherwise says plainly what is missing. */
const systemPackages = (packages, why) => {
  if (!isRoot || !has("apt-get")) stop(`${why}. Please install: ${packages.join(" ")}`);
  say(`installing ${packages.join(", ")}`);
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  const apt = (...args) =>
    spawnSync("apt-get", ["-o", "DPkg::Lock::Timeout=400", "-qq", ...args], { env, stdio: "inherit" });
  apt("update");
  // A server that comes with a package would begin to serve this computer's files.
  const policy = "/usr/sbin/policy-rc.d";
  const isOurs = !existsSync(policy);
  // Ctrl+C ends the installation alone, or this would hold for all that is ever installed here.
  const stay = () => {};
  process.on("SIGINT", stay);
  if (isOurs) writeFileSync(policy, "#!/bin/sh\nexit 101\n", { mode: 0o755 });
  const { status } = apt("install", "-y", ...packages);
  if (isOurs) rmSync(policy);
  process.off("SIGINT", stay);
  if (status !== 0) stop(`${why}, and installing ${packages.join(" ")} failed`);
};

const checkNode = () => {
  const [major, minor] = process.versions.node.split(".").map(Number);
  if (major < 20 || (major === 20 && minor < 19))
    stop(`Node.js 20.19 or newer is needed, this is ${process.versions.node}`);
};

/** The packages as the lock file names them, installed once for each state of it. */
export const installPackages = () => {
  checkNode();
  const stamp = `${root}node_modules/.olva-installed`;
  const wanted = createHash("sha256")
    .update(readFileSync(`${root}package-lock.json`))
    .update(process.versions.modules)
    .digest("hex");
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === wanted) return;
  if (!has("make") || !has("g++") || !has("python3")) {
    systemPackages(["make", "g++", "python3"], "Some packages are compiled here and need a compiler");
  }
  say("installing packages (about two minutes the first time)");
  const npm = (...args) =>
    spawnSync("npm", [...args, "--no-fund", "--no-audit", "--loglevel=error"], {
      cwd: root,
      stdio: "inherit",
    });
  // An older lock can name a platform build that has gone: then npm works the tree out anew.
  if (npm("ci").status !== 0 && npm("install").status !== 0) stop("The packages could not be installed");
  // The packed program comes without the right to run.
  const sevenZip = `${root}node_modules/7zip-bin/linux/${process.arch}/7za`;
  if (existsSync(sevenZip)) chmodSync(sevenZip, 0o755);
  writeFileSync(stamp, wanted);
};

export const installChromium = (why = "The tests use pages in a real Chromium") => {
  const programs = ["chromium", "chromium-browser", "google-chrome", "microsoft-edge"];
  if (process.env.OLVA_CHROMIUM || process.platform !== "linux" || programs.some(has)) return;
  // The second one has its questions in Slovak.
  systemPackages(["chromium", "chromium-l10n"], why);
};

/** Packages by a program that each one brings. */
const installPrograms = (packages, why) => {
  const missing = Object.keys(packages).filter((program) => !has(program));
  if (missing.length)
    systemPackages(
      missing.flatMap((program) => packages[program]),
      why,
    );
};

/** With which the desktop asks the user, prints and opens folders. */
export const installDesktopPrograms = () => {
  if (process.platform !== "linux") return;
  const packages = { zenity: "zenity", lp: "cups-client", "xdg-open": "xdg-utils" };
  installPrograms(packages, "The desktop asks, prints and opens files with programs of the system");
};

/** For the tests: a screen and a printer, programs that read what was printed, a proxy, a file server, and a judge of workbooks. */
export const installTestPrograms = () => {
  const packages = {
    pdftotext: "poppler-utils",
    zbarimg: "zbar-tools",
    Xvfb: "xvfb",
    openbox: "openbox",
    xdotool: "xdotool",
    xprop: "x11-utils",
    xclip: "xclip",
    cupsd: "cups",
    lp: "cups-client",
    microsocks: "microsocks",
    nginx: "nginx-light",
    openssl: "openssl",
    soffice: "libreoffice-calc",
    faketime: "faketime",
    proftpd: ["proftpd-core", "proftpd-mod-crypto"],
    lftp: "lftp",
    rsync: "rsync",
    ssh: "openssh-client",
    // Boxes with and without a check mark
    "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf": "fonts-dejavu-core",
  };
  installPrograms(
    packages,
    "The tests open windows, print, read what they printed, calculate workbooks, and use a proxy and a file server",
  );
};

/** What the user interface is built from. Times say nothing: an unpacked archive may be older than the last build. */
const sourcesNow = () => {
  const sources = createHash("sha256");
  const add = (path) => {
    if (!existsSync(path)) return;
    if (statSync(path).isDirectory()) for (const name of readdirSync(path).sort()) add(join(path, name));
    else if (!path.endsWith(".test.ts"))
      sources.update(`${relative(root, path)}\0`).update(readFileSync(path));
  };
  for (const path of ["client", "shared", "lib/qzeditors", "package-lock.json"]) add(join(root, path));
  return sources.digest("hex");
};

/** Builds the user interface when its sources are others than those of the last build. */
export const buildInterface = () => {
  if (!existsSync(`${root}client/ui/vite.config.ts`)) return;
  const stamp = `${root}dist/ui/.built`;
  const wanted = sourcesNow();
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === wanted) return;
  say("building the user interface");
  const vite = spawnSync(
    process.execPath,
    [
      `${root}node_modules/vite/bin/vite.js`,
      "build",
      "--config",
      "client/ui/vite.config.ts",
      "--logLevel",
      "warn",
    ],
    { cwd: root, stdio: "inherit" },
  );
  if (vite.status !== 0) stop("The user interface could not be built");
  mkdirSync(`${root}dist/ui`, { recursive: true });
  writeFileSync(stamp, wanted);
};

/** Runs a program from its sources until it ends, and ends with it. */
export const runSource = (path) => {
  const child = spawn(process.execPath, ["--import", "tsx", `${root}${path}`, ...process.argv.slice(2)], {
    stdio: "inherit",
  });
  for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => child.kill(signal));
  child.on("close", (code) => process.exit(code ?? 0));
};
