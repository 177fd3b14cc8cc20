/** Finds a barcode or QR code in a picture. The program that does it comes from our own server, once. */
import { type Position, prepareZXingModule, readBarcodes } from "zxing-wasm/reader";
import program from "zxing-wasm/reader/zxing_reader.wasm?url";

export interface FoundCode {
  text: string;
  position: Position;
}

const overrides = { locateFile: () => program };
/** The first picture would wait for it: call this while the user still chooses a camera. */
export const loadReader = (): Promise<unknown> => prepareZXingModule({ overrides, fireImmediately: true });

/**
 * Interleaved 2 of 5 has no check digit: a line that leaves a tilted code at its side gives its first digits as a whole
 * one. Fewer than eight lines that agree gave such numbers.
 */
const minLineCount = 8;

/** A QR code counts only where no line code is found: papers often bear both. */
export async function readCode(picture: ImageData): Promise<FoundCode | undefined> {
  const found = await readBarcodes(picture, { formats: ["ITF", "Code128", "QRCode"], minLineCount });
  const codes = found.filter(({ isValid, text }) => isValid && text);
  return codes.find(({ format }) => format !== "QRCode") ?? codes[0];
}
