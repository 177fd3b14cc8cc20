import { expect, it } from "vitest";
import { hashPassword, verifyPassword } from "./passwords.ts";

it("knows a password again, however its letters were typed, and salts every hash", async () => {
  const hash = await hashPassword("Ľúbostné heslo");
  expect(await verifyPassword("Ľúbostné heslo".normalize("NFD"), hash)).toBe(true);
  expect(await verifyPassword("ľúbostné heslo", hash)).toBe(false);
  expect(await hashPassword("Ľúbostné heslo")).not.toBe(hash);
  for (const nothing of [undefined, "", "Ľúbostné heslo"]) {
    expect(await verifyPassword("Ľúbostné heslo", nothing)).toBe(false);
  }
});
