/*
 * Sends rows through buildRawPivot and renderFromRawPivot with two grouping levels and two data
 * columns, then compares the HTML row by row. The rows are given unsorted, so the expected lines
 * pin the order as well as the sums.
 */
import { expect, test } from "vitest";
import { buildRawPivot, type PivotGrouping, renderFromRawPivot } from "./pivot.ts";

interface Row {
  zp: string;
  item?: string;
  sum: number | string;
}

/**
 * Both levels use this, so a row adds the same two cells to its insurer's entry and to its item's.
 */
const getData = ({ sum, item }: Row) => [
  { op: "add" as const, v: sum },
  { op: "distinct" as const, v: item ?? "-" },
];
const groupings: PivotGrouping<Row>[] = [
  { header: "poisťovňa", test: ({ zp }) => zp, label: ({ zp }) => zp, getData },
  { header: "položka", test: ({ item }) => item, label: ({ item }) => item ?? "?", getData },
];

test("each level sums its rows, shows its own label and comes before what is below it", async () => {
  const rows: Row[] = [
    { zp: "27", item: "<b>EKG & iné", sum: 1 },
    { zp: "25", item: "výkon dlhého mena", sum: 0.1 },
    { zp: "25", item: "EKG", sum: "0.20" },
    { zp: "25", sum: 3 },
  ];
  const html = renderFromRawPivot(await buildRawPivot(rows, groupings), groupings, [
    { label: "suma", cellRenderer: (sum) => Number(sum).toFixed(2) },
    { label: "názvy" },
  ]);
  // The row's class becomes the first element. Splitting leaves an empty text after the last
  // closing tag, which slice drops.
  const lines = [...html.matchAll(/<tr class="(\w*)">(.*?)<\/tr>/g)].map(([, type, cells = ""]) => [
    type,
    ...cells
      .replace(/<td class="(?:debug)?">/g, "")
      .split("</td>")
      .slice(0, -1),
  ]);
  // Keys are padded to ten characters: "EKG" gets seven blanks, "unknown" three and the long name
  // none, hence their order under 25. Its sum is 0.1 + "0.20" + 3 = 3.30.
  expect(lines).toEqual([
    ["header", "poisťovňa", "položka", "suma", "názvy"],
    ["", "25", "", "3.30", "výkon dlhého mena,EKG,-"],
    ["", "", "EKG", "0.20", "EKG"],
    // Without a key it counts under "unknown", not once more for the insurer.
    ["", "", "?", "3.00", "-"],
    ["", "", "výkon dlhého mena", "0.10", "výkon dlhého mena"],
    ["", "27", "", "1.00", "&lt;b&gt;EKG &amp; iné"],
    ["", "", "&lt;b&gt;EKG &amp; iné", "1.00", "&lt;b&gt;EKG &amp; iné"],
  ]);
  expect(html).toMatch(/^<table class="pivot"><tr class="header"><td class="">poisťovňa<\/td>/);
  expect(html).toMatch(/<td class="debug">[^<]*<\/td><\/tr><\/table>$/);
});
