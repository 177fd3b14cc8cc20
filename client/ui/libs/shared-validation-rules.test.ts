/*
 * Runs each listed rule over values it has to accept and values it has to refuse, then checks
 * `validate` on a small form: which message a failing field gets, and that a passing field gets
 * none.
 */
import { expect, it } from "vitest";
import { rule, validationRules as rules, validate } from "./shared-validation-rules.ts";

it.each([
  ["isInt", rules.isInt(), ["007", "", null], ["7.5", "1/2", " 7"]],
  ["isReal", rules.isReal(), ["-3,25", "", "12", undefined], ["3.25", "1,2345", "a"]],
  ["onlyLetters", rules.onlyLetters(2), ["SK", "S1", "    ", null], ["SVK", "Š"]],
  ["isAlphanumericOrMinus", rules.isAlphanumericOrMinus(), ["AB-12", ""], ["ab", "A B"]],
  ["limitedLength", rules.limitedLength(4), ["1234", null], ["123"]],
  ["normalTextLimited", rules.normalTextLimited(3), ["abc", null], ["abcd"]],
  ["isDate", rules.isDate(), [new Date()], [null, "2026-01-01", new Date("x")]],
  ["isPatientCode", rules.isPatientCode(), ["BE123", "X12345-DE", "", null], ["76 02"]],
  ["required", rules.required(), ["a", 0], ["", null, "  "]],
  ["email", rules.email(), ["a@b.sk", "", null], ["a@b", "a b@c.sk"]],
])("%s", (_name, test, valid, invalid) => {
  // What the filter leaves are the values judged wrongly, so a failure names them.
  expect(valid.filter((value) => !test(value))).toEqual([]);
  expect(invalid.filter((value) => test(value))).toEqual([]);
});

it("tells the first rule that fails, in the form's own words when it has some", () => {
  const checks = { code: [rule("required", "Povinný údaj."), rule("isPatientCode")], email: [rule("email")] };
  expect(validate({ code: "", email: "x" }, checks)).toEqual({
    code: "Povinný údaj.",
    email: "Email nemá požadovaný formát",
  });
  // "a b" is not blank, so `required` holds and the second rule answers with its stock message; an
  // empty email passes.
  expect(validate({ code: "a b", email: "" }, checks)).toEqual({ code: "Nesprávny formát." });
});
