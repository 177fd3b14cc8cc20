/**
 * Checks every import against the table of rooms in docs/architecture.md: the folder in the first column may
 * import what the last column names. "Node" stands for Node's modules, "packages" for those of npm. Inside of
 * client/ui/ the numbered list there holds: a room imports itself and those before it; `import()` may lead upward.
 * Packages have to stand in package.json, also those of tests: one that only another package brings can vanish.
 */

import { execFileSync } from "node:child_process";
import { readFileSync } from "node:fs";
import { dirname, join, normalize, relative } from "node:path";

const root = join(import.meta.dirname, "..");

interface Room {
  folder: string;
  may: string[];
  /** Folders of which only types may be imported. */
  types: string[];
}

const architecture = readFileSync(join(root, "docs/architecture.md"), "utf8").split("\n");

const rooms: Room[] = architecture
  .filter((line) => /^\| `[^`]+\/` +\|/.test(line))
  .map((line) => {
    const cells = line.split("|").map((cell) => cell.trim());
    const named = [...(cells[3] ?? "").matchAll(/(types of )?`([^`]+)`/g)];
    return {
      folder: (cells[1] ?? "").replace(/[`]/g, ""),
      may: named.filter((name) => !name[1]).map((name) => name[2] as string),
      types: named.filter((name) => name[1]).map((name) => name[2] as string),
    };
  });
if (rooms.length < 5) throw new Error("docs/architecture.md: the table of rooms was not found");

const ui = "client/ui/";
const uiRooms = architecture.flatMap((line) => /^\d+\. `([^`]+\/)`/.exec(line)?.[1] ?? []);
if (uiRooms.length < 5) throw new Error("docs/architecture.md: the rooms of client/ui/ were not found");
/** How far up in the user interface a path stands; what lies in none of its rooms stands above them all. */
const levelOf = (path: string): number => {
  const found = uiRooms.filter((room) => path.startsWith(ui + room)).sort((a, b) => b.length - a.length)[0];
  return found ? uiRooms.indexOf(found) : uiRooms.length;
};

/** The innermost room of a path; a star stands for one folder. */
const matches = (folder: string, path: string): string | undefined => {
  const pattern = new RegExp(`^${folder.replaceAll("*", "[^/]+")}`);
  return pattern.exec(path)?.[0];
};
const roomOf = (path: string): Room | undefined =>
  rooms.filter((room) => matches(room.folder, path)).sort((a, b) => b.folder.length - a.folder.length)[0];

const { dependencies, devDependencies } = JSON.parse(readFileSync(join(root, "package.json"), "utf8"));
const declared = new Set(Object.keys({ ...dependencies, ...devDependencies }));
/** "@zip.js/zip.js" of "@zip.js/zip.js/index.js" */
const packageOf = (target: string): string => target.split("/", target.startsWith("@") ? 2 : 1).join("/");

const files = execFileSync("git", ["ls-files", "-co", "--exclude-standard", "*.ts", "*.vue"], {
  cwd: root,
  encoding: "utf8",
})
  .split("\n")
  .filter(Boolean);
/** These may import from every room. */
const isFree = (file: string): boolean => /\.(test|cases)\.ts$|\.config\.ts$/.test(file);

const faults: string[] = [];
for (const file of files) {
  const room = isFree(file) ? undefined : roomOf(file);
  const text = readFileSync(join(root, file), "utf8");
  const imports = text.matchAll(
    /^\s*(?:import|export)\s+(type\s)?[^;"']*?from\s*["']([^"']+)["']|^\s*import\s*["']([^"']+)["']|\bimport\(\s*["']([^"']+)["']\s*\)/gm,
  );
  for (const [, type, from, bare, dynamic] of imports) {
    const target = (from ?? bare ?? dynamic ?? "").replace(/\?.*$/, "");
    // What a test's page imports begins with "/".
    const isPackage = /^(?!node:)[@\w]/.test(target);
    if (isPackage && !declared.has(packageOf(target)))
      faults.push(`${file}: imports ${target}, but package.json doesn't name ${packageOf(target)}`);
    if (!room) continue;
    if (!target.startsWith(".")) {
      const kind = target.startsWith("node:") ? "Node" : "packages";
      if (!room.may.includes(kind) && !room.may.includes(target.split("/")[0] ?? "") && !type)
        faults.push(`${file}: imports ${target}, but ${room.folder} may not import ${kind}`);
      continue;
    }
    const path = relative(root, normalize(join(root, dirname(file), target)));
    if (!dynamic && file.startsWith(ui) && path.startsWith(ui) && levelOf(path) > levelOf(file)) {
      faults.push(`${file}: imports ${path}, which stands above ${uiRooms[levelOf(file)]}`);
      continue;
    }
    const own = matches(room.folder, file);
    if (own && path.startsWith(own) && roomOf(path) === room) continue;
    const other = roomOf(path);
    const allowed = (list: string[]) =>
      list.some(
        (name) =>
          name === "*" ||
          (matches(name, path) && (other?.folder === name || !other || name.startsWith(other.folder))),
      );
    if (allowed(room.may) || (type && allowed(room.types))) continue;
    faults.push(
      `${file}: imports ${path}, but ${room.folder} may import only ${room.may.join(", ") || "itself"}`,
    );
  }
}

if (faults.length) {
  console.error(faults.join("\n"));
  process.exit(1);
}
console.log(`${files.length} files keep to their rooms and to the declared packages`);
