import { expect, it } from "vitest";
import { startServer } from "../test/server.ts";

it("the demo practice can search everything at its first start", async () => {
  const server = await startServer({ demo: true });
  try {
    const { id } = await server.login("doktor");
    const search = async (line: string): Promise<string[]> => {
      const response = await fetch(`${server.url}/api/search?query=${encodeURIComponent(line)}`, {
        headers: { authorization: id },
      });
      const { items } = (await response.json()) as { items: { displayName: string }[] };
      return items.map(({ displayName }) => displayName);
    };
    expect(await search("dubov joz")).toEqual(["Dubový Jozef"]);
    const lists =
      "liek atc potravina pomocka diagnoza vykon lekar pzs odbornost zameranie cinnost ockovanie labvys psc stat";
    for (const list of lists.split(" "))
      expect([list, (await search(`@${list} *`)).length > 15]).toEqual([list, true]);
  } finally {
    await server.remove();
  }
}, 120_000);
