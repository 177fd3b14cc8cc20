/*
 * Runs `checkHrDialog` against a started UI store and checks its two sources of findings: the
 * validators chosen by the user's identity, and the extra checks that run at a closing. Each test
 * first sets the identity with `workAs`, then passes a record through `check` and compares the
 * texts of the errors. The prompt is replaced by a stub that notes its model and answers as
 * cancelled, so whatever has errors comes back unconfirmed.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Hr } from "../../../shared/types/record.ts";
import { content, r, type SectionDraft, section, td } from "../../../test/builders.ts";
import { Workflows } from "../../../test/workflows.ts";
import type { PromptModel } from "../libs/prompt.ts";
import { cuUpdated, selCurrentUser } from "../reducers/current-user.ts";
import { checkHrDialog } from "./check-hr-dialog.ts";

/**
 * `vi.mock` is moved above the imports, so the array its factory uses has to be hoisted too.
 */
const asked = vi.hoisted(() => [] as PromptModel[]);
vi.mock("../libs/prompt.ts", () => ({
  prompt: async (model: PromptModel) => {
    asked.push(model);
    return { wasCancelled: true };
  },
}));

/**
 * Started anew for each test, so an identity set by one doesn't reach the next.
 */
let ui: Workflows;
/** The identity of the user, with its own validators when some are given. */
const workAs = (specialization: string, validators?: object, care?: number) => {
  const user = selCurrentUser(ui.state)!;
  // The validators are filed under `examination`, so they replace the plan for records of that
  // type and no other.
  const config = validators ? { _validators: { examination: validators } } : {};
  const identity = { roles: [], info: { specialization, config, care } };
  ui.dispatch(cuUpdated({ user: { ...user, identities: { [user.ci]: identity } } }));
};
/**
 * Without sections, so a rule that wants something in the record has nothing to find.
 */
const visit: Hr = { id: "h", type: "examination", billTo: "25", time: new Date().toISOString(), data: {} };
const check = async (record: Hr = visit, isClosing = false) => {
  const patient = { code: "7602161237", rc: "7602161237", billTo: "25" };
  return checkHrDialog(patient, record, null, isClosing);
};

beforeEach(async () => {
  asked.length = 0;
  ui = await new Workflows().start();
});
afterEach(() => ui.stop());

describe("checking a record", () => {
  it("goes by the doctor's specialisation, and by the kind of record", async () => {
    workAs("020");
    const { errors } = await check();
    expect(errors.map(({ text }) => text).join()).toContain("chýba vykázaný výkon");
    // No findings means no prompt: the result is confirmed at once and a message is shown instead.
    // The check above had errors and left none, hence the single message below.
    expect(await check({ ...visit, type: "default" })).toEqual({ confirmed: true, errors: [] });
    expect(ui.messages()).toEqual(["Záznam o vyšetrení je valídny."]);
  });

  it("asks every specialist for the referral, also one whose field has no rules of its own", async () => {
    const errorsAs = async (care?: number, validators?: object) => {
      workAs("004", validators, care);
      // The same followed diagnosis goes through every variant, so the differences come from
      // `care` and the validators alone.
      const followed = td("G40", { dispenzarizacia: ["áno", { propValue: 1 }] });
      return (await check({ ...visit, data: content(followed) })).errors.map(({ text }) => text);
    };
    const own = { validateVysetrenieTdDisperzacia: {} };
    const notHis = expect.stringContaining("disperzácia nie je možná");
    const usual = await errorsAs();
    expect(usual).not.toContain("chýba sekcia OD");
    const specialist = await errorsAs(5);
    // The specialist's rule comes after the usual ones: the first `usual.length` texts agree, and
    // the referral stands right behind them.
    expect(specialist.slice(0, usual.length)).toEqual(usual);
    expect(specialist[usual.length]).toBe("chýba sekcia OD");
    expect(specialist).not.toContainEqual(notHis);
    // One's own validators also get `isSpecialist` in their options: the same rule complains with
    // care 1 and is silent with 5.
    expect([await errorsAs(1, own), await errorsAs(5, own)]).toEqual([
      expect.arrayContaining([notHis]),
      expect.not.arrayContaining([notHis]),
    ]);
  });

  it("uses the identity's own validators instead, those that exist and are on", async () => {
    const off = { enabled: false };
    // Nothing is left to run: one is switched off, one is unknown, and `toString` exists only as
    // an inherited property, which `Object.hasOwn` turns away.
    workAs("020", { validateVvEmpty: off, neznamy: {}, toString: {} });
    expect((await check()).errors).toEqual([]);
    workAs("020", { validateVvEmpty: {} });
    expect((await check()).errors).toHaveLength(1);
  });

  it("warns at a closing that cancels a prescription of the same visit and sends no new one", async () => {
    // An unknown validator still counts as a list of one's own, so the usual plan is dropped and
    // just the closing checks can speak.
    workAs("020", { neznamy: {} });
    const registered = r("Perinin <5>", "1-0-0", { status: "1", barcode: "250001" });
    // The space before the barcode must not keep the cancellation from matching its prescription.
    const cancelled = [registered, section("xr", { barcode: " 250001" })];
    const closing = async (...sections: SectionDraft[]) =>
      (await check({ ...visit, data: content(...sections) }, true)).errors.map(({ text }) => text);
    const warning = expect.stringMatching(/stornuje predpis .*Perinin &lt;5&gt;.* nový neodošle/);
    expect(await closing(...cancelled)).toEqual([warning]);
    // Others are none in its place; nor is one that has been sent.
    const others = [r("Ibalin"), r("Perinin <5>", "", { status: "2" })];
    expect(await closing(...cancelled, ...others)).toEqual([warning]);
    // A prescription of the same name without a barcode, not yet sent, goes out with this closing,
    // so nothing is lost.
    expect(await closing(...cancelled, r("Perinin <5>", "1-1-1"))).toEqual([]);
    expect(await closing(registered, section("xr", { barcode: "250002" }))).toEqual([]);
    // The same sections give no warning when the record is merely checked, not closed.
    expect((await check({ ...visit, data: content(...cancelled) })).errors).toEqual([]);
  });

  it("warns at a closing of a cancellation that names no prescription", async () => {
    workAs("020", { neznamy: {} });
    // One cancellation without a barcode is enough for the warning, even beside a proper one;
    // markup such as `<br>` counts as empty.
    const data = content(section("xr", { barcode: "<br>" }), section("xr", { barcode: "250001" }));
    const { errors } = await check({ ...visit, data }, true);
    expect(errors).toEqual([{ text: expect.stringMatching(/^Storno bez čiarového kódu/) }]);
  });

  it("warns at a closing of a prescription of no packages", async () => {
    workAs("020", { neznamy: {} });
    // Only the first is reported: an empty count stands for 1, and a prescription that has its
    // barcode is passed over.
    const data = content(
      r("Perinin <5>", "1-0-1", { qty: "0" }),
      r("Ibalin", "", { qty: "" }),
      r("Paralen", "", { qty: "0", barcode: "250001" }),
    );
    const { errors } = await check({ ...visit, data }, true);
    expect(errors).toEqual([{ text: expect.stringMatching(/^Predpis .*Perinin &lt;5&gt; má počet 0/) }]);
  });

  it("warns at a closing of a given drug of which nothing is claimed", async () => {
    workAs("020", { neznamy: {} });
    const given = (id: string, fields = {}) => section("pl", { id, ...fields });
    // Zero and a missing amount get different texts, 80 passes, and the entry without a name is
    // skipped whatever its amount.
    const data = content(
      given("Mesocain <5>", { qty: "0" }),
      given("Ondansetron", { qty: "<br>" }),
      given("Scanlux"),
      given("Aranesp", { qty: "80" }),
      given("", { qty: "0" }),
    );
    const { errors } = await check({ ...visit, data }, true);
    expect(errors.map(({ text }) => text)).toEqual([
      "Podaný liek Mesocain &lt;5&gt; má množstvo 0. Opravte ho.",
      "Podaný liek Ondansetron nemá množstvo. Doplňte ho.",
      "Podaný liek Scanlux nemá množstvo. Doplňte ho.",
    ]);
  });

  it("warns at a closing of an accounting document without a number, and of one for nobody", async () => {
    workAs("020");
    const errorsOf = async (cs: string, ...customers: string[]) => {
      const data = content(
        section("doklad", { cs }),
        ...customers.map((nazov) => section("subjekt", { nazov, mesto: "Zvolen" })),
      );
      const { errors } = await check({ ...visit, type: "accounting-document", data }, true);
      return errors.map(({ text }) => text);
    };
    const unnumbered = 'Doklad nemá číslo. Dostane ho v poli "číslo" klávesom F2.';
    const forNobody = 'Doklad nemá odberateľa. Doplňte ho v sekcii Subjekt do poľa "názov".';
    expect(await errorsOf("<br>", "Pekáreň")).toEqual([unnumbered]);
    expect(await errorsOf("20270001", "Pekáreň")).toEqual([]);
    expect(await errorsOf("20270001", "<br>")).toEqual([forNobody]);
    // With both missing, the texts follow the order of `closingChecks`.
    expect(await errorsOf("")).toEqual([unnumbered, forNobody]);
    const visitWithoutCustomer = await check({ ...visit, type: "default" }, true);
    expect(visitWithoutCustomer.errors).toEqual([]);
  });

  it("lets the user go back only from a closing", async () => {
    workAs("020", { validateVvEmpty: { enabled: true } });
    expect((await check(visit, true)).confirmed).toBe(false);
    await check();
    // Both checks find an error and ask, but the second is no closing: its prompt has no cancel
    // button and another label.
    expect(asked.map(({ hasCancel, okText }) => [hasCancel, okText])).toEqual([
      [true, "Pokračovať"],
      [false, "Potvrdiť"],
    ]);
  });
});
