/*
 * Checks what streamModels yields from a database that two models share. The documents written
 * once before the tests serve the first three, whose expected ids and page sizes follow from their
 * layout. The last test swaps the databases for a failing one and nothing here puts them back, so
 * tests that read the stored documents belong before it.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { startRestApp, type TestRestApp } from "../test/rest-app.ts";
import type { Models } from "./application.ts";
import { useDatabases } from "./db/client.ts";
import type { Database } from "./db/pouch.ts";
import { pBulkDocs, type StreamedDoc, streamModels } from "./model-helper.ts";
import { defineModel, type Model } from "./rest/index.ts";

const bed = defineModel<{ ward: string }>({ name: "bed", database: "ambdata", tag: "bed" });
const ward = defineModel<{ floor: number }>({ name: "ward", database: "ambdata", tag: "ward" });

describe("stream of a model's documents", () => {
  let rest: TestRestApp;
  let beds: Model<{ ward: string }>;
  beforeAll(async () => {
    rest = await startRestApp({ models: [bed, ward] });
    beds = (rest.models as Models & { bed: typeof beds }).bed;
    // Padded, the ids sort as text in the order of their numbers. Every third one, from 00, is a
    // ward.
    const docs = Array.from({ length: 30 }, (_, n) => ({
      _id: String(n).padStart(2, "0"),
      loopbackModel: n % 3 === 0 ? "ward" : "bed",
      ward: n < 20 ? "A" : "B",
    }));
    await pBulkDocs(beds, docs);
  });
  afterAll(() => rest.close());

  it("gives all of them once, and none of the models that share the database", async () => {
    const items: StreamedDoc[] = await streamModels(beds, 7).toArray();
    expect(items.map(({ id }) => Number(id))).toEqual(
      Array.from({ length: 30 }, (_, n) => n).filter((n) => n % 3 !== 0),
    );
    expect(items[0]).toEqual({ id: "01", data: { loopbackModel: "bed", ward: "A" } });
  });

  it("gives a list for each page, an empty one too", async () => {
    const pages: StreamedDoc[][] = await streamModels(beds, 10, true, (doc) => doc["ward"] === "B").toArray();
    // Page three holds 20 to 29, less the wards 21, 24 and 27; a last, empty page follows the
    // three full ones.
    expect(pages.map((page) => page.length)).toEqual([0, 0, 7, 0]);
  });

  it("ends when its reader has enough", async () => {
    const seen: string[] = [];
    for await (const { id } of streamModels(beds, 5)) {
      seen.push(id);
      // The first page has only the beds 01, 02 and 04, so the fourth needs a second page; break
      // destroys the stream.
      if (seen.length === 4) break;
    }
    expect(seen).toHaveLength(4);
  });

  it("fails when a page can't be read, instead of ending early", async () => {
    const allDocs = () => Promise.reject(new Error("read error"));
    useDatabases(() => ({ allDocs, query: allDocs, __opts: { name: "broken" } }) as unknown as Database);
    await expect(streamModels(beds, 5).toArray()).rejects.toThrow("read error");
  });
});
