import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { startRestApp, type TestRestApp } from "../../test/rest-app.ts";
import { arg, defineModel, method } from "./index.ts";

const sample = defineModel<{ name: string }>({
  name: "sample",
  plural: "samples",
  database: "ambdata",
  tag: "sample",
  required: ["name"],
  methods: {
    query: method({
      route: ["GET /query", "POST /query"],
      accepts: { codes: arg.texts(), from: arg.date().optional(), deep: arg.boolean().default(false) },
      handler: (args) => args,
    }),
  },
});

describe("x", () => {
  let rest: TestRestApp;
  beforeAll(async () => {
    rest = await startRestApp({ models: [sample] });
  });
  afterAll(() => rest.close());
  it("y", async () => {
    const made = await rest.post("/samples", { name: "a" });
    console.log(made);
    console.log(
      await rest.get("/samples"),
      await rest.get(`/samples/${made.body.id}`),
      await rest.get("/samples/x"),
    );
    console.log(await rest.get("/samples/query?codes[]=a&codes[]=b&from=2020-01-01&deep=false"));
    console.log(await rest.post("/samples/query", { codes: ["x"] }));
    console.log(await rest.post("/samples", {}));
    expect(1).toBe(1);
  });
});
