/*
 * Checks that decodeText picks the right encoding for whole, cut-off and already damaged text.
 */
import iconv from "iconv-lite";
import { expect, it } from "vitest";
import { type Bytes, decodeText } from "./decode-text.ts";

const text = "Ľubomír; heslá; KRÍŽOVÁ; ŽELEZNÍK";

it.each<[string, Bytes, string]>([
  ["the code page of Windows", Uint8Array.from(iconv.encode(text, "windows-1250")), text],
  ["UTF-8 with its mark", Buffer.from(`\ufeff${text}`), text],
  ["UTF-8 that was cut off in a letter", Uint8Array.of(...Buffer.from(text), 0xc4), `${text}\ufffd`],
  ["UTF-8 of a program that had lost its letters", Buffer.from("Nov\ufffdk"), "Nov\ufffdk"],
])("reads %s", (_what, content, expected) => {
  expect(decodeText(content)).toBe(expected);
});
