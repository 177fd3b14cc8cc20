/*
 * Checks that sections can be added to a stored record from outside the editor, and that
 * recommendations in it can be replaced. The append tests start from one small shared record and
 * look at the numbering, the stored values and which fields survive. They run the real section
 * definitions, so a change in the catalogue can make them fail.
 */
import { applyMiddleware, legacy_createStore } from "redux";
import { expect, it } from "vitest";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import { rootReducer } from "../reducers/index.ts";
import {
  appendObj,
  appendPreukazTrvaniaPn,
  appendXPN,
  appendXR,
  updateRecommendation,
} from "./append-sections.ts";

/**
 * The highest id is 4 and the highest order 2, so the first section added gets 5 and 3; the
 * numbers expected below rest on this.
 */
const text = {
  z: [{ id: 4, order: 2, props: { type: "z" }, value: { z: { value: "x" } } }],
  _: {},
} as DekurzJSON;

it("puts new sections behind what the record holds, each with its own values", () => {
  // The inner call runs first, which gives the sick leaves ids 5 and 6 and the cancellations 7 and
  // 8. The barcodes cover both accepted forms, a plain string and an object with a flag.
  const content = appendXR(appendXPN(text, ["A1", "A2"]), ["111", { barcode: "222", opakovany: true }]);
  // The record passed in must stay untouched, since the functions return a new one.
  expect(text["xpn"]).toBeUndefined();
  expect(content["xpn"]).toMatchObject([
    { id: 5, order: 3, value: { id: { value: "A1" } } },
    { id: 6, order: 4, value: { id: { value: "A2" } } },
  ]);
  expect(content["xr"]).toMatchObject([
    { id: 7, order: 5, value: { barcode: { value: "111" } } },
    { id: 8, order: 6, value: { barcode: { value: "222", props: { propOpakovany: "true" } } } },
  ]);
});

it("certifies a sick leave without stating a change of its diagnosis", () => {
  const content = appendPreukazTrvaniaPn(text, ["A1"], "71.TDPN");
  const [certificate] = content["t-preukaz-trvania-dpn"]!;
  // Comparing the full list of keys also proves that fields which the editor would hide are gone.
  expect(Object.keys(certificate!.value)).toEqual(["id", "praceneschopny_do", "zmena_diagnozy"]);
  // The certificate takes order 3, so its procedure follows with 4.
  expect(content["vv"]).toMatchObject([{ order: 4, value: { id: { value: "71.TDPN" } } }]);
});

it("makes a section of an appointment, which finds it again", () => {
  // Needed before appendObj, which reads the user, the appointment types and the calendars from
  // the store.
  Store.configure({ store: legacy_createStore(rootReducer as never, applyMiddleware()) as never });
  const appointment = { type: "K", start: "2026-03-05T08:00:00+01:00", end: "2026-03-05T08:15:00+01:00" };
  const [section] = appendObj(text, appointment)["obj"] ?? [];
  // The appointment has no ref, so this id does not come from the caller.
  expect(section?.props.objId).toBeTruthy();
  // 08:00 to 08:15 is 900,000 ms, divided by 60,000 gives 15, stored as text.
  expect(section?.value["duration"]?.value).toBe("15");
  expect(section?.value["type"]?.props).toMatchObject({ propValue: "K" });
});

it("changes what one doctor recommended, and nobody else's", () => {
  const section = (id: string) => ({ value: { recommendedBy: { value: id, props: { id } } } });
  const content = { r: [section("1"), section("2")] } as unknown as DekurzJSON;
  const newData = { recommendedBy: { value: "new" }, recommendedDate: { value: "d" } };
  // The doctor is matched by ids.id alone; the empty value plays no part.
  const originalData = { recommendedBy: { value: "", ids: { id: "1" } } };
  const { r } = updateRecommendation(content, { newData, originalData });
  expect(r?.map(({ value }) => value["recommendedBy"]?.value)).toEqual(["new", "2"]);
});
