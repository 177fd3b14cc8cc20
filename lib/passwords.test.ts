/*
 * Checks password hashes and the order in which waiting callers get their passwords checked.
 */
import { expect, it } from "vitest";
import { hashPassword, verifyPassword } from "./passwords.ts";

it("knows a password again, however its letters were typed, and salts every hash", async () => {
  const hash = await hashPassword("Ľúbostné heslo");
  expect(await verifyPassword("Ľúbostné heslo".normalize("NFD"), hash)).toBe(true);
  expect(await verifyPassword("ľúbostné heslo", hash)).toBe(false);
  expect(await hashPassword("Ľúbostné heslo")).not.toBe(hash);
  // None of these begins with the scrypt mark, not even the password itself as plain text, so none
  // can match.
  for (const nothing of [undefined, "", "Ľúbostné heslo"]) {
    expect(await verifyPassword("Ľúbostné heslo", nothing)).toBe(false);
  }
});

it("checks the callers' passwords by turns, however many one of them sends", async () => {
  const order: string[] = [];
  const check = (caller: string) => verifyPassword("x", undefined, caller).then(() => order.push(caller));
  // The first check starts at once; flood then returns behind doctor and nurse with its other
  // three.
  await Promise.all(["flood", "flood", "flood", "flood", "doctor", "nurse"].map(check));
  expect(order).toEqual(["flood", "doctor", "nurse", "flood", "flood", "flood"]);
});
