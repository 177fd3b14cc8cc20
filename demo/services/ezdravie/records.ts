/** The records of examinations that were written, a file each. */
import { mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { oids } from "../../../lib/ezdravie/identifiers.ts";
import { childrenOf, elementAt, parseXml, textAt, type XmlTree } from "../../../lib/xml.ts";

export interface Kept {
  /** The national number under which it came. */
  id: string;
  /** The registry's number of the patient. */
  patient: string;
  /** When it was written, and the time of the examination. */
  written: string;
  examined: string;
  /** The entry as it came, with all values filled in. */
  entry: string;
}

/** Who wrote a record, and the exchange tickets of which it speaks. */
interface Facts {
  specialisation: string;
  department: string;
  issued: string[];
  answered: string | undefined;
}

const xsi = 'xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance"';
const entryOf = (tree: XmlTree, node: string): XmlTree[] =>
  childrenOf(tree, "items").filter((item) => textAt(item, "archetype_id").endsWith(`/${node}`));

function factsOf({ entry }: Kept): Facts {
  const tree = parseXml(entry.replace("<content", `<content ${xsi}`));
  const tickets = entryOf(tree, "at0.14").flatMap((item) => childrenOf(item, "parts"));
  return {
    specialisation: textAt(tree, "info_provider", "function", "codeValue"),
    department: textAt(tree, "info_provider", "healthcare_facillity", "extension"),
    issued: tickets
      .map((part) => elementAt(part, "value"))
      .filter((value) => textAt(value, "root", "oid") === oids.tickets)
      .map((value) => textAt(value, "extension")),
    answered: textAt(entryOf(tree, "at0999")[0], "value", "extension") || undefined,
  };
}

export class Records {
  readonly #folder: string;
  readonly #all = new Map<string, Kept & Facts>();

  constructor(folder: string) {
    this.#folder = folder;
    mkdirSync(folder, { recursive: true });
    for (const name of readdirSync(folder).filter((one) => one.endsWith(".json")))
      this.#remember(JSON.parse(readFileSync(join(folder, name), "utf8")));
  }

  #remember(record: Kept): void {
    this.#all.set(record.id, { ...record, ...factsOf(record) });
  }

  /** On the disk before anybody hears of it. What came earlier under the same number is gone. */
  keep(message: string, patient: string): Kept {
    const tree = parseXml(message);
    const content = elementAt(tree, "all_compositions", "content");
    const examined = textAt(entryOf(content ?? tree, "at0.2")[0], "value", "time");
    const record: Kept = {
      id: textAt(content, "rc_id", "extension"),
      patient,
      written: textAt(tree, "time_created", "time"),
      examined,
      // The message's root is not kept, nor what it declares.
      entry: message
        .slice(message.indexOf("<content"), message.lastIndexOf("</all_compositions>"))
        .replaceAll(` ${xsi}`, ""),
    };
    const file = join(this.#folder, `${record.id}.json`);
    writeFileSync(`${file}.new`, JSON.stringify(record));
    renameSync(`${file}.new`, file);
    this.#remember(record);
    return record;
  }

  all(): (Kept & Facts)[] {
    return [...this.#all.values()];
  }
}
