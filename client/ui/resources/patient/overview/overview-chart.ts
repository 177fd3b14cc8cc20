/** The first columns of an overview table as lines over the same dates. */
import uPlot from "uplot";
import "uplot/dist/uPlot.min.css";
import { escapeHtml } from "../../../../../shared/html-text.ts";
import type { Table } from "./overview-tables.ts";

/** More lines than these can't be told apart. */
const MOST_LINES = 10;
/** Neighbours differ in more than their colours. */
const dashes = [[], [9, 5], [2, 4]];
const HEIGHT = 260;

/** A canvas knows no variables of the style sheets. */
function readValues() {
  // Read each time a chart is drawn; a chart that is already there keeps the colours it was given.
  const style = getComputedStyle(document.documentElement);
  const value = (name: string): string => style.getPropertyValue(name).trim();
  return {
    colours: Array.from({ length: MOST_LINES }, (_, place) => value(`--series-${place + 1}`)),
    text: value("--text"),
    line: value("--line"),
    font: `${value("--size-small")} ${value("--font")}`,
  };
}

/** Names the values at the date under the pointer. */
function tooltip(dates: readonly string[], colours: readonly string[]): uPlot.Plugin {
  const box = document.createElement("div");
  box.className = "overview-tooltip";
  return {
    hooks: {
      // The box goes into the plotting area, from whose left edge the cursor's position is
      // measured as well, so both use the same origin.
      init: ({ over }) => {
        over.append(box);
      },
      setCursor: ({ cursor: { idx, left = 0 }, data, series, over }) => {
        // Without an index the pointer is at no date, and the box is hidden before anything is
        // looked up.
        box.hidden = idx === null || idx === undefined;
        if (idx === null || idx === undefined) return;
        // Series 0 holds the places of the dates, so colours are shifted by one. Lines switched
        // off in the legend and tests without a value at this date are left out; a value of 0
        // stays, since only null and undefined are checked.
        const rows = series.flatMap(({ label, show }, place) => {
          const value = data[place]?.[idx];
          const colour = `<i style="background:${colours[place - 1]}"></i>`;
          return place > 0 && show && value !== null && value !== undefined
            ? `<div>${colour}${escapeHtml(label)} <b>${String(value).replace(".", ",")}</b></div>`
            : [];
        });
        box.innerHTML = `<b>${dates[idx]}</b>${rows.join("")}`;
        // In the right half the box hangs by its right edge and grows towards the middle. In a
        // width of 600, a pointer at 400 gives right 212px, one at 100 gives left 112px. The other
        // side is emptied, or the last position would still hold.
        const isRight = left > over.clientWidth / 2;
        box.style.left = isRight ? "" : `${left + 12}px`;
        box.style.right = isRight ? `${over.clientWidth - left + 12}px` : "";
      },
    },
  };
}

/** Draws into the element, in its width. Gives back how to take the chart away. */
export function drawChart(element: HTMLElement, { head, body }: Table): () => void {
  const { colours, text, line, font } = readValues();
  const axis = { font, stroke: text, grid: { stroke: line, width: 1 }, ticks: { stroke: line, width: 1 } };
  // The table has the newest row first, while uPlot needs ascending x values. The copy keeps the
  // table's own order untouched.
  const rows = [...body].reverse();
  const dates = rows.map(([date]) => date?.value ?? "");
  const columns = head.slice(1, 1 + MOST_LINES);
  const legend = document.createElement("div");
  legend.className = "overview-legend";
  element.append(legend);
  const chart = new uPlot(
    {
      width: element.clientWidth,
      height: HEIGHT,
      plugins: [tooltip(dates, colours)],
      legend: { live: false, mount: (_chart, list) => legend.append(list) },
      scales: { x: { time: false, range: (_chart, min, max) => [min - 0.5, max + 0.5] } },
      axes: [
        {
          ...axis,
          incrs: [1, 2, 5, 10, 20, 50, 100, 200, 500],
          space: 70,
          // The x values are the rows' places 0, 1, 2, so dates stand at equal distances however
          // far apart they are. Ticks are turned back into dates here; one beyond the rows stays
          // blank.
          values: (_chart, places) => places.map((place) => dates[place] ?? ""),
        },
        { ...axis, values: (_chart, values) => values.map((value) => String(value).replace(".", ",")) },
      ],
      series: [
        {},
        ...columns.map(({ label }, place) => ({
          label,
          stroke: colours[place]!,
          width: 2,
          dash: dashes[place % dashes.length]!,
          spanGaps: true,
          points: { show: true, size: 5 },
        })),
      ],
    },
    [
      rows.map((_row, place) => place),
      ...columns.map((_column, place) => rows.map((row) => row[place + 1]?.number ?? null)),
    ],
    element,
  );
  // The legend was mounted outside the chart's own element, so it has to be removed separately.
  return () => {
    chart.destroy();
    legend.remove();
  };
}
