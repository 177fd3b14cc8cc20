/*
 * Checks the signing step on its own: a stub in place of the signer shows which element name is
 * passed on, and whether it is called at all. In the second test the stub never answers, so a call
 * can end only by its patience or its signal.
 */
import { expect, it, vi } from "vitest";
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
  // The pattern wants the name right behind the opening bracket or a prefix, so neither
  // ZneplatniPreskripcnyZaznam nor the UlozPreskripcnyZaznam above passes for PreskripcnyZaznam.
  expect(await sign("<ZneplatniPreskripcnyZaznam/>")).toBe("<ZneplatniPreskripcnyZaznam/>");
  expect(names).toEqual(["n:PreskripcnyZaznam", "UdajeStornoPZS"]);
});

it("waits for a card that nobody puts in no longer than the close, and never for ever", async () => {
  const signXmlPart = vi.fn(() => new Promise<string>(() => {}));
  const log = createLogger("test");
  const failure = { text: "Podpis zlyhal: karta neodpovedá", isHeldBack: true, isUnanswered: false };
  await expect(signWith({ signXmlPart }, log, 20)("<PreskripcnyZaznam/>")).rejects.toMatchObject(failure);
  const sign = signWith({ signXmlPart }, log);
  const close = () => ({ signal: AbortSignal.timeout(20), hasLeft: false });
  await expect(sign("<PreskripcnyZaznam/>", close())).rejects.toMatchObject(failure);
  // Whose card it is comes too late: nobody is asked for his PIN any more.
  let answer = () => {};
  const maySign = () =>
    new Promise<void>((resolve) => {
      answer = resolve;
    });
  await expect(sign("<PreskripcnyZaznam/>", { ...close(), maySign })).rejects.toMatchObject(failure);
  answer();
  // One turn of the timers lets the step go on behind maySign, where throwIfAborted ends it before
  // the signer; the count stays at the two earlier calls.
  await new Promise((resolve) => setTimeout(resolve));
  expect(signXmlPart).toHaveBeenCalledTimes(2);
});
