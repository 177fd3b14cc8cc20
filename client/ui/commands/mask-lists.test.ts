/*
 * Checks the way of a history mask from written lists to the mask object and back, and its return
 * from local storage. The tests run against a real reducer with a logged-in user, since the
 * functions take their shortcuts and the current mask from the shared store.
 */
import { legacy_createStore } from "redux";
import { beforeAll, expect, it, vi } from "vitest";
import type { SectionMask } from "../../../lib/qzeditors/data/masks.ts";
import { Store } from "../features/store-adaptor.ts";
import { cuLoaded } from "../reducers/current-user.ts";
import { redDetailChangeMask } from "../reducers/detail.ts";
import { rootReducer } from "../reducers/index.ts";
import { currentMask, type MaskTexts, maskTexts, readMaskTexts } from "./mask-lists.ts";

// The shortcuts differ from the codes, `dg` for `vd` and `lab` for `lv`, so a missed translation
// shows.
beforeAll(() => {
  Store.configure({ store: legacy_createStore(rootReducer as never) as never });
  const info = { name: "Ambulancia", pzs: { sectionShortcutMap: { vd: "dg", lv: "lab" } } };
  const user = {
    id: "a",
    userName: "doktor",
    identities: { "A@P": { roles: [], info } },
    prefs: {},
    ci: "A@P",
  };
  Store.instance.dispatch(cuLoaded({ user } as never));
});

const glucose = { typ: "GLU" };
it.each<[MaskTexts, SectionMask, MaskTexts]>([
  [
    { hide: " * , vd,r, nezmysel,", collapse: "dg" },
    { "*": { hide: true }, vd: { hide: true, collapse: true }, r: { hide: true } },
    { hide: "*,dg,r", collapse: "dg" },
  ],
  [
    { important: "dg,r", notImportant: "dg" },
    { vd: { priority: -1 }, r: { priority: 1 } },
    { important: "r", notImportant: "dg" },
  ],
  [
    { hide: "lab.typ = GLU, x.typ=GLU", important: "lv" },
    { lv: { hide: true, cond: { hide: glucose }, priority: 1 } },
    { hide: "lab.typ=GLU", important: "lab" },
  ],
  [{ hide: "lv.typ=GLU,lv" }, { lv: { hide: true } }, { hide: "lab" }],
])("%j", (written, mask, shown) => {
  // The texts that come back are the tidied form, not the written one: the unknown `nezmysel`,
  // blanks and empty entries are gone.
  expect(readMaskTexts(written)).toEqual(mask);
  const empty = { hide: "", hideEmpty: "", collapse: "", important: "", notImportant: "" };
  expect(maskTexts(mask)).toEqual({ ...empty, ...shown });
});

it("has the last mask again after a restart, also one that the panel did not set", () => {
  const kept = new Map<string, string>();
  // A map takes the place of the browser's storage and outlasts the emptied mask below.
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  });
  const mask = { "*": { hide: true }, vd: { hide: true } } as const;
  Store.instance.dispatch(redDetailChangeMask(mask));
  expect(currentMask()).toEqual(mask);
  // An empty mask stands for the restart. The first `currentMask` has stored the lists, and the
  // second has to read them back.
  Store.instance.dispatch(redDetailChangeMask({}));
  expect(currentMask()).toEqual(mask);
  vi.unstubAllGlobals();
});
