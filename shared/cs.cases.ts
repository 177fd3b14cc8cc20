/*
 * Lists arguments and expected results for the lookups of cs, many of them misses: undefined,
 * unknown codes and "constructor", which plain objects inherit and Object.hasOwn keeps from
 * counting as an entry.
 */
import { cs } from "./cs.ts";
import type { CaseTable } from "./vocabulary.cases.ts";

/**
 * The comparison behind it is strict, so a number never matches the text codes, while
 * specializaciaUmoznujePo turns 140 into "140" and finds it under ALG.
 */
function careCode(spec: unknown) {
  return cs.findTypStarostBySpec(spec as string)?.code;
}

const { defaultSectionShortcutMap } = cs;

export const csCases: CaseTable = [
  [
    cs.specializaciaUmoznujePo,
    [["046", "AGG"], true],
    [["046", "ALG"], false],
    [["46", "AGG"], false],
    [[140, "ALG"], true],
    [["046", "XXX"], false],
    [["046", "constructor"], false],
    [[undefined, "AGG"], false],
    [["046", undefined], false],
  ],
  [
    cs.convertOdbornostToPoSkratka,
    [["154"], "GIT"],
    [["329"], "HEM"],
    [["367"], "PSY"],
    [[356], "RL"],
    [["AGG"], undefined],
    [[undefined], undefined],
  ],
  [
    careCode,
    [["008"], "841"],
    [["009"], "842"],
    [["144"], "845"],
    [["032"], undefined],
    [[20], undefined],
    [[undefined], undefined],
  ],
  [
    cs.sectionCodeToShortcut,
    [[defaultSectionShortcutMap, "z-lab"], "lab"],
    [[defaultSectionShortcutMap, "lab", true], "z-lab"],
    [[defaultSectionShortcutMap, "vd"], "vd"],
    [[defaultSectionShortcutMap, "vd", true], "vd"],
    [[{ vd: "" }, "vd"], "vd"],
    [[{ vd: "d", vv: "d" }, "d", true], "vd"],
    [[{}, "constructor"], "constructor"],
    [[undefined, "vd"], "vd"],
  ],
];
