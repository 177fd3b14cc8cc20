/*
 * Adapts the general code list to drugs in three ways: which fields a hint can ask for, how a
 * number in a query may be read, and which fields the line of properties and the detail show. The
 * values come from each item's ids and props.
 */
import { CodeList, type Hints } from "../code-list.ts";
import type { NumberMeaning } from "../conditions.ts";
import { lastUse, render, yesNo } from "../rendering.ts";

/**
 * Dotted paths for the rendering; the hints read the same objects directly.
 */
const props = "payloadSlim.props";
const ids = "payloadSlim.ids";

/** Drugs. */
export class Liek extends CodeList {
  /**
   * Props may be absent, ids may not. Without props amb still gives 0, because the text
   * "undefined" is neither "A" nor "AS".
   */
  protected override readonly hints: Hints = {
    atc: ({ payloadSlim }) => payloadSlim.ids["atc"],
    ul: ({ payloadSlim }) => payloadSlim.ids["ul"],
    gn: ({ payloadSlim }) => payloadSlim.props?.["gp"],
    indi: ({ payloadSlim }) => payloadSlim.props?.["io"],
    uhr: ({ payloadSlim }) => payloadSlim.props?.["spUhr"],
    ol: ({ payloadSlim }) => payloadSlim.props?.["ol"],
    kat: ({ payloadSlim }) => payloadSlim.props?.["vnl"],
    /** Given in the surgery and paid apart from it. */
    amb: ({ payloadSlim }) => (["A", "AS"].includes(String(payloadSlim.props?.["spUhr"])) ? 1 : 0),
  };

  /**
   * Each function gives one reading of the typed text. For 100 these are the exact "100", a number
   * starting with 100, and the exact "100" listed with "100x".
   */
  protected override readonly numberMeanings: readonly NumberMeaning[] = [
    // The strength.
    (text) => [{ text, exact: true }],
    // Its beginning: whoever has typed "40" so far may want 400.
    (text) => [{ text, isNumber: true }],
    // The package: "100x5".
    (text) => [{ text, exact: true }, { text: `${text}x` }],
  ];

  protected override readonly options = {
    props: render({
      ...lastUse,
      [`${props}.dpl`]: "doplatok €",
      [`${props}.uzp_1zvj`]: "hradí poisťovňa €",
      [`${props}.spUhr`]: "úhrada",
      [`${props}.po`]: "predpisuje",
      [`${props}.io`]: "indikačné obmedzenie",
    }),
    detail: render(
      {
        displayName: "názov",
        displayCode1: "kód",
        [`${ids}.ul`]: "účinná látka",
        [`${ids}.atc`]: "ATC",
        [`${props}.atcName`]: "skupina",
        [`${ids}.sp`]: { label: "spôsob podania", labelAbove: "Podávanie" },
        [`${ids}.f`]: "lieková forma",
        [`${props}.cena`]: { label: "cena €", labelAbove: "Úhrada" },
        [`${props}.uzp_1zvj`]: "hradí poisťovňa €",
        [`${props}.dpl`]: "doplatok €",
        [`${props}.spUhr`]: "spôsob úhrady",
        [`${props}.vnl`]: "kategorizácia",
        [`${props}.gp`]: { ...yesNo("generický predpis"), labelAbove: "Predpisovanie" },
        [`${props}.po`]: "preskripčné obmedzenie",
        [`${props}.io`]: "indikačné obmedzenie",
      },
      "Liek",
    ),
  };
}
