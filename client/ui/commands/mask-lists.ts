/** The history mask as the panel writes it: five lists of section shortcuts, which this workstation remembers. */
import type { SectionMask } from "../../../lib/qzeditors/data/masks.ts";
import { getOlvaSections } from "../../../lib/qzeditors/olva-setup/index.ts";
import { sectionCodeToShortcut } from "../../../shared/cs.ts";
import { Store } from "../features/store-adaptor.ts";
import { selMaskPanel, showMaskPanel, toggleMaskPanelModes } from "../reducers/app.ts";
import { selCurrentUserSectionShortcutMap } from "../reducers/current-user.ts";
import { redDetailChangeMask, selCurrentDetailState } from "../reducers/detail.ts";
import { selCurrentPatientId } from "../reducers/patient.ts";

/**
 * One list of the panel: a section named in it gets `value` under `setting`. Two lists share
 * `priority` and differ only in the sign.
 */
interface MaskList {
  key: string;
  label: string;
  setting: "hide" | "hideEmpty" | "collapse" | "priority";
  value: true | 1 | -1;
}

/** What is both important and unimportant ends unimportant. */
export const maskLists: readonly MaskList[] = [
  { key: "hide", label: "Skry:", setting: "hide", value: true },
  { key: "hideEmpty", label: "Prázdne:", setting: "hideEmpty", value: true },
  { key: "collapse", label: "Zbalené:", setting: "collapse", value: true },
  { key: "important", label: "Dôležité:", setting: "priority", value: 1 },
  { key: "notImportant", label: "Nedôležité:", setting: "priority", value: -1 },
];
export type MaskTexts = { [key: string]: string };

const state = () => Store.instance.getState();
const shortcuts = () => selCurrentUserSectionShortcutMap(state());
export const shortcutOf = (code: string): string => sectionCodeToShortcut(shortcuts(), code);

interface Taken {
  code: string;
  condition?: { [name: string]: string };
}

/** A shortcut or code, "*", or a section with a condition: "lv.typ=GLU". */
function readEntry(entry: string): Taken | undefined {
  // With `true` the translation runs from shortcut to code. The result counts only if such a
  // section exists, so a mistyped name gives undefined and the entry is dropped.
  const find = (name: string): string | undefined => {
    const code = sectionCodeToShortcut(shortcuts(), name.trim(), true);
    return getOlvaSections().some((section) => section.code === code) ? code : undefined;
  };
  const code = entry === "*" ? entry : find(entry);
  if (code) return { code };
  // Splits at the first dot and the first equals sign after it: "lv.typ=GLU" gives section "lv",
  // name "typ" and value "GLU". Further equals signs stay in the value.
  const [, section = "", name = "", value = ""] = /^([^.]*)\.([^=]*)=(.*)$/s.exec(entry) ?? [];
  const conditioned = find(section);
  return conditioned ? { code: conditioned, condition: { [name.trim()]: value.trim() } } : undefined;
}

export function readMaskTexts(texts: MaskTexts): SectionMask {
  const mask: SectionMask = {};
  // The order of `maskLists` decides: "dg" in both lists of importance first gets 1, then -1.
  for (const { key, setting, value } of maskLists) {
    for (const entry of (texts[key] ?? "").split(",")) {
      const taken = entry.trim() ? readEntry(entry.trim()) : undefined;
      if (!taken) continue;
      // The last entry for a section and setting wins, its condition included. After
      // "lv.typ=GLU,lv" the section is hidden without condition, while conditions of its other
      // settings stay.
      const { [setting]: _, ...others } = mask[taken.code]?.cond ?? {};
      const cond = taken.condition ? { ...others, [setting]: taken.condition } : others;
      const { cond: __, ...settings } = mask[taken.code] ?? {};
      mask[taken.code] = { ...settings, [setting]: value, ...(Object.keys(cond).length > 0 && { cond }) };
    }
  }
  return mask;
}

export function maskTexts(mask: SectionMask): MaskTexts {
  const entriesOf = ({ setting, value }: MaskList): string[] =>
    Object.entries(mask).flatMap(([code, settings]) => {
      const own = settings[setting] ?? 0;
      // Priorities are compared by sign, so 5 is listed as important like 1, and 0 is in neither
      // list.
      const isListed = typeof value === "number" ? Math.sign(Number(own)) === value : own;
      if (!isListed) return [];
      const conditions = Object.entries(settings.cond?.[setting] ?? {}).map(([name, is]) => `${name}=${is}`);
      const name = code === "*" ? code : shortcutOf(code);
      return [conditions.length ? `${name}.${conditions.join("&&")}` : name];
    });
  return Object.fromEntries(maskLists.map((list) => [list.key, entriesOf(list).join(",")]));
}

const storageKey = "mask";

export function rememberMask(mask: SectionMask): void {
  // The mask of a question is passing and must not replace the doctor's own. It is known by
  // identity: an equal copy would be stored.
  if (mask !== question?.mask) localStorage.setItem(storageKey, JSON.stringify(maskTexts(mask)));
}

/**
 * Nothing stored, a stored null and unreadable JSON all give empty lists, so a damaged entry
 * doesn't stop the history.
 */
function rememberedTexts(): MaskTexts {
  try {
    return (JSON.parse(localStorage.getItem(storageKey) ?? "{}") as MaskTexts | null) ?? {};
  } catch {
    return {};
  }
}

export function changeMask(mask: SectionMask): void {
  rememberMask(mask);
  Store.instance.dispatch(redDetailChangeMask(mask));
}

const maskInUse = () => selCurrentDetailState(state()).get("mask") as SectionMask;

/** The mask in use. After a restart it is the last one that was, whoever had set it. */
export function currentMask(): SectionMask {
  // More than a getter: a mask in use is stored on the way, and an empty one is replaced in the
  // store by the remembered one.
  const mask = maskInUse();
  if (Object.keys(mask).length > 0) {
    rememberMask(mask);
    return mask;
  }
  const remembered = readMaskTexts(rememberedTexts());
  if (Object.keys(remembered).length > 0) changeMask(remembered);
  return remembered;
}

/** A mask that shows one thing in one patient's history, and what the doctor had before it. */
interface Question {
  mask: SectionMask;
  patientId: string | null;
  before: { mask: SectionMask; panel: ReturnType<typeof selMaskPanel> };
}
let question: Question | undefined;

/** For the open patient alone: the history of the next one is shown as it was before. */
export function askHistory(mask: SectionMask): void {
  // A second question while the first still shows keeps the first `before`, else the first
  // question would pass for the doctor's mask. If he has changed the mask since, his new state is
  // taken.
  const isAsking = question !== undefined && maskInUse() === question.mask;
  const before = isAsking ? question!.before : { mask: currentMask(), panel: selMaskPanel(state()) };
  // One subscription serves successive questions, since it reads `question` afresh. It has to be
  // asked before `question` is set.
  if (!question) followPatient();
  question = { mask, patientId: selCurrentPatientId(state()), before };
  const { instance } = Store;
  instance.dispatch(showMaskPanel());
  instance.dispatch(toggleMaskPanelModes("notEmpty"));
  instance.dispatch(redDetailChangeMask(mask));
}

function followPatient(): void {
  const { instance } = Store;
  const stop = instance.subscribe(() => {
    const patientId = selCurrentPatientId(state());
    // Closing the patient isn't a change to another: without an id the question goes on waiting.
    if (!question || !patientId || patientId === question.patientId) return;
    stop();
    const { mask, before } = question;
    // Cleared before the mask is put back, so that `rememberMask` no longer sees a question and
    // the next `askHistory` subscribes again.
    question = undefined;
    // A mask that the doctor has chosen since is his own.
    if (maskInUse() !== mask) return;
    instance.dispatch(showMaskPanel(before.panel.open));
    instance.dispatch(toggleMaskPanelModes(before.panel.mode));
    changeMask(before.mask);
  });
}
