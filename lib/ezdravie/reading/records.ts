import { childrenOf, elementAt, textAt, type XmlTree } from "../../xml.ts";
import { oids } from "../identifiers.ts";

/** Who or what stands behind a national id. */
export interface Named {
  displayName: string;
  code: string;
}

/** What the reading of records needs of the client. */
export interface NamingClient {
  log: { warn(message: string): void };
  przsUdaje(id: string): Promise<Named>;
  pzsUdaje(id: string): Promise<Named>;
}

/** What an item says, and of which type it is. */
export type Said = { t: "ts" | "simpletext" | "cv" | "ii"; v: string } | { t: "bl"; v: boolean };

/** A record, or a cluster in it, by the titles of its items in their order. */
export type RecordMap = Map<string, RecordValue>;
/** The record's own clusters always stand in a list; whatever else has a title that was there already gets one. */
export type RecordValue = string | Said | RecordMap | (Said | RecordMap)[];

async function readIdentifier(client: NamingClient, id: XmlTree | undefined): Promise<string> {
  const extension = textAt(id, "extension");
  const space = textAt(id, "root", "oid");
  if (space === oids.professionals) {
    const { displayName, code } = await client.przsUdaje(extension);
    return `${displayName} (${code})`;
  }
  if (space === oids.departments) {
    const { displayName, code } = await client.pzsUdaje(extension);
    return `${code} - ${displayName}`;
  }
  return extension;
}

/** "SIMPLE_TEXT" is SimpleText. */
const camelCase = (type: string): string =>
  type
    .toLowerCase()
    .split("_")
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join("");

async function readValue(client: NamingClient, value: XmlTree | undefined): Promise<Said | undefined> {
  const type = value?.attributes?.["xsi:type"] ?? "";
  switch (type) {
    case "TS":
      return { t: "ts", v: textAt(value, "time") };
    case "SIMPLE_TEXT":
      return { t: "simpletext", v: textAt(value, "originalText") };
    case "BL":
      return { t: "bl", v: textAt(value, "value") === "true" };
    case "CV":
      return { t: "cv", v: textAt(value, "displayName") };
    case "II":
      return { t: "ii", v: await readIdentifier(client, value) };
    default:
      client.log.warn(`Unknown type: ${camelCase(type)}`);
      return undefined;
  }
}

/** Nothing of a record may be lost to another item of the same title. */
function add(map: RecordMap, title: string, value: Said | RecordMap, isListed = false): void {
  const known = map.get(title);
  if (known === undefined || typeof known === "string") map.set(title, isListed ? [value] : value);
  else map.set(title, [...(Array.isArray(known) ? known : [known]), value]);
}

/** One after the other: the same doctor is then asked for once. */
async function readItems(
  client: NamingClient,
  items: XmlTree[],
  into: RecordMap,
  isNested = false,
): Promise<RecordMap> {
  for (const item of items) {
    const title = textAt(item, "name", "originalText");
    if (item.attributes?.["xsi:type"] === "CLUSTER") {
      add(into, title, await readItems(client, childrenOf(item, "parts"), new Map(), true), !isNested);
    } else if (title) {
      const said = await readValue(client, elementAt(item, "value"));
      if (said) add(into, title, said);
    }
  }
  return into;
}

/** The records of an answer, each by the titles of what it says. */
export async function readExaminations(client: NamingClient, answer: XmlTree | null): Promise<RecordMap[]> {
  const records: RecordMap[] = [];
  for (const entry of childrenOf(elementAt(answer ?? undefined, "all_compositions"), "content")) {
    const facility = elementAt(entry, "info_provider", "healthcare_facillity");
    const record: RecordMap = new Map([
      ["Typ vyšetrenia", textAt(entry, "name", "originalText")],
      ["RC ID", textAt(entry, "rc_id", "extension")],
      ["PZS", await readIdentifier(client, facility)],
    ]);
    records.push(await readItems(client, childrenOf(entry, "items"), record));
  }
  return records;
}
