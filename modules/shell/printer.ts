/** The printers of this computer. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { text } from "node:stream/consumers";

async function run(program: string, options: string[], input?: Uint8Array): Promise<string> {
  // Its messages are for the user, and lists are read: neither may depend on how the system is set.
  const child = spawn(program, options, { env: { ...process.env, LC_ALL: "C.UTF-8" } });
  child.stdin.on("error", () => {});
  child.stdin.end(input);
  const ended = once(child, "close");
  const [answer, complaint, [code]] = await Promise.all([text(child.stdout), text(child.stderr), ended]);
  if (code !== 0) throw new Error(complaint.trim() || `${program} sa ukončil s kódom ${code}`);
  return answer;
}

const MM = 25.4 / 72;

/** As the PDF itself has it: without a name for it the printer would take its usual paper. */
function paperOf(pdf: Uint8Array): string {
  const [, width, height] =
    /\/MediaBox ?\[ ?0 0 ([\d.]+) ([\d.]+)/.exec(Buffer.from(pdf).toString("latin1")) ?? [];
  if (!width || !height) return "A4";
  const sides = [width, height].map((points) => Math.round(Number(points) * MM));
  const [short = 0, long = 0] = sides.toSorted((one, other) => one - other);
  const known = Object.entries({ A4: [210, 297], A5: [148, 210], A6: [105, 148] });
  const name = known.find(([, [w = 0, h = 0]]) => Math.abs(w - short) <= 1 && Math.abs(h - long) <= 1)?.[0];
  return name ?? `Custom.${short}x${long}mm`;
}

/** An object, so that a test can do without a printer. */
export const printer = {
  /** Whether the system has programs that print. Elsewhere the browser does it, with a dialog. */
  async isThere(): Promise<boolean> {
    const child = spawn("lp", ["--help"], { stdio: "ignore" });
    return once(child, "spawn").then(
      () => true,
      () => false,
    );
  },

  async names(): Promise<string[]> {
    const list = await run("lpstat", ["-e"]).catch(() => "");
    return list.split("\n").filter(Boolean);
  },

  /** Hands a PDF over to the named printer, or to the usual one. What is refused fails with the system's reason. */
  async send(pdf: Uint8Array, name?: string, title = "Olva"): Promise<void> {
    const options = ["-t", title, "-o", "print-scaling=none", "-o", `media=${paperOf(pdf)}`];
    await run("lp", [...(name ? ["-d", name] : []), ...options, "--", "-"], pdf);
  },
};
