import { dispensaryReminders } from "./dispensary.ts";

const td = ["I10*", "I11*"];

export const hypertenzia = dispensaryReminders({
  key: "hypertenzia",
  td,
  label: "HYPER",
  labelMimo: "HYPER - Disp. mimo",
  rules: {
    24: [{ vv: ["10"], vd: td, months: 6 }],
    25: [
      { vv: ["H0004"], vd: td, months: 12, stop: true },
      { vv: ["H0003"], vd: td, months: 24 },
    ],
    27: [{ vv: ["10"], vd: [...td, "E78*", "E66*"], months: 6 }],
  },
});
