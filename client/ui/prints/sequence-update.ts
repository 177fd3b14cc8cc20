/** Takes document numbers, for papers that are written by hand. */
import { elementsIn } from "../../../lib/qzeditors/dom.ts";
import { type Field, FieldDate, FieldLabel, FieldList, FieldN } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { buildSequenceDef } from "../../../shared/clever-sequence.ts";
import { htmlToText, textToValue } from "../../../shared/html-text.ts";
import { asText } from "../../../shared/scalar.ts";
import type { IssuedNumbers } from "../../../shared/types/print-lists.ts";
import { Busy } from "../commands/busy.ts";
import { Store } from "../features/store-adaptor.ts";
import { UiError } from "../libs/ui-error.ts";
import { selCurrentPzsSequences } from "../reducers/current-user.ts";
import { fetchSequence, postSequence } from "../sagas/apis/hx-doklad.ts";
import type { PrintDefinition, PrintSearchItem } from "./definition.ts";
import { chosenDay } from "./list-options.ts";
import { askAnew, optionsForm } from "./options-form.ts";
import type { ConfiguratorForm } from "./print-configurator.ts";
import { getNoCopies, SavedSettings, savedSettings } from "./saved-settings.ts";

/**
 * An empty pattern or a null date means that nothing was chosen, and both users of this check for
 * it before they ask the server. A start of 0 stands for none given.
 */
interface ChosenSequence {
  pattern: string;
  start: number;
  date: string | null;
}
/**
 * The id of a list entry goes first, and the text of the field steps in when there is none, as the
 * list lets the user type his own. The result is cut at commas: "AB,12" gives the pattern "AB" and
 * the start 12, "AB" alone gives the start 0, and so does a start that is no number.
 */
function chosenSequence(settings: SavedSettings): ChosenSequence {
  const sequence = asText(settings.chosen("ciselnyRad")) || settings.shown("ciselnyRad", "");
  const [pattern = "", start] = sequence.split(",");
  return { pattern, start: Number(start) || 0, date: chosenDay(settings, "date", "print") };
}

/** It stays free. Nothing while nobody can tell. */
async function nextNumber(settings: SavedSettings): Promise<string> {
  // A missing choice and a failed request both end in an empty text, so the form opens and stays
  // usable without the announcement.
  try {
    const { pattern, start, date } = chosenSequence(settings);
    return pattern && date ? await fetchSequence("", pattern, date, start, true) : "";
  } catch (error) {
    console.debug(error);
    return "";
  }
}

const announced = (number: string): string => `Budúce číslo bude ${number}`;

/**
 * Drops each quoted part together with its quotes: "AB"-99, with the quotes around AB, becomes
 * -99. Only the id of a choice is built from this; a label that falls back on the pattern shows it
 * in full.
 */
const withoutName = (pattern: string): string => pattern.replace(/"[^"]*"/g, "");

function form(title: string): ConfiguratorForm {
  const sequences = selCurrentPzsSequences(Store.instance.getState());
  // Several sequences may have one pattern.
  const choices = sequences.map(({ id, label, pattern }) => ({
    id: buildSequenceDef({ name: id, pattern: withoutName(pattern) }),
    label: label ?? pattern,
  }));
  // A label, so that the keys begin with the first field that can be changed.
  const next = new FieldLabel("last", announced(""));
  // Numbers the requests of this form. If the date is changed while the first answer is still due,
  // the count is 2 by the time that answer brings its 1, and it is dropped.
  let changes = 0;
  const showNext = (_: unknown, { editor }: Field): void => {
    if (!editor) return;
    changes += 1;
    const change = changes;
    // Reads the form as it stands now, because what has just been chosen isn't saved yet. The
    // label is looked up only when the answer is there; if it is gone by then, nothing happens.
    void nextNumber(new SavedSettings(editor.toJSON())).then((number) => {
      const label = elementsIn(editor.elEdit, "label").find(
        (one) => one.getAttribute("data-for") === next.name,
      );
      // The answer about another sequence may come later.
      if (label && change === changes) label.textContent = announced(number);
    });
  };
  const fields = [
    next,
    new FieldLabel("line", "- - - - - - - - - - - - - -"),
    new FieldList("ciselnyRad", "Číselný rad", "", choices)
      .allowUserOverride()
      .setDefault(choices[0]?.id)
      .onSetValue(showNext),
    new FieldDate("date", "Dátum vystavenia").setDefault(true).onSetValue(showNext),
    new FieldN("copies", "Počet čísiel").setDefault(1),
    new FieldLabel("negative", "* je možné použiť aj záporné číslo"),
  ];
  for (const field of fields) field.onNextLine();
  // After a step back the same form would issue numbers that are already on paper.
  const anew = askAnew(optionsForm(title, [new Section("print", "Tlač", "", fields)]), "date", "copies");
  return {
    ...anew,
    async modifyValue(saved) {
      // The wrapped form's own change comes first: the announcement below depends on the date
      // which that leaves in the value.
      const value = (await anew.modifyValue?.(saved)) ?? saved;
      const chosen = value["print"]?.[0]?.value["ciselnyRad"];
      // Saved by an older program, the choice was a pattern alone.
      const isKnown = choices.some(({ id }) => id === chosen?.props?.["propValue"]);
      // Such a choice is recognised by the text that was saved with it, and gets the id of the
      // first entry with the same label. Without a match it stays as it was.
      const choice = choices.find(({ label }) => label === htmlToText(chosen?.value));
      if (chosen && choice && !isKnown) chosen.props = { propValue: choice.id };
      // Sets the text before the form gets its value; from then on showNext keeps it up to date.
      next.title().text = textToValue(announced(await nextNumber(new SavedSettings(value))));
      return value;
    },
  };
}

/**
 * Everything is checked before the request, since this one really takes the numbers, unlike the
 * look ahead in nextNumber.
 */
async function takeNumbers(item: PrintSearchItem): Promise<IssuedNumbers> {
  const settings = await savedSettings(item);
  const { pattern, start, date } = chosenSequence(settings);
  if (!date) throw new UiError("Neznámy dátum vystavenia.Tento údaj je povinný. Použite prosím nastavenia.");
  if (!pattern) throw new UiError("Neznámy číselný rad. Tento údaj je povinný. Použite prosím nastavenia.");
  // An empty field counts as 1. "-2" stays -2 and passes, as the form's last line promises, while
  // "1.5" or a word is refused below.
  const count = Number(getNoCopies(settings) || 1);
  // Sent as it is, it would take one number.
  if (!Number.isInteger(count)) throw new UiError(`"${getNoCopies(settings)}" nie je počet čísiel.`);
  const take = () => postSequence(pattern, date, start, count, true);
  return { sequences: await Busy.instance.whileReading(take) };
}

/**
 * With "always" the form comes up before each run, even right after a finished one. As the storage
 * key is true, the title serves as the key, so a changed title would begin without the saved
 * settings.
 */
export const sequenceUpdate: PrintDefinition = {
  id: "sequence",
  title: "Posuň číselný rad",
  autoPrint: false,
  forceSetup: "always",
  setup: { editorDef: form, storageKey: true },
  payloadSlim: { src: "sequence", maximize: true, mergeDataOnExecFn: takeNumbers },
};
