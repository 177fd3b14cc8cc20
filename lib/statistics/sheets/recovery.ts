/*
 * Sums up the JSON files waiting in the ez-recovery folder into one line for each action, message
 * and local day. Each file is read and its message reduced to plain text by describe, then it is
 * counted in a map, whose values become the rows. A file that cannot be used is logged and left
 * out.
 */
import { readFile } from "node:fs/promises";
import { localIso } from "../../../shared/time-helper.ts";
import { filesBelow } from "../../files-below.ts";
import { elementAt, parseXml, type XmlTree } from "../../xml.ts";
import { field, type Report } from "../sheet.ts";

interface Waiting {
  action?: string;
  msg?: unknown;
  created?: string;
  ezIdPatient?: string;
}

const REFUSAL = /^Error: (?=<kodChyby)/;
const textOf = (tree?: XmlTree): string => tree?.text ?? (tree?.children ?? []).map(textOf).join("");

/** What the national system says about a refusal, without its markup. */
function describe(message: string): string {
  if (!REFUSAL.test(message)) return message;
  const text = message.replace(REFUSAL, "");
  let answer: XmlTree;
  try {
    // The message holds several elements side by side, so they need one root to be parsed.
    answer = parseXml(`<chyba>${text}</chyba>`);
  } catch {
    return text;
  }
  const detail = elementAt(answer, "detail");
  const kinds = detail
    ? new Set((detail.children ?? []).map(({ name }) => name))
    : new Set(["kodChyby", "nazov"]);
  // One text is taken for each element name, so <a>Prvá</a><a>Druhá</a><b>Tretia</b> gives
  // "Prvá;Tretia". Blank texts are dropped when there is a detail.
  const texts = [...kinds].map((name) => textOf(elementAt(detail ?? answer, name)));
  return (detail ? texts.filter(Boolean) : texts).join(";");
}

/** Examination records that still have to reach the national health system, by day and by what it says. */
export const recovery: Report = async ({ olvaPath, log }) => {
  if (!olvaPath) return undefined;
  const lines = new Map<
    string,
    { created: string; count: number; patients: Set<unknown>; error: string; action: string }
  >();
  try {
    for (const path of await filesBelow(olvaPath("ez-recovery"))) {
      try {
        const {
          action = "",
          msg,
          created,
          ezIdPatient,
        } = JSON.parse(await readFile(path, "utf8")) as Waiting;
        if (typeof msg !== "string") throw new TypeError("no message");
        // The day is local: 22:30 UTC on 10 May belongs to 11 May in Central European summer time.
        const day = localIso(new Date(created ?? Number.NaN)).slice(0, 10);
        const error = describe(msg);
        const key = JSON.stringify([action, error, day]);
        const line = lines.get(key) ?? { created: day, count: 0, patients: new Set(), error, action };
        line.count++;
        // A set, because one patient can have several waiting files; its size replaces it in the
        // rows.
        line.patients.add(ezIdPatient);
        lines.set(key, line);
      } catch (error) {
        log.info(`${path} is left out`, error);
      }
    }
  } catch (error) {
    // A folder that does not exist just means an empty sheet.
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") log.error(error);
  }
  return {
    name: "eZdravie Recovery",
    source: [...lines.values()].map((line) => ({ ...line, patients: line.patients.size })),
    columns: {
      created: field("Deň", "d"),
      count: field("Počet", "0"),
      patients: field("Pacientov", "0"),
      error: field("Chyba"),
      action: field("Služba"),
    },
  };
};
