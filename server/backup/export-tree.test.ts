/*
 * Checks the paths that exported documents get, calling the naming functions directly, with no
 * database or disk. Folders and file are joined with slashes, so a single string covers the choice
 * of branch, the order of folders and the cleaning of names. The other databases and the awkward
 * names have tests of their own.
 */
import { expect, it } from "vitest";
import type { StoredDoc } from "../../lib/db/types.ts";
import { placeOf, safeName } from "./export-tree.ts";

/**
 * Local time here and in the code under test, so the time zone doesn't matter. Months count from
 * 0: day(0, 7) is 7 January 2019 and lies in 2019/0.
 */
const day = (month: number, date: number) => String(new Date(2019, month, date, 10).getTime());

it.each<[object, string | undefined]>([
  [{ _id: "_design/hr" }, undefined],
  [{ _id: day(0, 7), stackData: {} }, "cakaren/2019/0/7.json"],
  [{ _id: "dnes", stackData: null, patientId: "p1" }, "cakaren/dnes.json"],
  [{ _id: "p1", loopbackModel: "patient", code: "NOV/1" }, "pacient/NOV1/p1/pacient.json"],
  [{ _id: "p1", billTo: "25", lastName: "Nová", code: "N1" }, "pacient/N1/p1/pacient.json"],
  [{ _id: "h1", patientId: "p1", code: "", time: "2020-06-01T08:00:00Z" }, "pacient/p1/2020/h1.json"],
  [{ _id: "h1", patientId: "p1", code: "..", time: null }, "pacient/_/NaN/h1.json"],
  [{ _id: "r1", principalId: "a" }, "accounts/r1.json"],
  [{ _id: "a1", loopbackModel: "account" }, "accounts/a1.json"],
  [{ _id: "custom/patch-last" }, "ine/custompatch-last.json"],
])("the record %j lies where somebody would look for it", (doc, path) => {
  const place = placeOf("ambdata", doc as StoredDoc);
  expect(place && [...place.folders, place.file].join("/")).toBe(path);
});

it("spreads other databases over folders, with their design documents", () => {
  const { folders, file } = placeOf("amb-users", { _id: "_design/a" } as StoredDoc)!;
  // The MD5 digest of "_designa".
  expect([folders.join(""), file]).toEqual(["7cc29c887ee5949097f4c438f1183122", "_designa"]);
  // The join above hides the grouping: 32 hex digits make eight folders of four.
  expect(folders).toHaveLength(8);
});

it("makes names that every system takes", () => {
  const names = ['a:b*c?"d', "nul", "COM1.txt", "x. .", "", "ľ".repeat(300)].map(safeName);
  expect(names).toEqual(["abcd", "_nul", "_COM1.txt", "x", "_", "ľ".repeat(60)]);
});
