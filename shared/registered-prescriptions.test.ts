/*
 * Checks which barcodes stay valid when their cancellation stands in the same, an open or a closed
 * record.
 */
import { expect, it } from "vitest";
import { hr, r, section } from "../test/builders.ts";
import { barcodeOf, validPrescriptions } from "./registered-prescriptions.ts";

it("takes for valid what no other closed visit has cancelled, and what the insurer did not cancel", () => {
  const codes = ["beside", "open", "done", "waits"];
  const visit = {
    ...hr(
      ...codes.map((barcode) => r("Paralen", "", { barcode })),
      r("Novin"),
      section("xr", { barcode: "beside" }),
    ),
    state: 1,
  };
  const open = hr(section("xr", { barcode: "open" }));
  const closed = { ...hr(...["done", "waits"].map((barcode) => section("xr", { barcode }))), state: 1 };
  // Only "done" drops out: "beside" is cancelled in its own record, "open" in an unclosed one, and
  // "waits" is passed as still open. Novin has no barcode.
  const valid = validPrescriptions([visit], [visit, open, closed], ["waits"]);
  expect(valid.map(barcodeOf)).toEqual(["beside", "open", "waits"]);
});
