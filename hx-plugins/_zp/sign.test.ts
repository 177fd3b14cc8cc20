import { expect, it } from "vitest";
import { createLogger } from "../../lib/logger.ts";
import { signWith } from "./sign.ts";

it("has a prescription or its cancellation signed by the name that the element bears", async () => {
  const names: string[] = [];
  const signer = {
    signXmlPart: async (xml: string, name: string) => {
      names.push(name);
      return `${xml} signed`;
    },
  };
  const sign = signWith(signer, createLogger("test"));
  const record = "<UlozPreskripcnyZaznam><n:PreskripcnyZaznam a='1'/></UlozPreskripcnyZaznam>";
  expect(await sign(record)).toBe(`${record} signed`);
  await sign(
    "<ns1:StornujPreskripcnyZaznam><UdajeStornoPZS>1</UdajeStornoPZS></ns1:StornujPreskripcnyZaznam>",
  );
  expect(await sign("<ZneplatniPreskripcnyZaznam/>")).toBe("<ZneplatniPreskripcnyZaznam/>");
  expect(names).toEqual(["n:PreskripcnyZaznam", "UdajeStornoPZS"]);
});

it("does not wait for ever for a card that nobody puts in", async () => {
  const sign = signWith({ signXmlPart: () => new Promise(() => {}) }, createLogger("test"), 20);
  await expect(sign("<PreskripcnyZaznam/>")).rejects.toMatchObject({
    isUnreachable: false,
    isUnanswered: false,
  });
});
