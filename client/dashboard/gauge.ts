import type { IndicatorItem } from "../../shared/types/statistics.ts";

const GREEN = "#228b22";
const RED = "#ff4500";
const BLUE = "#4488bb";

export interface Band {
  from: number;
  to: number;
  colour: string;
}

/** Where an indicator stands between its bounds, which lie at the same distance from the average. */
export function gaugeOf({ total, value, avg, break: threshold, breakDown }: IndicatorItem): {
  /** None without patients. */
  point: number | undefined;
  end: number;
  bands: Band[];
} {
  const end = 2 * avg;
  const [lower, upper] = breakDown ? [threshold, end - threshold] : [end - threshold, threshold];
  const [first, last] = breakDown ? [RED, BLUE] : [BLUE, RED];
  return {
    point: value ? Math.round((total / value) * 100) / 100 : undefined,
    end,
    bands: [
      { from: 0, to: lower, colour: first },
      { from: lower, to: upper, colour: GREEN },
      { from: upper, to: end, colour: last },
    ],
  };
}

export const CENTRE = { x: 100, y: 126 };
/** The scale is open below, by a third of the circle. */
const OPEN = 120;

/** Where a value lies on a circle around the gauge's centre, as "x,y". */
export function placeOn(radius: number, value: number, end: number): string {
  const share = Math.max(0, Math.min(1, value / end));
  const angle = ((90 + OPEN / 2 + share * (360 - OPEN)) * Math.PI) / 180;
  const [x, y] = [CENTRE.x + radius * Math.cos(angle), CENTRE.y + radius * Math.sin(angle)];
  return `${x.toFixed(2)},${y.toFixed(2)}`;
}

export function bandPath({ from, to }: Band, end: number, radius: number): string {
  const isLong = ((to - from) / end) * (360 - OPEN) > 180;
  return `M${placeOn(radius, from, end)}A${radius},${radius},0,${isLong ? 1 : 0},1,${placeOn(radius, to, end)}`;
}
